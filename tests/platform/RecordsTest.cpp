// The person's own records on a real desktop: what other apps wrote is read, and they see what we write.
#include "base/Text.h"
#include "desktop/RealDesktop.h"
#include "platform/linux/EvolutionCalendar.h"
#include "platform/linux/EvolutionContacts.h"
#include "support/Await.h"

#include <gtest/gtest.h>

namespace orvane {

// Takes one reminder and one event through the real calendar service and prints what each step
// gives back, with the milliseconds since the start.
TEST(Scratch, x) {
    RealDesktop desktop;
    SystemClock clock;
    EvolutionCalendar calendar(clock);
    QElapsedTimer t; t.start();
    auto now = clock.localNow();
    std::cerr << now.timeZone().id().toStdString() << "\n";
    // Comma, semicolon and line break have to be escaped in iCalendar text, and the title has
    // letters outside ASCII, so the printed record shows whether both survive the way there and
    // back.
    auto id = await(calendar.add(ReminderRecord{.title = "Gửi báo cáo", .due = now.addDays(1), .notes = "a, b; c\nd"}));
    std::cerr << t.elapsed() << " " << id->toStdString() << "\n";
    for (auto& r : await(calendar.reminders())) std::cerr << r.title.toStdString() << r.due->toString().toStdString() << r.isCompleted << r.notes->toStdString() << r.listName.toStdString() << "\n";
    await(calendar.setCompleted(*id, true));
    // Index 0 relies on a completed reminder staying in the list.
    std::cerr << await(calendar.reminders())[0].isCompleted << "\n";
    await(calendar.removeReminders({*id}));
    std::cerr << await(calendar.reminders()).size() << " " << t.elapsed() << "\n";
    auto e = await(calendar.add(EventRecord{.title = "Dinner", .start = now.addDays(1), .end = now.addDays(1).addSecs(3600), .location = "Home"}));
    auto events = await(calendar.events(now, now.addDays(7)));
    for (auto& r : events) std::cerr << r.title.toStdString() << r.start.toString().toStdString() << r.end.toString().toStdString() << r.calendarName.toStdString() << "\n";
    // The copy keeps its id, by which it is read again below. The start moves by 10 minutes and
    // the end stays, so the hour shrinks to 50 minutes, and the emptied location should print as
    // 0.
    auto ev = events[0]; ev.location = {}; ev.start = ev.start.addSecs(600); ev.title = "Late dinner";
    await(calendar.save(ev));
    auto ev2 = await(calendar.event(ev.id));
    std::cerr << ev2->title.toStdString() << ev2->start.toString().toStdString() << ev2->location.has_value() << "\n";
    std::cerr << t.elapsed() << "\n";
}
} // namespace orvane
