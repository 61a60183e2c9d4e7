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
    Said(QString words, const QString& meant, QDateTime now, SpokenTime::Purpose purpose)
        : m_words(std::move(words)), m_meant(meant.split(", ")), m_now(std::move(now)), m_purpose(purpose) {}

    void check() const {
        auto suggestion =
            m_meant.front().size() != 16 ? QString() : "Call again with " + m_meant.front() + ".";
        for (const auto& moment : moments()) {
            auto told = SpokenTime::mismatch(moment, m_words, m_now, m_purpose).value_or("");
            auto what = [&] { return (m_words + " at " + moment.toString() + ": " + told).toStdString(); };
            if (m_meant.front() == "passed") {
                ASSERT_TRUE(told.contains("has already passed")) << what();
            } else if (m_meant.front() == "-" || isMeant(moment)) {
                ASSERT_EQ(told, "") << what();
            } else {
                ASSERT_FALSE(told.isEmpty()) << what();
                ASSERT_TRUE(told.contains(suggestion)) << what();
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
        for (int hours = 1; hours < 8 * 24; hours += 5) add(m_now.addSecs(hours * 3600));
        for (const auto& one : m_meant) {
            auto time = QTime::fromString(one.right(5), "HH:mm");
            for (int day = 0; time.isValid() && day < 8; ++day) {
                auto right = LocalTime::at(m_now.date().addDays(day), time, m_now.timeZone());
                for (int minutes : {0, 15, -15, 60, -60, 12 * 60}) add(right.addSecs(minutes * 60));
            }
        }
        return all;
    }
    bool isMeant(const QDateTime& moment) const {
        for (const auto& one : m_meant) {
            if (one.startsWith("until ")) return moment.toString("yyyy-MM-dd HH:mm") <= one.sliced(6);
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
    QStringList m_meant;
    QDateTime m_now;
    SpokenTime::Purpose m_purpose;
};

TEST(SpokenTime, understandsWhatPeopleSay) {
    using Kind = SpokenTime::Purpose::Kind;
    const std::map<QString, Kind> kinds{
        {"alarms", Kind::alarm}, {"reminders", Kind::reminder}, {"events", Kind::event}};
    QDateTime now;
    SpokenTime::Purpose purpose;
    int count = 0;
    for (const auto& line : QString::fromUtf8(*Files::read(TEST_DATA "/times.txt")).split('\n')) {
        if (line.isEmpty() || line.startsWith('#')) continue;
        if (kinds.contains(line)) {
            purpose.kind = kinds.at(line);
        } else if (line.startsWith("now ")) {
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

// A model writes "08:03" for a timer of three minutes that was asked for at 08:00:35.
TEST(SpokenTime, aTimerLastsAsLongAsItWasSaid) {
    QDateTime now(QDate(2026, 10, 22), {8, 0, 35}, QTimeZone("Asia/Ho_Chi_Minh"));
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
        SpokenTime::Purpose alarm{.kind = SpokenTime::Purpose::Kind::alarm};
        EXPECT_EQ(SpokenTime::exact(at(one.chosen), one.words, now, alarm), at(one.exact)) << one.words;
    }
}

TEST(SpokenTime, tellsWhatIsForLaterFromWhatIsForNow) {
    QDateTime now(QDate(2026, 10, 22), {9, 0}, QTimeZone("Asia/Ho_Chi_Minh"));
    auto later = [&](const QString& words) {
        auto then = SpokenTime::later(words, now);
        return then ? then->toString("HH:mm") : QString();
    };
    for (const auto& [words, then] : std::vector<std::pair<QString, QString>>{
             {"at 5 pm open the news for me", "17:00"},
             {"20 phút nữa tắt nhạc nhé", "09:20"},
             {"turn off the wifi in half an hour", "09:30"},
             {"open the news", ""},
             {"open the notes of my 3pm meeting", ""},
             {"mở lịch tuần sau", ""},
             {"turn the volume to 5", ""},
             {"play the 8 o'clock news", ""},
             {"open google maps for tomorrow at 9", ""},
             {"mở VTV lúc 7 giờ tối", "19:00"},
         })
        EXPECT_EQ(later(words), then) << words.toStdString();
    auto inAQuarter =
        SpokenTime::mismatch(now.addSecs(900), "wake me 15 minutes before the team meeting", now);
    EXPECT_TRUE(inAQuarter.value_or("").contains("Find out when that is"));
    EXPECT_EQ(SpokenTime::until("mute the sound for an hour", now), now.addSecs(3600));
    EXPECT_EQ(SpokenTime::until("mute the sound", now), std::nullopt);
}

// Each of two things that are asked for at once has its own time, and the call names the thing.
TEST(SpokenTime, hearsWhichOfSeveralThingsIsMeant) {
    QDateTime now(QDate(2026, 10, 22), {8, 0}, QTimeZone("Asia/Ho_Chi_Minh"));
    auto refuses = [&](QTime time, const QString& title) {
        SpokenTime::Purpose purpose{.kind = SpokenTime::Purpose::Kind::event, .title = title};
        return SpokenTime::mismatch(QDateTime(now.date(), time, now.timeZone()),
                                    "the dentist at 10, lunch with Lan at 12", now, purpose)
            .has_value();
    };
    EXPECT_FALSE(refuses({10, 0}, "Dentist"));
    EXPECT_FALSE(refuses({12, 0}, "Lunch with Lan"));
    EXPECT_TRUE(refuses({12, 0}, "Dentist"));
    EXPECT_TRUE(refuses({11, 0}, "Lunch with Lan"));
}

} // namespace orvane
