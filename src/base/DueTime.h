// For things due at a time of the wall clock. No timer notices when that clock is set, and it may be wrong until then. So
// callers look again every minute, and keep missed entries for a day.
#pragma once

#include "base/Clock.h"

#include <algorithm>
#include <optional>

namespace orvane::DueTime {

// Too late to be done.
inline bool isMissed(const QDateTime& due, Duration mostLate, const QDateTime& now) {
    return due.msecsTo(now) > mostLate / 1ms;
}

// Missed, but perhaps only because the clock was wrong.
inline bool mayComeBack(const QDateTime& due, const QDateTime& now) { return due.addDays(1) > now; }

// `due` is the earliest time, if any.
inline Duration untilNextLook(const std::optional<QDateTime>& due, const QDateTime& now) {
    return due ? std::clamp<std::chrono::milliseconds>(now.msecsTo(*due) * 1ms, 50ms, 1min) : 1min;
}

} // namespace orvane::DueTime
