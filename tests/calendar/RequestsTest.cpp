// A right call is carried out and nothing else, whatever words the person used; a wrong time is told once.
#include "calendar/AlarmTools.h"

#include "base/Files.h"
#include "support/TemporaryFolder.h"
#include "system/ToolBench.h"

#include <algorithm>

namespace orvane {

// Monday, nine in the morning.
struct Household : ToolBench {
    Household() {
        // Days are in March 2026, where the 2nd is the Monday of these requests.
        auto at = [](int day, int hour, int minute = 0) {
            return QDateTime(QDate(2026, 3, day), QTime(hour, minute), Qt::UTC);
        };
        events = {{.id = "e1", .title = "Dentist", .start = at(3, 10), .end = at(3, 11)},
                  {.id = "e2", .title = "Team meeting", .start = at(2, 14), .end = at(2, 15)},
                  {.id = "e3", .title = "Yoga", .start = at(4, 18), .end = at(4, 19)}};
        reminders = {{.id = "r1", .title = "Call Lan", .due = at(2, 17)}};
        alarms.set(at(3, 6, 30), "gym");
        alarms.set(at(2, 21), "medicine");
    }
    // The household is created as an ordinary object, not by the test framework. Without a body
    // for this pure virtual method the struct would be abstract.
    void TestBody() override {}

    void say(const QString& words) {
        scope = RequestScope::background(desktop.clock);
        scope->context.begin(words);
    }
    // The text is a tool name, a space and a JSON object, as in "list_events {}". It is split at
    // the first space alone, so the JSON may contain more. It must parse as an object and name an
    // existing tool.
    QString use(const QString& written) {
        auto tools = CalendarTools::all({writer, desktop.clock, language});
        for (auto& tool : AlarmTools::all(alarms, {writer, desktop.clock, language})) tools.push_back(tool);
        auto arguments = JsonValue::parse(written.section(' ', 1).toUtf8());
        return call(*std::ranges::find(tools, written.section(' ', 0, 0), &Tool::name), *arguments->object());
    }
    // The ids of alarms, events and reminders go into one set, so comparing two of them shows what
    // a request added or took away.
    std::set<QString> things() const {
        std::set<QString> all;
        for (const auto& one : alarms.alarms().get()) all.insert(AlarmClock::idText(one));
        for (const auto& one : events) all.insert(one.id);
        for (const auto& one : reminders) {
            // Those go with their alarm.
            if (!one.title.startsWith("⏰")) all.insert(one.id);
        }
        return all;
    }

    std::vector<EventRecord>& events = desktop.calendar.allEvents;
    std::vector<ReminderRecord>& reminders = desktop.calendar.allReminders;
    TemporaryFolder folder;
    Settings settings;
    NotificationCenter notifications;
    LanguageMode language{settings, notifications};
    CalendarWriter writer{computer, desktop.clock};
    // The alarm file lies in the folder, so the folder must be declared first; it is then also
    // destroyed after the clock that uses it.
    AlarmClock alarms{folder.path("alarms.json"), computer, desktop.clock};
};

TEST(Requests, areCarriedOutAndNothingElseIs) {
    std::optional<Household> house;
    int count = 0;
    for (const auto& line : QString::fromUtf8(*Files::read(TEST_DATA "/requests.txt")).split('\n')) {
        if (line.isEmpty() || line.startsWith('#')) continue;
        // A line with a plus goes on in the household that the line before it left behind; any
        // other starts with a new one. The first request must therefore have no plus.
        if (!line.startsWith('+')) house.emplace();
        auto parts = line.split(" | ");
        house->say(parts[0]);
        auto before = house->things();
        auto result = house->use(parts[1]);
        // A third part is text that the refusal must contain. The refused call may change nothing,
        // and the very same call, made again, must then go through.
        if (parts.size() > 2) {
            EXPECT_TRUE(result.startsWith("Refused: ") && result.contains(parts[2]))
                << line.toStdString() << "\n"
                << result.toStdString();
            EXPECT_EQ(house->things(), before) << line.toStdString();
            result = house->use(parts[1]);
        }
        EXPECT_FALSE(result.startsWith("Refused: ") || result.startsWith("Failed: "))
            << line.toStdString() << "\n"
            << result.toStdString();
        auto after = house->things();
        auto gone = std::ranges::count_if(before, [&](const QString& id) { return !after.contains(id); });
        bool takesOneAway = line.contains("replace_when") || line.contains("cancel_") || line.contains("đổi");
        // The flag counts as 0 or 1, so exactly one thing must vanish where something is replaced,
        // cancelled or changed, and none elsewhere. Additions are not counted here.
        EXPECT_EQ(gone, takesOneAway) << line.toStdString();
        ++count;
    }
    // This keeps the test from passing on a table that is empty or cut short.
    EXPECT_GT(count, 40);
}

} // namespace orvane
