/*
 * Drives the calendar and reminder tools by name with JSON arguments, and compares the reply text,
 * the summary shown for approval and the stored records. The fixture fixes clock and zone, and
 * exposes the bench's calendar as plain vectors, so a test seeds them by assignment and reads back
 * what a call changed. Words given to say() hold for the calls that follow until they are
 * replaced, and the tools check a proposed time against them. Many tests are therefore one
 * conversation whose steps depend on each other: a first call is turned away, a corrected one goes
 * through, and the next starts from the changed entry.
 */
#include "calendar/CalendarTools.h"

#include "request/AskedAt.h"
#include "system/ToolBench.h"

#include <algorithm>

namespace orvane {

// Thursday, ten in the morning.
struct CalendarToolsTest : ToolBench {
    CalendarToolsTest() {
        // Three o'clock UTC is ten o'clock in the fixture's zone, seven hours ahead. The zone
        // member already has its value here, because default member initialisers run before the
        // constructor body.
        desktop.clock.setNow(QDateTime(QDate(2026, 10, 22), QTime(3, 0), Qt::UTC));
        desktop.clock.setZone(zone);
    }

    // Only the date of the first parse is kept, since that value carries the machine's own zone.
    // The clock part is read again after the space, and both are joined in the fixture's zone, so
    // "2026-10-22 20:00" is the same instant on every machine.
    QDateTime at(const char* time) const {
        return QDateTime(QDateTime::fromString(time, "yyyy-MM-dd HH:mm").date(),
                         QTime::fromString(QString(time).section(' ', 1)), zone);
    }
    // The tools are built anew for each call, so what lasts between calls lives in the writer, the
    // bench and the language. The name must be one of the tools in the list, because the result of
    // the search is dereferenced directly.
    QString use(const char* name, JsonObject arguments = {}) {
        auto tools = CalendarTools::all({writer, desktop.clock, language});
        return call(*std::ranges::find(tools, name, &Tool::name), std::move(arguments));
    }
    // What the person reads before they approve.
    QString asked(const char* name, JsonObject arguments) {
        // This prepares the call without carrying it out, so a test can ask first and then still
        // get ADDED from use().
        auto tools = CalendarTools::all({writer, desktop.clock, language});
        auto prepared = prepare(*std::ranges::find(tools, name, &Tool::name), arguments);
        // A refusal comes before the summary. A test that expects a summary then fails with the
        // reason in its output instead of an empty string.
        return prepared.refusal.value_or(prepared.arguments["summary"].stringValue().value_or(""));
    }
    void say(const QString& words) {
        // Each utterance gets a new scope, made with the clock as it stands. Move the clock first
        // where the moment of asking matters.
        scope = RequestScope::background(desktop.clock);
        scope->context.begin(words);
    }

