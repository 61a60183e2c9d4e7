// The results of a web search as one text for the model, with numbers by which the answer cites its sources.
#pragma once

#include "web/SearchProvider.h"

namespace orvane::Digest {

QString make(const QString& query, const std::vector<SearchResult>& results,
             const std::vector<Web::ReadPage>& pages);

} // namespace orvane::Digest
