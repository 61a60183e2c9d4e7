/*
 * Reads calendar texts through ICalendar and checks the events and reminders that come out in the
 * person's zone, seven hours ahead of UTC. An ICalendar is built from a list of texts. A change is
 * checked by a round trip: changed() or withCompleted() gives new text, from which another
 * ICalendar is built and asked again. The fixture's helpers turn days into midnights of that zone
 * and events into short lines. A last test reads a contact with readVCard.
 */
#include "platform/linux/ICalendar.h"
#include "platform/linux/VCard.h"

#include <gtest/gtest.h>

namespace orvane {

// A zone of some mail program's own: one hour ahead of UTC, two in summer.
static const QString ownZone = R"(BEGIN:VTIMEZONE
TZID:Somewhere in Europe
BEGIN:STANDARD
DTSTART:19701025T030000
RRULE:FREQ=YEARLY;BYDAY=-1SU;BYMONTH=10
TZOFFSETFROM:+0200
TZOFFSETTO:+0100
END:STANDARD
BEGIN:DAYLIGHT
DTSTART:19700329T020000
RRULE:FREQ=YEARLY;BYDAY=-1SU;BYMONTH=3
TZOFFSETFROM:+0100
TZOFFSETTO:+0200
END:DAYLIGHT
END:VTIMEZONE)";

// Every Monday at nine; the second one was moved, the third cancelled.
static const QString weekly = R"(BEGIN:VEVENT
UID:weekly
DTSTART;TZID=Somewhere in Europe:20261019T090000
DTEND;TZID=Somewhere in Europe:20261019T093000
SUMMARY:Standup
RRULE:FREQ=WEEKLY;COUNT=5
EXDATE:20261102T090000
END:VEVENT)";
// RECURRENCE-ID names the place in the series that this event takes, 26 October at 09:00, not the
// time at which it happens.
static const QString moved = R"(BEGIN:VEVENT
UID:weekly
RECURRENCE-ID;TZID=Somewhere in Europe:20261026T090000
DTSTART;TZID=Somewhere in Europe:20261027T110000
DURATION:PT1H
SUMMARY:Standup\, moved
ATTENDEE:mailto:lan@example.com
END:VEVENT)";

class ICalendarTest : public testing::Test {
protected:
    // Keeps the order in which events() gives them, which need not be by time: a moved occurrence
    // can follow later ones.
    static std::vector<QString> lines(const ICalendar& calendar, const char* from, const char* to) {
        std::vector<QString> lines;
        for (const auto& event : calendar.events(at(from), at(to)))
            lines.push_back(event.start.toString("dd/MM HH:mm-") + event.end.toString("HH:mm ")
                            + event.title);
        return lines;
    }
    static QDateTime at(const char* day) {
        return QDateTime(QDate::fromString(day, Qt::ISODate), {}, zone());
    }
    static QTimeZone zone() { return QTimeZone("Asia/Ho_Chi_Minh"); }
};

TEST_F(ICalendarTest, spreadsASeriesOutInThePersonsOwnTime) {
    // Of five Mondays from 19 October, 2 November is excluded and 26 October replaced. 09:00 is
    // 07:00 UTC in summer time, 14:00 here, and 08:00 UTC after 25 October, 15:00 here.
    ICalendar calendar({weekly, moved, ownZone}, zone());
    // An hour later by their clock once the others have set theirs back.
    EXPECT_EQ(lines(calendar, "2026-10-01", "2026-12-31"),
              (std::vector<QString>{"19/10 14:00-14:30 Standup", "09/11 15:00-15:30 Standup",
                                    "16/11 15:00-15:30 Standup", "27/10 17:00-18:00 Standup, moved"}));
    EXPECT_EQ(lines(calendar, "2026-11-09", "2026-11-10").size(), 1u);
    // The id is the UID and the original start in the series, so the moved one is still found
    // under 26 October.
    auto one = calendar.event("weekly/20261026T090000");
    ASSERT_TRUE(one);
    EXPECT_TRUE(one->hasAttendees);
    EXPECT_FALSE(calendar.event("weekly/20261102T090000"));
}

