// The days and parts of a day that words name: "tomorrow evening", "thứ hai tuần sau", "the 22nd", "the last friday of may".
#pragma once

#include "calendar/TimePattern.h"

#include <QDateTime>

#include <optional>
#include <set>
#include <vector>

namespace orvane {

// Days that follow each other, or those of them that are certain weekdays: one bit each, Monday's first.
struct DaySpan {
    QDate from, to;
    int weekdays = 0b1111111;

    bool has(QDate day) const { return from <= day && day <= to && weekdays >> (day.dayOfWeek() - 1) & 1; }
    // The first of them that is not before `day`.
    std::optional<QDate> next(QDate day) const;
};
// Any of them may be meant, the first most likely.
using Days = std::vector<DaySpan>;

enum class DayPart { none, morning, noon, afternoon, evening, night };
using DayParts = std::set<DayPart>;

namespace NamedDays {

// Both read what begins right there, and give where it ends, or 0. Of something that is moved, `earlier` is its day until
// now.
qsizetype read(const SaidText& said, qsizetype begin, const QDateTime& localNow,
               const std::optional<QDate>& earlier, Days& days);
// With `none` where it may be another word.
qsizetype readPart(const SaidText& said, qsizetype begin, DayParts& parts);

// Those that both have; of two that exclude each other, either.
Days joined(const Days& one, const Days& other);

} // namespace NamedDays

} // namespace orvane
