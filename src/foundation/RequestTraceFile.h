// The finished requests of the last seven days, a line of JSON each. Damage costs the damaged lines only.
#pragma once

#include "foundation/RequestTrace.h"

namespace orvane::RequestTraceFile {

// Adds the record; a file that has grown large or old is first freed of what is older than seven days. A
// failure loses this record and nothing else.
void append(const RequestTrace::Record& record, const QString& file, QDateTime now);

// All that can be read, oldest first.
std::vector<RequestTrace::Record> read(const QString& file);

} // namespace orvane::RequestTraceFile
