// What helps to find a fault, as lines of text: the computer, the settings, what is missing, and the last requests. The
// person's words are not in it, and neither are their name and home folder.
#pragma once

#include "shell/OrvaneCore.h"

namespace orvane::Diagnostics {

// The records as the trace has them, oldest first; `gestureShortcut` is the one in force, empty without one. Main thread.
std::vector<QString> report(OrvaneCore& core, const std::vector<RequestTrace::Record>& records,
                            const QString& gestureShortcut);
// The last so many requests, one line each.
std::vector<QString> requests(const std::vector<RequestTrace::Record>& records, size_t last);
// Every home folder in the text reads "~".
QString redact(QString text, const QString& home);

} // namespace orvane::Diagnostics
