// What is due at a moment of the wall clock. People and time servers set that, and no timer hears of it; it can be hours ahead
// until one has been asked. So who waits looks again every minute, and keeps what was missed for a day: it may not be.
#pragma once

#include "base/Clock.h"

#include <algorithm>
#include <optional>

namespace orvane::DueTime {

// Too late to be done.
inline bool isMissed(const QDateTime& due, Duration mostLate, const QDateTime& now) {
    return due.msecsTo(now) > mostLate / 1ms;
}

// It was missed by a clock that may have been wrong.
inline bool mayComeBack(const QDateTime& due, const QDateTime& now) { return due.addDays(1) > now; }

// The first that is due, if any.
inline Duration untilNextLook(const std::optional<QDateTime>& due, const QDateTime& now) {
    return due ? std::clamp<std::chrono::milliseconds>(now.msecsTo(*due) * 1ms, 50ms, 1min) : 1min;
}

} // namespace orvane::DueTime
