// What a web search found, as one text for the model: each source has the number by which the answer cites it.
#pragma once

#include "web/SearchProvider.h"

namespace orvane::Digest {

QString make(const QString& query, const std::vector<SearchResult>& results,
             const std::vector<Web::ReadPage>& pages);

} // namespace orvane::Digest
