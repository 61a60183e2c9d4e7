// Moments as the model writes them and as people hear them, both in the person's own time.
#pragma once

#include "foundation/AppLanguage.h"

#include <QDateTime>

namespace orvane::LocalTime {

// "2026-12-25 14:05", seconds allowed. Nothing for anything else.
std::optional<QDateTime> read(const QString& text, const QDateTime& localNow);
// "14:05, Friday 25 December 2026".
QString spoken(const QDateTime& moment, const QDateTime& localNow, AppLanguage language);

} // namespace orvane::LocalTime