    QTimeZone zone{"Asia/Ho_Chi_Minh"};
    // These are references into the bench's calendar, so assigning a list replaces what the tools
    // will find.
    std::vector<ReminderRecord>& reminders = desktop.calendar.allReminders;
    std::vector<EventRecord>& events = desktop.calendar.allEvents;
    Settings settings;
    NotificationCenter notifications;
    // This takes settings and notifications, so it must stay declared below them: members are
    // initialised in order of declaration.
    LanguageMode language{settings, notifications};
    CalendarWriter writer{computer, desktop.clock};
};

TEST_F(CalendarToolsTest, remindsAtTheTimeThatThePersonSaidAndOnlyOnce) {
    // The words ask for eight tomorrow morning. Eight this evening is answered with the right
    // time, and eight this morning, two hours ago by the clock, with a suggestion for the next
    // day. Neither attempt may leave a reminder behind.
    say("nhắc tôi 8h sáng mai gửi báo cáo");
    JsonObject call{{"title", "Gửi báo cáo"}, {"when", "2026-10-22 20:00"}};
    EXPECT_TRUE(use("add_reminder", call).contains("Call again with 2026-10-23 08:00"));
    call.set("when", "2026-10-22 08:00");
    EXPECT_TRUE(use("add_reminder", call).endsWith("Perhaps they mean 2026-10-23 08:00.")) << "has passed";
    EXPECT_TRUE(reminders.empty());

    call.set("when", "2026-10-23 08:00");
    // The language changes the summary that the person approves, while the tool's reply stays in
    // English.
    language.set(AppLanguage::vi);
    EXPECT_EQ(asked("add_reminder", call), "08:00, Thứ Sáu 23/10/2026 — Gửi báo cáo");
    EXPECT_EQ(use("add_reminder", call), "ADDED reminder \"Gửi báo cáo\" for 08:00, Friday 23 October 2026. "
                                         "It will alert the person then. It does not repeat.");
    ASSERT_EQ(reminders.size(), 1u);
    EXPECT_EQ(reminders[0].due, at("2026-10-23 08:00"));

    // The time is the same and the title differs just in accents, capitals and a trailing space,
    // so it counts as the same reminder. The reply quotes the stored title and id, not the new
    // spelling.
    call.set("title", "gui bao cao ");
    EXPECT_TRUE(
        use("add_reminder", call).startsWith("ALREADY EXISTS reminder \"Gửi báo cáo\" [id: entry-1]"));
    EXPECT_EQ(reminders.size(), 1u);
    desktop.calendar.reminderList = "";
    // Another title keeps this from being answered as a duplicate.
    call.set("title", "Another");
    EXPECT_EQ(use("add_reminder", call), "Failed: Not added: Reminders has no list to add to.");
}

// Half a minute is much of "in 2 minutes".
TEST_F(CalendarToolsTest, remindsAsLateAsItWasSaid) {
    // It is now 10:00:40, so two minutes end at 10:02:40. The call says 10:02 and the summary
    // shows 10:02, but the stored due time has the 40 seconds.
    desktop.clock.advance(40s);
    say("remind me in 2 minutes to turn the fish");
    JsonObject call{{"title", "Turn the fish"}, {"when", "2026-10-22 10:02"}};
    EXPECT_EQ(asked("add_reminder", call), "10:02, Thursday 22 October 2026 — Turn the fish");
    use("add_reminder", call);
    ASSERT_EQ(reminders.size(), 1u);
    EXPECT_EQ(reminders[0].due, at("2026-10-22 10:02").addSecs(40));

    // A model may think for four minutes.
    say("remind me in 20 minutes to turn the fish again");
    // The moment of asking is pinned at 10:00:40 before the clock moves on to 10:04:40. Twenty
    // minutes count from the asking, which gives 10:20:40 and not 10:24:40.
    scope->part<AskedAt>().moment = desktop.clock.localNow();
    desktop.clock.advance(4min);
    EXPECT_TRUE(use("add_reminder", {{"title", "Again"}, {"when", "2026-10-22 10:20"}}).startsWith("ADDED"));
    EXPECT_EQ(reminders[1].due, at("2026-10-22 10:20").addSecs(40));

    // So may the person, who is then reminded at once.
    auto tools = CalendarTools::all({writer, desktop.clock, language});
    // The clock reaches 10:07:40, five minutes after the time in the arguments. Through call() a
    // past time is turned away, as the first test shows; run() still adds the reminder.
    desktop.clock.advance(3min);
    EXPECT_TRUE(run(*std::ranges::find(tools, "add_reminder", &Tool::name),
                    {{"title", "Taste the soup"}, {"when", "2026-10-22 10:02:40"}})
                    .startsWith("ADDED"));
}

// A model sees that it added an entry where it was to change one.
TEST_F(CalendarToolsTest, tellsWhatElseHasThatName) {
    reminders = {{.id = "r", .title = "Uống thuốc", .due = at("2026-10-22 21:00")}};
    // One dinner is over and one lies ahead. The reply to the new Saturday dinner must name the
    // coming one alone, since a past entry can't be the one that was to be changed.
    events = {{.id = "w", .title = "Dinner", .start = at("2026-10-21 19:00"), .end = at("2026-10-21 20:00")},
              {.id = "x", .title = "Dinner", .start = at("2026-10-23 19:00"), .end = at("2026-10-23 20:00")}};
    say("à không, 10 giờ nhé");
    EXPECT_TRUE(use("add_reminder", {{"title", "Uống thuốc"}, {"when", "2026-10-22 22:00"}})
                    .endsWith("Also still there: [r] Uống thuốc (21:00, Thursday 22 October 2026)."));
    say("make it Saturday instead");
    EXPECT_TRUE(use("add_event", {{"title", "Dinner"}, {"start", "2026-10-24 19:00"}})
                    .endsWith("Also still there: [x] Dinner (19:00, Friday 23 October 2026)."));
}

// "Do I have anything to do on Saturday?" may mean either.
TEST_F(CalendarToolsTest, aDayWithoutRemindersMayHaveEvents) {
    events = {
        {.id = "x", .title = "Standup", .start = at("2026-10-24 15:00"), .end = at("2026-10-24 16:00")}};
    // A date without a clock time covers the day, so the same date at both ends still reaches the
    // event at 15:00.
    JsonObject saturday{{"from", "2026-10-24"}, {"to", "2026-10-24"}};
    EXPECT_TRUE(use("list_reminders", saturday).contains("In the calendar for that time:\n- 15:00"));
}

TEST_F(CalendarToolsTest, listsWhatIsAskedForInOrder) {
    // The entries differ in what decides the order: c and d have due times at the two ends of one
    // day, a and b have none, and e is completed.
    reminders = {{.id = "a", .title = "zebra"},
                 {.id = "b", .title = "Apples", .notes = QString(" ") + QString("x").repeated(200)},
                 {.id = "c", .title = "late", .due = at("2026-10-23 23:59")},
                 {.id = "d", .title = "early", .due = at("2026-10-23 00:00"), .listName = "Café"},
                 {.id = "e", .title = "done", .isCompleted = true}};
    auto ids = [&](JsonObject arguments) {
        std::vector<QString> ids;
        // The text before the first marker is dropped, and one character is kept of each following
        // piece. Ids in this test must therefore be a single character long.
        for (const auto& line : use("list_reminders", std::move(arguments)).split("- [id: ").sliced(1))
            ids.push_back(line.left(1));
        return Text::joined(ids, "");
    };
    // Dated reminders come first by due time, then undated ones by title without regard to
    // capitals: Apples before zebra.
    EXPECT_EQ(ids({}), "dcba");
    // The completed one is sorted like the others, so "done" falls between Apples and zebra. A
    // limit far above the number of entries is accepted.
    EXPECT_EQ(ids({{"status", "all"}, {"limit", 500}}), "dcbea");
    EXPECT_EQ(ids({{"status", "completed"}}), "e");
    // A limit of nought still gives one entry, the first in order.
    EXPECT_EQ(ids({{"limit", 0}}), "d");
    // Both 00:00 and 23:59 belong to the day, and reminders without a due time drop out once a
    // range is given.
    EXPECT_EQ(ids({{"from", "2026-10-23"}, {"to", "2026-10-23"}}), "dc") << "the whole day";
    EXPECT_EQ(ids({{"query", " cafe "}}), "d") << "also by the list";
    // The note is a space and 200 letters. The space goes before the cut, so 120 letters remain;
    // cutting first would leave 119.
    EXPECT_TRUE(
        use("list_reminders", {{"query", "apples"}}).endsWith(" — note: " + QString("x").repeated(120)));
    // A query that fits nothing brings up the other reminders instead of an empty answer. There
    // are four because the completed one stays out.
    EXPECT_TRUE(use("list_reminders", {{"query", "today"}})
                    .startsWith("No reminders matched \"today\". All others:\nReminders (4):"));
    EXPECT_EQ(use("list_reminders", {{"to", "2020-01-01"}}), "No incomplete reminders matched.");
    EXPECT_EQ(use("list_reminders", {{"from", "2026-10-24"}, {"to", "2026-10-23"}}),
              "Failed: `to` must not be earlier than `from`.");
    EXPECT_TRUE(use("list_reminders", {{"from", "friday"}}).contains("\"friday\" is not a valid date"));
}

TEST_F(CalendarToolsTest, completesAndDeletesOnlyWhatIsMeant) {
    auto due = at("2026-10-23 08:00");
    // Two pairs: the calls differ in name and share a due time, while the rent entries differ in
    // capitals alone.
    reminders = {{.id = "7F-1", .title = "Call Lan", .due = due},
                 {.id = "7F-2", .title = "Call Minh", .due = due},
                 {.id = "9A-1", .title = "Pay rent"},
                 {.id = "9A-2", .title = "pay RENT"}};
    // "call" fits two different reminders, so nothing is completed and the ids are offered. "lan"
    // fits just one.
    EXPECT_TRUE(use("complete_reminder", {{"title", "call"}})
                    .startsWith("Refused: Multiple reminders matched: [7F-1]"));
    EXPECT_EQ(asked("complete_reminder", {{"title", "lan"}}),
              "Complete: Call Lan (08:00, Friday 23 October 2026)");
    EXPECT_TRUE(use("complete_reminder", {{"title", "lan"}, {"complete", false}}).contains("is still open"));
    EXPECT_EQ(use("complete_reminder", {{"title", "lan"}}), "COMPLETED reminder \"Call Lan\" [id: 7F-1].");
    // Ids are matched without regard to capitals, and the reply gives the stored form. The
    // beginning of an id will do as well, but "7f" below fits two and is refused.
    EXPECT_EQ(use("complete_reminder", {{"id", "7f-1"}, {"complete", false}}),
              "REOPENED reminder \"Call Lan\" [id: 7F-1].");
    EXPECT_TRUE(use("delete_reminder", {{"id", "7f"}})
                    .startsWith("Refused: Multiple reminders matched: [7F-1] Call Lan (08:00, Friday 23"));
    // Both rent entries fit, yet they are the same but for capitals, so either may go and no
    // question is asked. The later one in the list is taken.
    EXPECT_EQ(use("delete_reminder", {{"title", "rent"}}), "DELETED reminder \"pay RENT\" [id: 9A-2].")
        << "copies";
    EXPECT_TRUE(
        use("delete_reminder", {{"title", "nothing"}}).startsWith("Refused: No matching reminder found."));
    // No title contains this phrase, so nothing is deleted, but the reply names the remaining rent
    // entry for the model to choose from.
    EXPECT_TRUE(use("delete_reminder", {{"title", "the rent one"}}).contains("Pay rent"))
        << "it may have another name there";
    // Four entries less one copy: completing, reopening and refusing have removed nothing.
    EXPECT_EQ(reminders.size(), 3u);
}

TEST_F(CalendarToolsTest, addsEventsThatInviteNobody) {
    JsonObject call{
        {"title", "Dinner with Minh"}, {"start", "2026-10-23 19:00"}, {"invitees", "minh@example.com"}};
    EXPECT_TRUE(use("add_event", call).startsWith("Refused: Not added with guests"));
    // Blank invitees count as none. The end at 18:00 lies before the start at 19:00, so adding
    // falls back to one hour and ends at 20:00. Changing an event with such an end is refused
    // instead.
    call.set("invitees", " ");
    call.set("end", "2026-10-23 18:00");
    EXPECT_EQ(use("add_event", call), "ADDED event \"Dinner with Minh\" on 19:00, Friday 23 October 2026 "
                                      "until 20:00, Friday 23 October 2026. No one "
                                      "was invited.");
    EXPECT_TRUE(use("add_event", call).startsWith("ALREADY EXISTS event"));
    EXPECT_EQ(events.size(), 1u);
}

// "Today" stands in no title, and a Vietnamese word in no English one.
TEST_F(CalendarToolsTest, aWordThatFitsNothingMakesNoDayFree) {
    events = {
        {.id = "x", .title = "Standup", .start = at("2026-10-22 15:00"), .end = at("2026-10-22 16:00")}};
    JsonObject call{{"from", "2026-10-22"}, {"to", "2026-10-22"}, {"query", "cuộc họp"}};
    // The reply says that the query fitted nothing and still lists the day's event, so the day
    // can't be mistaken for a free one.
    EXPECT_TRUE(
        use("list_events", call).startsWith("No events matched \"cuộc họp\" between 00:00, Thursday"));
    EXPECT_TRUE(use("list_events", call).contains("Standup"));
    // Equal midnights would make an empty span. They are taken as the whole day, so the event at
    // 15:00 is found.
    JsonObject fromMidnightToMidnight{{"from", "2026-10-22 00:00"}, {"to", "2026-10-22 00:00"}};
    EXPECT_TRUE(use("list_events", fromMidnightToMidnight).contains("Standup"));
    events.clear();
    EXPECT_TRUE(use("list_events", call).startsWith("No calendar events found"));
    // Without `to` the search ends somewhere, so a query that finds nothing gets a hint on how to
    // look further. A plain listing gets no such hint.
    EXPECT_TRUE(use("list_events", {{"query", "dentist"}}).endsWith("For later ones, call again with `to`."));
    EXPECT_FALSE(use("list_events").contains("later"));
}

TEST_F(CalendarToolsTest, showsWhatOverlaps) {
    events = {
        {.id = "x", .title = "Standup", .start = at("2026-10-22 15:00"), .end = at("2026-10-22 16:00")}};
    // No end is given for the haircut. It starts at 15:30, inside the event that runs until 16:00,
    // and the overlap is reported after the event is added.
    EXPECT_TRUE(
        use("add_event", {{"title", "Haircut"}, {"start", "2026-10-22 15:30"}})
            .endsWith(
                "At the same time there is \"Standup\" (15:00, Thursday 22 October 2026): tell the person."));
    auto event = [&](const char* title, const char* start, const char* end) {
        return EventRecord{
            .id = title, .title = title, .start = at(start), .end = at(end), .calendarName = "Work"};
    };
    // Review and Dentist share 14:30 to 15:00. Call starts at 15:30, just when Dentist ends, and
    // touching is no conflict. Breakfast ends at 10:00, which is exactly now, and counts as over.
    events = {event("Review", "2026-10-22 14:00", "2026-10-22 15:00"),
              event("Dentist", "2026-10-22 14:30", "2026-10-22 15:30"),
              event("Call", "2026-10-22 15:30", "2026-10-22 16:00"),
              event("Holiday", "2026-10-22 00:00", "2026-10-22 23:59"),
              event("Breakfast", "2026-10-22 08:00", "2026-10-22 10:00")};
    // An all-day event covers all the others here, yet must not be marked as a conflict on any of
    // them.
    events[3].isAllDay = true;
    auto list = use("list_events");
    EXPECT_TRUE(list.contains("| Review (Work) [CONFLICT with \"Dentist\"]")) << list.toStdString();
    EXPECT_TRUE(list.contains("| Dentist (Work) [CONFLICT with \"Review\"]"));
    // The line must end right after the calendar name, whether or not it is the last one, so any
    // added mark fails the test.
    EXPECT_TRUE(list.contains("| Call (Work)\n") || list.endsWith("| Call (Work)"));
    EXPECT_TRUE(list.contains("| Holiday (Work) [All-day]"));
    EXPECT_TRUE(list.contains("| Breakfast (Work) [Already over]"));
}

TEST_F(CalendarToolsTest, movesAMeetingAndKeepsItsLength) {
    events = {{.id = "x",
               .title = "Standup",
               .start = at("2026-10-23 09:00"),
               .end = at("2026-10-23 09:30"),
               .location = "Room 1"},
              {.id = "y",
               .title = "All hands",
               .start = at("2026-10-23 10:00"),
               .end = at("2026-10-23 11:00"),
               .hasAttendees = true}};
    say("dời standup sang 10h sáng mai");
    // The words say ten tomorrow morning, so eleven is corrected first. The location in the same
    // call is to be cleared, which the summary must show before approval.
    JsonObject call{{"title", "standup"}, {"start", "2026-10-23 11:00"}, {"location", ""}};
    EXPECT_TRUE(use("update_event", call).contains("Call again with 2026-10-23 10:00."));
    call.set("start", "2026-10-23 10:00");
    EXPECT_EQ(asked("update_event", call),
              "Update event: Standup (10:00, Friday 23 October 2026 → 10:30, Friday 23 October 2026)\n"
              "Place: Room 1 → (nothing)")
        << "what goes is shown too";
    EXPECT_TRUE(use("update_event", call).startsWith("UPDATED event \"Standup\" [id: x] on 10:00"));
    // No end was given: the old length of 30 minutes is added to the new start at 10:00.
    EXPECT_EQ(events[0].end, at("2026-10-23 10:30"));
    EXPECT_FALSE(events[0].location);

    // The words about ten o'clock are replaced, so the calls below are not held against them.
    say("");
    // The event now starts at 10:00, so an end at 09:00 is refused and not repaired.
    EXPECT_EQ(use("update_event", {{"id", "x"}, {"end", "2026-10-23 09:00"}}),
              "Refused: Event end time must be after start time.");
    EXPECT_TRUE(use("update_event", {{"id", "x"}}).startsWith("Refused: Provide at least one field"));
    // Others would get mail about it.
    EXPECT_TRUE(use("update_event", {{"id", "y"}, {"notes", "x"}}).contains("has invited guests"));
    EXPECT_TRUE(use("delete_event", {{"title", "all hands"}}).contains("has invited guests"));
    EXPECT_TRUE(use("delete_event", {{"title", "standup"}}).startsWith("DELETED event \"Standup\""));
    EXPECT_EQ(events.size(), 1u);
}

TEST_F(CalendarToolsTest, aTimeThatNamesWhatIsMovedSaysNothingOfTheNewOne) {
    events = {{.id = "x", .title = "Họp", .start = at("2026-10-22 15:00"), .end = at("2026-10-22 16:00")}};
    // Three o'clock is where the meeting stands now, and only "mai", tomorrow, says where it goes.
    // 17:00 today is wrong, and the same hour tomorrow is right.
    say("Chuyển cuộc họp 3h chiều nay sang mai");
    EXPECT_TRUE(use("update_event", {{"id", "x"}, {"start", "2026-10-22 17:00"}}).contains("Not that"));
    EXPECT_TRUE(use("update_event", {{"id", "x"}, {"start", "2026-10-23 15:00"}}).startsWith("UPDATED"));
    // Each accepted move is the starting point of the next. The meeting is now on the 23rd at
    // 15:00, so "3pm" names it again and "to 2" means 14:00 on that day.
    say("bring the 3pm meeting forward to 2");
    EXPECT_TRUE(use("update_event", {{"id", "x"}, {"start", "2026-10-24 15:00"}}).contains("Not that"));
    EXPECT_TRUE(use("update_event", {{"id", "x"}, {"start", "2026-10-23 14:00"}}).startsWith("UPDATED"));
    // The corrected time keeps the meeting's own day, the 23rd, although the words name no day.
    say("move the meeting to 11");
    EXPECT_TRUE(use("update_event", {{"id", "x"}, {"start", "2026-10-23 12:00"}})
                    .contains("Call again with 2026-10-23 11:00"));
    // The refused call changed nothing, so half an hour is counted from 14:00, the meeting's own
    // start, and not from the present time.
    say("push it back by half an hour");
    EXPECT_TRUE(use("update_event", {{"id", "x"}, {"start", "2026-10-23 14:30"}}).startsWith("UPDATED"));
}

TEST_F(CalendarToolsTest, aJourneyThatIsMovedKeepsItsDays) {
    events = {{.id = "x",
               .title = "Đà Lạt",
               .start = at("2026-10-26 00:00"),
               .end = at("2026-10-31 00:00").addSecs(-1),
               .isAllDay = true}};
    // The second start has a clock time, which an all-day event must lose: 09:00 becomes 00:00.
    // The last one moves the journey back to the current day.
    for (const char* start : {"2026-11-02 00:00", "2026-11-09 09:00", "2026-10-22 00:00"}) {
        EXPECT_TRUE(use("update_event", {{"id", "x"}, {"start", start}}).startsWith("UPDATED")) << start;
        EXPECT_EQ(events[0].start, at(QString(start).replace("09:00", "00:00").toUtf8()));
        EXPECT_EQ(events[0].start.date().daysTo(events[0].end.date()), 4);
    }
}

TEST_F(CalendarToolsTest, knowsWhatStandsInTheCalendarFarAhead) {
    JsonObject call{{"title", "Wedding"}, {"start", "2027-04-01 10:00"}};
    // The date is more than five months ahead. The second call can only find its duplicate if the
    // search reaches the new event's own time.
    EXPECT_TRUE(use("add_event", call).startsWith("ADDED"));
    EXPECT_TRUE(use("add_event", call).startsWith("ALREADY EXISTS"));
}

TEST_F(CalendarToolsTest, saysWhatIsMissing) {
    desktop.permissions.statuses[SystemPermission::calendars] = Permissions::Status::denied;
    EXPECT_EQ(use("list_events"), "Error: calendars is not allowed. Tell the person to allow it in Orvane's "
                                  "Settings › Permissions. The person "
                                  "said no.");
    // Calendars are still denied here, but reminders don't depend on that permission: the reply is
    // the calendar's own error.
    desktop.calendar.error = "The disk is full.";
    EXPECT_EQ(use("list_reminders"), "Error: The disk is full.");
}

} // namespace orvane
