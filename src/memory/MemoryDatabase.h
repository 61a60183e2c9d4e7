// Creates the table of memories and its full-text index, and keeps them small. On the store's worker.
#pragma once

#include "base/Database.h"
#include "memory/MemoryStore.h"

namespace orvane::MemoryDatabase {

// Creates what is missing, brings what an older version made up to date, and tidies.
void prepare(Database& database, const QDateTime& now);

// Deletes entries that are too old or too many, but never pinned ones or the profile. Returns how many.
int prune(Database& database, int maxAgeDays, int maxRows, const QDateTime& now);
// Prunes with the usual limits, and deletes what was stored by mistake. Never throws: too large a memory still works.
void tidy(Database& database, const QDateTime& now);

// The columns of `memories` that make an entry, "m" being the table.
inline constexpr auto entryColumns =
    "m.id, m.kind, m.subject, m.content, m.created_at, m.last_used_at, m.use_count, "
    "m.category, m.slot_key, m.confidence, m.source_thread_id, m.pinned, m.status";
MemoryStore::Entry entry(const DatabaseRows& row);
std::vector<MemoryStore::Entry> entries(DatabaseRows rows);

// The value of the column "embedding_source" when the caller gave the vector.
inline constexpr auto givenVector = "given";
// NULL for an empty vector.
DatabaseValue storedVector(const std::vector<float>& vector);
// The meaning of a memory. A short fact says little without its subject ("default browser": "Firefox"). An
// episode's subject only says where it comes from.
std::vector<float> meaning(MemoryStore::Kind kind, const QString& subject, const QString& content);

} // namespace orvane::MemoryDatabase
