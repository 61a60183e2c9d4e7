/*
 * Holds the reading of spoken times against a table of phrases, then checks the exact wording of
 * some replies and the seconds of timers. For each phrase a spread of moments is tried: one that
 * fits must raise no objection, and one that doesn't must be objected to with a fitting time in
 * the reply. Headings and "now" lines in the table set the purpose and the present time for the
 * phrases after them, so the order of lines matters.
 */
#include "calendar/SpokenTime.h"

#include "base/Files.h"
#include "foundation/LocalTime.h"

#include <gtest/gtest.h>

#include <QLocale>
#include <QTimeZone>

namespace orvane {

// One line of the table: the words, and what they may mean. See data/times.txt.
class Said {
public:
    // A meaning that starts with a question mark is loose: what it lists must be accepted, but
    // nothing is asked about other moments. Several meanings are separated by a comma and a space.
    Said(QString words, const QString& meant, QDateTime now, SpokenTime::Purpose purpose)
        : m_words(std::move(words)),
          m_isPlain(!meant.startsWith('?')),
          m_meant(QString(meant).remove("? ").split(", ")),
          m_now(std::move(now)),
          m_purpose(purpose) {}

    // A failed ASSERT returns from this method, so a phrase reports its first wrong moment and the
    // table goes on with the next phrase. A single "-" as the meaning says that no moment may be
    // objected to.
    void check() const {
        for (const auto& moment : moments()) {
            auto told = SpokenTime::mismatch(moment, m_words, m_now, m_purpose).value_or("");
            auto what = [&] { return (m_words + " at " + moment.toString() + ": " + told).toStdString(); };
            if (m_meant.front() == "-" || isMeant(moment)) {
                ASSERT_EQ(told, "") << what();
            } else if (m_isPlain && !isWhileBefore(moment)) {
                ASSERT_FALSE(told.isEmpty()) << what();
                ASSERT_TRUE(namesOneThatIsMeant(told)) << what();
            }
        }
    }

private:
    // What a model could choose for the next days: what is right, what it may take that for, and whatever else.
    std::vector<QDateTime> moments() const {
        std::vector<QDateTime> all;
        auto add = [&](const QDateTime& moment) {
            // Of an hour that comes twice, the first is meant.
            if (moment > m_now && LocalTime::at(moment.date(), moment.time(), m_now.timeZone()) == moment)
                all.push_back(moment);
        };
        // From 1 to 191 hours ahead in steps of five. Five shares no factor with 24, so the steps
        // wander over all hours of the clock.
        for (int hours = 1; hours < 8 * 24; hours += 5) add(m_now.addSecs(hours * 3600));
        for (const auto& one : m_meant) {
            // The last five characters are the clock time, if there is one: "Friday 08:00" gives
            // 08:00. A bare weekday or date gives no valid time and adds no moments.
            auto time = QTime::fromString(one.right(5), "HH:mm");
            for (int day = 0; time.isValid() && day < 8; ++day) {
                auto right = LocalTime::at(m_now.date().addDays(day), time, m_now.timeZone());
                // Besides the right time come near misses by a quarter and a whole hour, and the
                // mistake between morning and evening, 12 hours off.
                for (int minutes : {0, 15, -15, 60, -60, 12 * 60}) add(right.addSecs(minutes * 60));
            }
        }
        return all;
    }
    // The reply may give the meaning in full or just its last five characters, such as the clock
    // time. For an "until" meaning any objection will do.
    bool namesOneThatIsMeant(const QString& told) const {
        return std::ranges::any_of(m_meant, [&](const QString& one) {
            return one.startsWith("until ") || told.contains(one) || told.contains(one.right(5));
        });
    }
    // An alarm or reminder 5 to 55 minutes early is left undecided: if 08:00 is meant, 07:45 may
    // be accepted or refused. An event gets no such room.
    bool isWhileBefore(const QDateTime& moment) const {
        if (m_purpose.kind == SpokenTime::Purpose::Kind::event) return false;
        for (int minutes = 5; minutes < 60; minutes += 5) {
            if (isMeant(moment.addSecs(minutes * 60))) return true;
        }
        return false;
    }
    bool isMeant(const QDateTime& moment) const {
        for (const auto& one : m_meant) {
            // Year, month, day, hour and minute stand in falling order with fixed widths, so
            // comparing the text compares the times. The limit itself still fits.
            if (one.startsWith("until ")) return moment.toString("yyyy-MM-dd HH:mm") <= one.sliced(6);
            // The length tells the forms apart. Weekday forms can't be mistaken for the others, as
            // "Wednesday" has 9 characters and "Wednesday 08:00" has 15.
            auto pattern = one.size() == 16    ? "yyyy-MM-dd HH:mm"
                           : one.size() == 10  ? "yyyy-MM-dd"
                           : one.size() == 5   ? "HH:mm"
                           : one.contains(' ') ? "dddd HH:mm"
                                               : "dddd";
            if (QLocale(QLocale::English).toString(moment, pattern) == one) return true;
        }
        return false;
    }

