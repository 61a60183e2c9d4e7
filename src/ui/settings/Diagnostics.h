// A report that helps to find a fault: the computer, the settings, what is missing, and the last requests. It contains
// neither the person's words nor their name and home folder.
#pragma once

#include "shell/OrvaneCore.h"

namespace orvane::Diagnostics {

// `records` begins with the oldest. `gestureShortcut` is the key in use, empty without one. Main thread.
std::vector<QString> report(OrvaneCore& core, const std::vector<RequestTrace::Record>& records,
                            const QString& gestureShortcut);
// The newest requests, at most `last`, one line each.
std::vector<QString> requests(const std::vector<RequestTrace::Record>& records, size_t last);
// Replaces every home folder in the text with "~".
QString redact(QString text, const QString& home);

} // namespace orvane::Diagnostics
