// Finds the memories that bear on a text: by its words, through the full-text index, and by its meaning. On
// the store's worker.
#pragma once

#include "memory/MemoryStore.h"

namespace orvane::MemoryRecall {

std::vector<MemoryStore::Entry> recall(Database& database, const QString& query,
                                       const MemoryStore::Recall& options, const QDateTime& now);

// What the full-text index is asked for: "cà" OR "ca" OR "phê" OR "phe".
QString searchTerms(const QString& text);
// The words that a memory should hold, without accents, each once.
std::vector<QString> contentTerms(const QString& text);

} // namespace orvane::MemoryRecall
