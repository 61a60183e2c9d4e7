#include "foundation/LocalTime.h"

#include "base/Text.h"

#include <QLocale>
#include <QTimeZone>

namespace orvane::LocalTime {

Upcoming upcoming(const QString& text, const QDateTime& localNow) {
    auto clean = Text::trimmedSpaces(text).replace('T', ' ');
    for (QString pattern : {"yyyy-MM-dd HH:mm:ss", "yyyy-MM-dd HH:mm"}) {
        // Small models write more behind it, such as a "Z" that they do not mean.
        auto time = QDateTime::fromString(clean.left(pattern.size()), pattern);
        if (!time.isValid()) continue;
        QDateTime moment(time.date(), time.time(), localNow.timeZone());
        if (moment >= localNow.addSecs(-60)) return {.moment = moment};
        return {.problem = text + " has already passed (now is " + localNow.toString(pattern)
                           + "). Work out the date again from Now, then call again."};
    }
    return {.problem = "\"" + text
                       + "\" is not a time like yyyy-MM-dd HH:mm. Give the local date and time, e.g. "
                         "2026-10-22 08:00; if the person gave no time, ask them."};
}

QString spoken(const QDateTime& moment, const QDateTime& localNow, AppLanguage language) {
    auto local = moment.toTimeZone(localNow.timeZone());
    return language == AppLanguage::vi
               ? QLocale(QLocale::Vietnamese).toString(local, "HH:mm, dddd dd/MM/yyyy")
               : QLocale(QLocale::English).toString(local, "HH:mm, dddd d MMMM yyyy");
}

} // namespace orvane::LocalTime
