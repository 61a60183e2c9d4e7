// The days and parts of a day that words name: "tomorrow evening", "thứ hai tuần sau", "the 22nd", "in two weeks".
#pragma once

#include "calendar/TimeWords.h"

#include <QDateTime>

#include <set>

namespace orvane {

// Days that follow each other, or those of them that are a certain weekday (1 is Monday).
struct DaySpan {
    QDate from, to;
    int weekday = 0;

    bool has(QDate day) const {
        return from <= day && day <= to && (weekday == 0 || day.dayOfWeek() == weekday);
    }
    // The first of them that is not before `day`.
    std::optional<QDate> next(QDate day) const;
};
// Any of them may be meant.
using Days = std::vector<DaySpan>;

enum class DayPart { none, morning, noon, afternoon, evening, night };
using DayParts = std::set<DayPart>;

namespace NamedDays {

// Both read from the word `i` on, and give the index behind what they read, or 0. Of something that is moved, `earlier` is
// its day until now.
size_t read(const TimeWords& words, size_t i, const QDateTime& localNow, std::optional<QDate> earlier,
            Days& days, DayParts& parts);
// "Sáng", "in the afternoon"; with `none` where it may be another word.
size_t readPart(const TimeWords& words, size_t i, DayParts& parts);

} // namespace NamedDays

} // namespace orvane
