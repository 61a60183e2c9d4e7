// The table of memories and its full-text index: how they come into being, and how they are kept small. On
// the store's worker.
#pragma once

#include "base/Database.h"
#include "memory/MemoryStore.h"

namespace orvane::MemoryDatabase {

// Creates what is missing, brings what an older version made up to date, and tidies.
void prepare(Database& database, const QDateTime& now);

// Deletes what nobody has used for long, and what is too much; never what the person pinned, nor the profile.
// Gives the number of entries deleted.
int prune(Database& database, int maxAgeDays, int maxRows, const QDateTime& now);
// Prunes with the usual limits, and deletes what was stored by mistake. Does not throw: a memory that is
// larger than it need be still serves.
void tidy(Database& database, const QDateTime& now);

// The columns of `memories` that make an entry, "m" being the table.
inline constexpr auto entryColumns =
    "m.id, m.kind, m.subject, m.content, m.created_at, m.last_used_at, m.use_count, "
    "m.category, m.slot_key, m.confidence, m.source_thread_id, m.pinned, m.status";
MemoryStore::Entry entry(const DatabaseRows& row);
std::vector<MemoryStore::Entry> entries(DatabaseRows rows);

// What stands in the column "embedding_source" when a caller brought the vector.
inline constexpr auto givenVector = "given";
// An empty one is NULL.
DatabaseValue storedVector(const std::vector<float>& vector);
// The meaning of a memory. A short fact says little without its subject ("default browser": "Firefox"). An
// episode's subject only says where it comes from.
std::vector<float> meaning(MemoryStore::Kind kind, const QString& subject, const QString& content);

} // namespace orvane::MemoryDatabase
