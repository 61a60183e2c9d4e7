// Moments as the model writes them and as people hear them, both in the person's own time.
#pragma once

#include "foundation/AppLanguage.h"

#include <QDateTime>

#include <optional>

namespace orvane::LocalTime {

struct Upcoming {
    std::optional<QDateTime> moment;
    // Without one: what the model is to do about it.
    QString problem;
};
// When something is to happen: "2026-12-25 14:05", seconds allowed. A moment that has passed is a problem too.
Upcoming upcoming(const QString& text, const QDateTime& localNow);
// "14:05, Friday 25 December 2026".
QString spoken(const QDateTime& moment, const QDateTime& localNow, AppLanguage language);

} // namespace orvane::LocalTime
