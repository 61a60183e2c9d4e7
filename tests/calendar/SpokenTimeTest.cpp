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
    Said(QString words, const QString& meant, QDateTime now)
        : m_words(std::move(words)), m_meant(meant.split(", ")), m_now(std::move(now)) {}

    void check() const {
        auto suggestion =
            m_meant.front().size() != 16 ? QString() : "Call again with " + m_meant.front() + ".";
        for (const auto& moment : moments()) {
            auto told = SpokenTime::mismatch(moment, m_words, m_now).value_or("");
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
    // What a model could choose for the next days, closest where it matters.
    std::vector<QDateTime> moments() const {
        std::vector<QDateTime> all;
        for (int minutes = 5; minutes < 8 * 24 * 60; minutes += minutes < 120       ? 5
                                                                : minutes < 48 * 60 ? 15
                                                                                    : 60) {
            auto moment = m_now.addSecs(minutes * 60);
            // Of an hour that comes twice, the first is meant.
            if (LocalTime::at(moment.date(), moment.time(), m_now.timeZone()) == moment)
                all.push_back(moment);
        }
        return all;
    }
    bool isMeant(const QDateTime& moment) const {
        for (const auto& one : m_meant) {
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
};

TEST(SpokenTime, understandsWhatPeopleSay) {
    QDateTime now;
    int count = 0;
    for (const auto& line : QString::fromUtf8(*Files::read(TEST_DATA "/times.txt")).split('\n')) {
        if (line.isEmpty() || line.startsWith('#')) continue;
        if (line.startsWith("now ")) {
            auto parts = line.split(' ');
            QTimeZone zone(parts[3].toUtf8());
            now = LocalTime::at(QDate::fromString(parts[1], Qt::ISODate), QTime::fromString(parts[2]), zone);
            continue;
        }
        Said(line.section(" | ", 0, 0), line.section(" | ", 1), now).check();
        ++count;
    }
    EXPECT_GE(count, 150);
}

} // namespace orvane