    QString m_words;
    bool m_isPlain;
    QStringList m_meant;
    QDateTime m_now;
    SpokenTime::Purpose m_purpose;
};

TEST(SpokenTime, understandsWhatPeopleSay) {
    using Kind = SpokenTime::Purpose::Kind;
    const std::map<QString, Kind> kinds{
        {"alarms", Kind::alarm}, {"reminders", Kind::reminder}, {"events", Kind::event}};
    // Both keep their value from line to line until the table sets them again.
    QDateTime now;
    SpokenTime::Purpose purpose;
    int count = 0;
    for (const auto& line : QString::fromUtf8(*Files::read(TEST_DATA "/times.txt")).split('\n')) {
        if (line.isEmpty() || line.startsWith('#')) continue;
        if (kinds.contains(line)) {
            purpose.kind = kinds.at(line);
        } else if (line.startsWith("now ")) {
            // The line holds a date, a clock time and a zone name, each after one space, as in
            // "now 2026-10-22 10:00 Asia/Ho_Chi_Minh".
            auto parts = line.split(' ');
            QTimeZone zone(parts[3].toUtf8());
            now = LocalTime::at(QDate::fromString(parts[1], Qt::ISODate), QTime::fromString(parts[2]), zone);
        } else {
            Said(line.section(" | ", 0, 0), line.section(" | ", 1), now, purpose).check();
            ++count;
        }
    }
    EXPECT_GE(count, 150);
}

TEST(SpokenTime, quotesThePersonAndSaysWhichTimeToTake) {
    QDateTime now(QDate(2026, 10, 22), {10, 0}, QTimeZone("Asia/Ho_Chi_Minh"));
    auto told = [&](const QString& words, QDate day, QTime time) {
        return SpokenTime::mismatch(QDateTime(day, time, now.timeZone()), words, now);
    };
    // Two minutes beyond the 10:20 that was said is let through; five minutes is not.
    EXPECT_EQ(told("in 20 minutes", now.date(), {10, 22}), std::nullopt);
    EXPECT_EQ(told("in 20 minutes", now.date(), {10, 25}),
              "Not that time: they said 20 minute(s) from now, which is 2026-10-22 10:20 — not "
              "2026-10-22 10:25. Call again with 2026-10-22 10:20.");
    EXPECT_EQ(told("nhắc tôi 8h sáng mai", now.date(), {20, 0}),
              "Not that time: they said 8h sang mai, which is 2026-10-23 08:00 — not 2026-10-22 20:00. "
              "Call again with 2026-10-23 08:00.");
    // Seven in the morning has the wrong half of the day. The time offered is the next 19:00,
    // which is still today.
    EXPECT_EQ(told("at 7 pm", now.date().addDays(1), {7, 0}),
              "Not that time: they said 7 pm, so the clock should be 19:00 — not 2026-10-23 07:00. "
              "Call again with 2026-10-22 19:00.");
    // A weekday may mean this week's or the next, so the reply gives both Fridays and leaves the
    // choice open.
    EXPECT_EQ(told("thứ 6 lúc 3h", now.date(), {15, 0}),
              "Not that day: they said thu sau, and 2026-10-22 15:00 is a Thursday. The next one is Friday "
              "2026-10-23; the one after, Friday 2026-10-30. Work out which they meant, then call again.");
}

// A model writes "08:03" for a timer of three minutes that was asked for at 08:00:35.
TEST(SpokenTime, aTimerLastsAsLongAsItWasSaid) {
    QDateTime now(QDate(2026, 10, 22), {8, 0, 35}, QTimeZone("Asia/Ho_Chi_Minh"));
    // The seconds of the present time are added back to durations: 08:00:35 and 90 seconds make
    // 08:02:05. Where two timers are named, the chosen minute decides which is meant, 08:01 or
    // 08:02. A spoken clock time, or words with no time at all, leave the choice as it was.
    struct {
        const char* words;
        QTime chosen, exact;
    } cases[] = {
        {"set a timer for 3 minutes", {8, 3}, {8, 3, 35}},
        {"hẹn giờ 20 phút", {8, 20}, {8, 20, 35}},
        {"wake me in 90 seconds", {8, 2}, {8, 2, 5}},
        {"timer for one minute", {8, 2}, {8, 1, 35}},
        {"a timer for 1 minute and another one for 2 minutes", {8, 1}, {8, 1, 35}},
        {"a timer for 1 minute and another one for 2 minutes", {8, 2}, {8, 2, 35}},
        {"wake me at 8:15", {8, 15}, {8, 15}},
        {"an alarm for the eggs", {8, 7}, {8, 7}},
    };
    for (const auto& one : cases) {
        auto at = [&](QTime time) { return QDateTime(now.date(), time, now.timeZone()); };
        EXPECT_EQ(SpokenTime::exact(at(one.chosen), one.words, now), at(one.exact)) << one.words;
    }
}

} // namespace orvane
