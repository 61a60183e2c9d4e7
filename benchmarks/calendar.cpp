// Measures a look at the calendar: one week among 8,000 events and 50 series, beside reading the texts alone.
#include "platform/linux/ICalendar.h"
#include "support/Comparison.h"

#include <QCoreApplication>

#include <libical/ical.h>

using namespace orvane;

int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    // 8,000 starts six hours apart cover 2,000 days, from January 2022 to June 2027, so the week
    // measured in January 2026 lies well inside them.
    QDateTime first(QDate(2022, 1, 1), {9, 0}, Qt::UTC);
    QStringList texts;
    // The digits of the UTC time are written as Berlin wall-clock time, so each event needs a time
    // zone conversion.
    auto add = [&](const QDateTime& start, const QString& more) {
        texts.append("BEGIN:VEVENT\r\nUID:event-" + QString::number(texts.size())
                     + "\r\nDTSTART;TZID=Europe/Berlin:" + start.toString("yyyyMMddTHHmmss")
                     + "\r\nDURATION:PT1H\r\nSUMMARY:Meeting\r\nDESCRIPTION:"
                     + QString("Something to remember. ").repeated(6) + "\r\n" + more + "END:VEVENT");
    };
    for (int i = 0; i < 8000; ++i) add(first.addSecs(i * 6 * 3600), "");
    // Without COUNT or UNTIL a daily series never ends, so these 50 must be followed over about
    // four years to reach the week.
    for (int i = 0; i < 50; ++i) add(first.addDays(i), "RRULE:FREQ=DAILY\r\n");

    Comparison bench("The calendar");
    auto monday = first.addYears(4);
    bench.row(
        "one week",
        [&] { ICalendar(texts, QTimeZone("Asia/Ho_Chi_Minh")).events(monday, monday.addDays(7)); },
        [&] {
            // The parsed component belongs to the caller and must be freed, or each run would leak
            // it.
            icalcomponent_free(icalparser_parse_string(
                ("BEGIN:VCALENDAR\r\n" + texts.join("\r\n") + "\r\nEND:VCALENDAR").toUtf8()));
        },
        {.atMost = 500ms, .ratioAtMost = 2}, 5);
    return bench.exitCode();
}
