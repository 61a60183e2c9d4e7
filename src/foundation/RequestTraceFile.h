// The finished requests of the last seven days, one line of JSON each. Damage only costs the damaged lines.
#pragma once

#include "foundation/RequestTrace.h"

namespace orvane::RequestTraceFile {

// Adds the record. First removes records older than seven days if the file has grown large or old. A failure loses only
// this record.
void append(const RequestTrace::Record& record, const QString& file, QDateTime now);

// All readable records, oldest first.
std::vector<RequestTrace::Record> read(const QString& file);

} // namespace orvane::RequestTraceFile
