#include "foundation/LocalTime.h"

#include <QLocale>
#include <QTimeZone>

namespace orvane::LocalTime {

std::optional<QDateTime> read(const QString& text, const QDateTime& localNow) {
    for (auto* format : {"yyyy-MM-dd HH:mm", "yyyy-MM-dd HH:mm:ss"}) {
        auto time = QDateTime::fromString(text.trimmed(), format);
        if (time.isValid()) return QDateTime(time.date(), time.time(), localNow.timeZone());
    }
    return {};
}

QString spoken(const QDateTime& moment, const QDateTime& localNow, AppLanguage language) {
    auto local = moment.toTimeZone(localNow.timeZone());
    return language == AppLanguage::vi
               ? QLocale(QLocale::Vietnamese).toString(local, "HH:mm, dddd dd/MM/yyyy")
               : QLocale(QLocale::English).toString(local, "HH:mm, dddd d MMMM yyyy");
}

} // namespace orvane::LocalTime