TEST_F(ICalendarTest, findsTheSameTimesWhereverItBeginsToLook) {
    // COUNT=300 at two a week ends in December 2026, so occurrences before the asked time have to
    // be counted too.
    for (const char* rule :
         {"FREQ=WEEKLY;INTERVAL=2", "FREQ=MONTHLY;BYDAY=-1FR", "FREQ=DAILY;INTERVAL=3", "FREQ=YEARLY",
          "FREQ=MONTHLY;BYMONTHDAY=31", "FREQ=WEEKLY;BYDAY=MO,TH;COUNT=300"}) {
        ICalendar calendar(
            {QString("BEGIN:VEVENT\nUID:x\nDTSTART;TZID=Europe/Berlin:20240131T230000\nDURATION:PT3H\n"
                     "SUMMARY:x\nRRULE:")
             + rule + "\nEND:VEVENT"},
            zone());
        auto all = calendar.events(at("2024-01-01"), at("2028-01-01"));
        // An occurrence that began before this midnight but ends after it belongs in both answers,
        // so the end decides here.
        std::erase_if(all, [](const EventRecord& one) { return one.end <= at("2026-03-01"); });
        ASSERT_FALSE(all.empty()) << rule;
        EXPECT_EQ(calendar.events(at("2026-03-01"), at("2028-01-01")), all) << rule;
        EXPECT_EQ(calendar.event(all.back().id), all.back()) << rule;
    }
}

TEST_F(ICalendarTest, changesOneOccurrenceAlone) {
    ICalendar calendar({weekly, moved, ownZone}, zone());
    auto event = *calendar.event("weekly/20261109T090000");
    event.title = "Retro";
    event.location = "Room; 1";
    event.start = event.start.addSecs(3600);
    event.end = event.end.addSecs(3600);
    // The text holds this occurrence alone; a rule in it would begin a second series.
    auto text = calendar.changed(event);
    EXPECT_FALSE(text.contains("RRULE")) << text.toStdString();
    ICalendar after({weekly, moved, ownZone, text}, zone());
    EXPECT_EQ(after.event(event.id), event);
    auto all = lines(after, "2026-10-01", "2026-12-31");
    // Still four: the new text takes the place of its occurrence and adds none.
    EXPECT_EQ(all.size(), 4u);
    EXPECT_EQ(std::ranges::count(all, "09/11 16:00-16:30 Retro"), 1);
}

TEST_F(ICalendarTest, knowsDaysThatAreNoTimes) {
    ICalendar calendar({"BEGIN:VEVENT\nUID:day\nDTSTART;VALUE=DATE:20261022\nDTEND;VALUE=DATE:"
                        "20261024\nSUMMARY:Trip\nEND:VEVENT"},
                       zone());
    auto event = *calendar.event("day");
    EXPECT_TRUE(event.isAllDay);
    // DTEND names the first day after the trip, while the record ends one second before that, at
    // 23:59:59 on the 23rd.
    EXPECT_EQ(event.end, at("2026-10-24").addSecs(-1));
    event.start = event.start.addDays(1);
    event.end = event.end.addDays(1);
    auto text = calendar.changed(event);
    EXPECT_TRUE(text.contains("DTSTART;VALUE=DATE:20261023")) << text.toStdString();
    EXPECT_TRUE(text.contains("DTEND;VALUE=DATE:20261025"));
    // Who names the end to the minute means the same day.
    event.end = event.end.addSecs(-59);
    EXPECT_TRUE(calendar.changed(event).contains("DTEND;VALUE=DATE:20261025"));
    EXPECT_TRUE(lines(calendar, "2026-10-24", "2026-10-25").empty());
}

