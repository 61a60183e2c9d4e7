// Reads moments as the model writes them, and formats them for people. Both use the person's local time.
#pragma once

#include "foundation/AppLanguage.h"

#include <QDateTime>

#include <optional>

namespace orvane::LocalTime {

struct When {
    std::optional<QDateTime> moment;
    // Set when there is no moment: tells the model what to do.
    QString problem;
};
// A time for something that will happen: "2026-12-25 14:05", seconds allowed. A past moment is a problem too.
When parse(const QString& text, const QDateTime& localNow);
// The same, but the past is allowed.
std::optional<QDateTime> parse(const QString& text, const QTimeZone& zone);

// The begin or end of a range. A date alone means the whole day.
enum class Boundary { begin, end };
std::optional<QDateTime> parseFlexibleBoundary(const QString& text, Boundary boundary, const QTimeZone& zone);

// The moment at which clocks in the zone show this time. If they show it twice, the first. If they skip it, the next one
// that exists.
QDateTime at(QDate date, QTime time, const QTimeZone& zone);

// Compares moments that people name without seconds: less than a minute apart is the same time.
bool isSameMinute(const QDateTime& one, const QDateTime& other);

// "14:05, Friday 25 December 2026".
QString spoken(const QDateTime& moment, const QDateTime& localNow, AppLanguage language);
// The form that `parse` reads.
QString written(const QDateTime& moment, const QTimeZone& zone);

} // namespace orvane::LocalTime
