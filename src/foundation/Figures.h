// Formats numbers, sizes and days for people in their language: "6.9 GB" and "6,9 GB".
#pragma once

#include "foundation/AppLanguage.h"

#include <QDateTime>

namespace orvane::Figures {

QString number(double value, int decimals, AppLanguage language);
QString gigabytes(double value, AppLanguage language);
// Chooses the unit: "24 kB".
QString size(qint64 bytes, int decimals, AppLanguage language);

// "Dec 31, 2026", "31/12/2026".
QString day(QDate date, AppLanguage language);
// Without the year: "Dec 31", "31/12".
QString dayOfYear(QDate date, AppLanguage language);
// "2:05 PM", "14:05".
QString time(QTime time, AppLanguage language);

} // namespace orvane::Figures