TEST_F(ICalendarTest, aReminderThatRepeatsGoesOn) {
    ICalendar calendar({"BEGIN:VTODO\nUID:rent\nDUE:20261101T080000\nSUMMARY:Rent\nRRULE:FREQ=MONTHLY;COUNT="
                        "2\nBEGIN:VALARM\n"
                        "TRIGGER;VALUE=DATE-TIME:20261101T010000Z\nACTION:DISPLAY\nEND:VALARM\nEND:VTODO"},
                       zone());
    auto now = at("2026-11-01");
    // Completing the first of two moves the entry on, from 1 November to 1 December, and leaves it
    // open. The second has none after it and stays completed.
    auto next = calendar.withCompleted("rent", true, now);
    auto reminder = ICalendar({next}, zone()).reminders().at(0);
    EXPECT_FALSE(reminder.isCompleted);
    EXPECT_EQ(reminder.due, at("2026-12-01").addSecs(8 * 3600));
    EXPECT_TRUE(next.contains("20261201T010000Z")) << "its alarm too";
    auto last = ICalendar({next}, zone()).withCompleted("rent", true, now);
    EXPECT_TRUE(ICalendar({last}, zone()).reminders().at(0).isCompleted);
    auto again = ICalendar({last}, zone()).withCompleted("rent", false, now);
    EXPECT_FALSE(ICalendar({again}, zone()).reminders().at(0).isCompleted);
}

TEST_F(ICalendarTest, aReminderThatRepeatsMovesWithItsBeginning) {
    struct Case {
        const char *start, *due, *nextStart, *nextDue;
    };
    // BYDAY=MO fits the start, not the due day: a Tuesday stays one day after its Monday. In the
    // second case 09:00 stays 09:00, though 169 hours lie between.
    for (const auto& [start, due, nextStart, nextDue] : std::initializer_list<Case>{
             {";VALUE=DATE:20261102", ";VALUE=DATE:20261103", ";VALUE=DATE:20261109", ";VALUE=DATE:20261110"},
             // Summer time ends.
             {";TZID=Europe/Berlin:20261019T090000", ";TZID=Europe/Berlin:20261019T100000",
              ":20261026T090000", ":20261026T100000"}}) {
        ICalendar calendar({QString("BEGIN:VTODO\nUID:bins\nDTSTART") + start + "\nDUE" + due
                            + "\nSUMMARY:Bins\nRRULE:FREQ=WEEKLY;BYDAY=MO\nEND:VTODO"},
                           zone());
        // Long lines are broken.
        auto next = calendar.withCompleted("bins", true, at("2026-11-02")).remove("\r\n ");
        // What stands between name and time is left open, so only the two ends of a line are
        // compared.
        auto stands = [&](const QString& name, const QString& time) {
            return std::ranges::any_of(next.split("\r\n"), [&](const QString& line) {
                return line.startsWith(name) && line.endsWith(time);
            });
        };
        EXPECT_TRUE(stands("DTSTART", nextStart) && stands("DUE", nextDue)) << next.toStdString();
    }
}

TEST_F(ICalendarTest, outlivesWhatOthersSend) {
    for (QString text : {"", "BEGIN:VEVENT", "END:VCALENDAR\nBEGIN:VEVENT\nUID:x\nEND:VEVENT",
                         "BEGIN:VEVENT\nUID:x\nDTSTART:20000101T000000Z\nRRULE:FREQ=SECONDLY\nEND:VEVENT"}) {
        ICalendar calendar({text}, zone());
        // What counts is that the calls return, even for a rule that repeats each second since
        // 2000.
        EXPECT_LE(calendar.events(at("2026-01-01"), at("2026-02-01")).size(), 1u);
        calendar.reminders();
    }
}

TEST(VCard, isReadAsTheAddressBookShowsIt) {
    // A line break before a space is taken out, the colon within quotes does not end the
    // parameters, item1 is dropped, and the empty TEL gives no number.
    EXPECT_EQ(readVCard("BEGIN:VCARD\r\nVERSION:3.0\r\nFN:Trần\\, "
                        "Lan\r\nitem1.EMAIL;TYPE=\"WORK:1\",pref:lan@exam\r\n ple.com\r\n"
                        "TEL;TYPE=CELL:0912 345 678\r\nTEL:\r\nNICKNAME:Lan Lan\r\nEND:VCARD"),
              (ContactCard{"Trần, Lan", "Lan Lan", {"0912 345 678"}, {"lan@example.com"}}));
}

} // namespace orvane
