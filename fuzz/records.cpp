// Reads calendar entries and contacts from others, and times as people say them.
#include "calendar/SpokenTime.h"
#include "platform/linux/ICalendar.h"
#include "platform/linux/VCard.h"

#include "support/Fuzz.h"

#include <cstdlib>

namespace orvane {

void fuzz(QByteArrayView input) {
    auto text = QString::fromUtf8(input);
    static const QTimeZone zone("Europe/Berlin");
    QDateTime now(QDate(2026, 10, 24), {20, 0}, zone);

    ICalendar calendar({text}, zone);
    for (const auto& event : calendar.events(now, now.addDays(7))) {
        auto found = calendar.event(event.id);
        if (found) calendar.changed(*found);
    }
    for (const auto& reminder : calendar.reminders()) calendar.withCompleted(reminder.id, true, now);
    readVCard(text);

    // A contradiction must come with a text for the model.
    auto told = SpokenTime::mismatch(now.addSecs(5 * 3600 + 7 * 60), text, now);
    if (told && told->isEmpty()) std::abort();
}

} // namespace orvane
