// Moments as the model writes them and as people hear them, both in the person's own time.
#pragma once

#include "foundation/AppLanguage.h"

#include <QDateTime>

#include <optional>

namespace orvane::LocalTime {

struct When {
    std::optional<QDateTime> moment;
    // Without one: what the model is to do about it.
    QString problem;
};
// When something is to happen: "2026-12-25 14:05", seconds allowed. A moment that has passed is a problem too.
When parse(const QString& text, const QDateTime& localNow);
// The same where the past is allowed.
std::optional<QDateTime> parse(const QString& text, const QTimeZone& zone);

// Where a list begins or ends: a day alone is taken whole.
enum class Boundary { begin, end };
std::optional<QDateTime> parseFlexibleBoundary(const QString& text, Boundary boundary, const QTimeZone& zone);

// When the clocks of the zone show this: the first time where they are set back later, and the next one that there is
// where they were set forward past it.
QDateTime at(QDate date, QTime time, const QTimeZone& zone);

// People name no seconds: less than a minute apart is the same time.
bool isSameMinute(const QDateTime& one, const QDateTime& other);

// "14:05, Friday 25 December 2026".
QString spoken(const QDateTime& moment, const QDateTime& localNow, AppLanguage language);
// As `parse` reads it.
QString written(const QDateTime& moment, const QTimeZone& zone);

} // namespace orvane::LocalTime
