// Finds the memories that are relevant to a text, by its words and by its meaning. On the store's worker.
#pragma once

#include "memory/MemoryStore.h"

namespace orvane::MemoryRecall {

std::vector<MemoryStore::Entry> recall(Database& database, const QString& query,
                                       const MemoryStore::Recall& options, const QDateTime& now);

// The query for the full-text index: "cà" OR "ca" OR "phê" OR "phe".
QString searchTerms(const QString& text);
// The words that a memory should hold, without accents, each once.
std::vector<QString> contentTerms(const QString& text);

} // namespace orvane::MemoryRecall
