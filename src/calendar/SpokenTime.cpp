#include "calendar/SpokenTime.h"

#include "base/Text.h"
#include "calendar/TimePhrases.h"
#include "foundation/LocalTime.h"

#include <QLocale>
#include <QTimeZone>

#include <algorithm>

namespace orvane {

namespace {

using Clock = TimePhrase::Clock;
using Use = TimeLength::Use;

constexpr int hourLong = 60, dayLong = 24 * hourLong;

bool agree(const QDateTime& one, const QDateTime& other) { return std::abs(one.secsTo(other)) <= 120; }

// The hours that may be meant, the likeliest first, from the midnight with which the day begins: those after the next
// midnight still belong to its night.
std::vector<int> hoursOf(int hour, DayPart part) {
    if (hour > 12 && hour < 24) return {hour};
    bool isTwelve = hour % 12 == 0;
    switch (part) {
    case DayPart::none:
        if (hour == 0) return {0, 24};
        if (hour == 24) return {24, 0};
        if (isTwelve) return {12, 24, 0};
        // Nobody meets at three in the night.
        return hour < 5 ? std::vector{hour + 12, hour} : std::vector{hour, hour + 12};
    case DayPart::morning:
        return {hour % 12};
    case DayPart::noon:
        return {hour < 4 ? hour + 12 : hour};
    case DayPart::afternoon:
        return {hour % 12 + 12};
    case DayPart::evening:
        return isTwelve ? std::vector{24, 0} : std::vector{hour + 12};
    case DayPart::night:
        if (isTwelve) return {24, 0};
        if (hour < 4) return {hour + 24, hour};
        return hour < 6 ? std::vector{hour + 12, hour + 24, hour} : std::vector{hour + 12};
    }
    return {};
}

// From when to when it lasts, for who names no hour.
std::pair<int, int> hoursOf(DayPart part) {
    switch (part) {
    case DayPart::none:
        return {0, 24};
    case DayPart::morning:
        return {0, 12};
    case DayPart::noon:
        return {10, 15};
    case DayPart::afternoon:
        return {12, 19};
    case DayPart::evening:
        return {16, 25};
    case DayPart::night:
        return {17, 30};
    }
    return {};
}

// All moments that the words allow.
class Meaning {
public:
    Meaning(const QString& words, const QDateTime& localNow, const std::optional<QDateTime>& earlier)
        : m_now(localNow), m_zone(localNow.timeZone()), m_earlier(earlier) {
        auto [phrases, lengths] = TimePhrases::read(words, localNow, earlier);
        m_lengths = std::move(lengths);
        for (auto& phrase : phrases) {
            if (earlier && holds(phrase, *earlier)) continue;
            (phrase.clocks.empty() ? m_days : m_clocks).push_back(std::move(phrase));
        }
        // What is over is what the request is about.
        auto hasPassed = [&](const TimePhrase& phrase) { return !next(phrase, m_now); };
        std::erase_if(m_days, hasPassed);
        if (!std::ranges::all_of(m_clocks, hasPassed) || !m_days.empty()) std::erase_if(m_clocks, hasPassed);
    }

    std::optional<QString> problem(const QDateTime& chosen) const {
        bool isCertain = (m_earlier && !m_lengths.empty())
                         || std::ranges::any_of(m_clocks, [](auto& one) { return isSure(one); })
                         || std::ranges::any_of(m_lengths, [](auto& one) {
                                return one.use == Use::wait || one.use == Use::within;
                            });
        if (isCertain ? isMeant(chosen) : isOnNamedDay(chosen)) return {};
        return told(chosen);
    }

private:
    static bool isSure(const TimePhrase& phrase) {
        return std::ranges::any_of(phrase.clocks, &Clock::isSure);
    }

    // ---- What fits

    bool isMeant(const QDateTime& chosen) const {
        for (const auto& length : m_lengths) {
            auto isWithin = [&](const QDateTime& from, int sign) {
                auto one = from.addSecs(sign * length.least), other = from.addSecs(sign * length.most);
                return agree(chosen, one) || agree(chosen, other)
                       || (std::min(one, other) < chosen && chosen < std::max(one, other));
            };
            if (length.use == Use::wait && isWithin(m_now, 1)) return true;
            if (length.use == Use::within && m_now < chosen && chosen <= m_now.addSecs(length.most + 60))
                return true;
            if (m_earlier && (isWithin(*m_earlier, 1) || isWithin(*m_earlier, -1))) return true;
        }
        bool areAbout = std::ranges::all_of(m_clocks, &TimePhrase::isAbout);
        for (const auto& phrase : m_clocks) {
            bool isCounted = false;
            for (const auto& length : m_lengths) {
                bool isBefore = length.use == Use::before, isAfter = length.use == Use::after;
                if (!isBefore && !isAfter && length.use != Use::either) continue;
                // "20 minutes before my 4pm meeting" is not at 4.
                isCounted |= !(length.use == Use::either) && length.at < phrase.begin;
                if (!isAfter && holds(phrase, chosen.addSecs(length.least))) return true;
                if (!isBefore && holds(phrase, chosen.addSecs(-length.least))) return true;
            }
            if (isCounted) continue;
            if (holds(phrase, chosen)) return true;
            // Of the call at 3 one may want to hear before.
            auto then = areAbout && m_lengths.empty() ? next(phrase, m_now) : std::nullopt;
            if (then && chosen <= *then && (m_days.empty() || isOnNamedDay(chosen))) return true;
        }
        // "Remind me tomorrow of the 7pm show", "I fly at 6 on friday, remind me on thursday".
        bool isForClock = std::ranges::any_of(
            m_clocks, [](const TimePhrase& one) { return one.days.empty() && !one.isAbout; });
        return !isForClock && std::ranges::any_of(m_days, [&](const TimePhrase& one) {
            return !one.isAbout && !one.days.empty() && holds(one, chosen);
        });
    }

    bool holds(const TimePhrase& phrase, const QDateTime& moment) const {
        auto local = moment.toTimeZone(m_zone);
        if (phrase.clocks.empty()) return isDuring(phrase, local);
        auto isOn = [&](QDate day) {
            return phrase.days.empty()
                       ? isNamedElsewhere(day)
                       : std::ranges::any_of(phrase.days, [&](auto& span) { return span.has(day); });
        };
        for (const auto& clock : phrase.clocks) {
            for (int minute : minutesOf(clock, phrase)) {
                // Without a day, the hour is all that is known.
                auto day =
                    local.date().addDays(phrase.days.empty() && m_days.empty() ? 0 : -(minute / dayLong));
                auto meant = at(day, minute, phrase.days.empty() && m_days.empty());
                bool isSoonAfter = clock.isSoonAfter && meant <= moment && moment <= meant.addSecs(30 * 60);
                if ((agree(meant, moment) || isSoonAfter) && isOn(day)) return true;
            }
        }
        return false;
    }

    // Whether the days that stand apart from any clock allow this one.
    bool isNamedElsewhere(QDate day) const {
        if (m_days.empty()) return true;
        bool areAbout = std::ranges::all_of(m_days, &TimePhrase::isAbout);
        return std::ranges::any_of(m_days, [&](const TimePhrase& phrase) {
            std::optional<QDate> first;
            for (const auto& span : phrase.days) {
                auto next = span.next(m_now.date());
                if (span.has(day)) return true;
                if (next && (!first || *next < *first)) first = next;
            }
            // What it is about may come later.
            return phrase.days.empty() || (areAbout && first && day <= *first);
        });
    }
    static bool isDuring(const TimePhrase& phrase, const QDateTime& local) {
        auto parts = phrase.parts.empty() ? DayParts{DayPart::none} : phrase.parts;
        for (auto part : parts) {
            auto [from, to] = hoursOf(part);
            for (int days : {0, 1}) {
                int hour = local.time().hour() + 24 * days;
                auto day = local.date().addDays(-days);
                bool isOn = phrase.days.empty()
                            || std::ranges::any_of(phrase.days, [&](auto& span) { return span.has(day); });
                if (from <= hour && hour < to && isOn) return true;
            }
        }
        return false;
    }
    bool isOnNamedDay(const QDateTime& chosen) const {
        auto local = chosen.toTimeZone(m_zone);
        auto all = m_days;
        for (const auto& phrase : m_clocks) {
            if (!phrase.days.empty()) all.push_back(phrase);
        }
        return all.empty() || std::ranges::any_of(all, [&](const TimePhrase& phrase) {
                   return isDuring(phrase, local) || (phrase.isAbout && isNamedElsewhere(local.date()));
               });
    }

    // From the midnight with which the day begins.
    std::vector<int> minutesOf(const Clock& clock, const TimePhrase& phrase) const {
        auto parts = clock.parts;
        if (parts.empty()) {
            parts = phrase.parts;
            // "Từ 11h đến 1h chiều".
            for (const auto& other : phrase.clocks) {
                for (auto part : other.parts) parts.insert({part, DayPart::none});
            }
        }
        if (parts.empty()) {
            for (const auto& other : m_days) parts.insert(other.parts.begin(), other.parts.end());
        }
        if (parts.empty()) parts = {DayPart::none};
        std::vector<int> minutes;
        for (const auto& [hour, minute] : clock.times) {
            for (auto part = parts.rbegin(); part != parts.rend(); ++part) {
                for (int one : hoursOf(hour, *part)) minutes.push_back(one * hourLong + minute);
            }
        }
        return minutes;
    }
    QDateTime at(QDate day, int minute, bool isSameDay = false) const {
        return LocalTime::at(day.addDays(isSameDay ? 0 : minute / dayLong),
                             QTime(minute / hourLong % 24, minute % hourLong), m_zone);
    }

    // ---- What is told

    // The first moment of the phrase that has not passed.
    std::optional<QDateTime> next(const TimePhrase& phrase, const QDateTime& from) const {
        auto days = phrase.days;
        for (const auto& other : m_days) {
            if (phrase.days.empty() && !other.isAbout)
                days.insert(days.end(), other.days.begin(), other.days.end());
        }
        auto start = from.toTimeZone(m_zone).date();
        if (days.empty()) days = {{start, start.addDays(1)}};
        std::vector<int> minutes;
        for (const auto& clock : phrase.clocks) {
            auto more = minutesOf(clock, phrase);
            minutes.insert(minutes.end(), more.begin(), more.end());
        }
        if (phrase.clocks.empty()) {
            int last = 0;
            for (auto part : phrase.parts) last = std::max(last, hoursOf(part).second);
            minutes = {(last ? last : 24) * hourLong - 1};
        }
        std::optional<QDateTime> first;
        for (const auto& span : days) {
            auto day = span.next(start.addDays(-1));
            std::optional<QDateTime> found;
            for (int tries = 0; day && !found && tries < 9; ++tries, day = span.next(day->addDays(1))) {
                for (int minute : minutes) {
                    auto moment = at(*day, minute);
                    if (!found && moment >= from.addSecs(-60)) found = moment;
                }
            }
            // Of several weekdays the next; else what was read first is likelier.
            if (found && (!first || (span.weekday && *found < *first))) first = found;
        }
        return first;
    }

    QString written(const QDateTime& moment) const { return LocalTime::written(moment, m_zone); }

    QString told(const QDateTime& chosen) const {
        struct Told {
            QString what;
            QDateTime meant;
        };
        std::vector<Told> all;
        for (const auto& length : m_lengths) {
            if (length.use != Use::wait && length.use != Use::within) continue;
            int minutes = length.least / 60;
            bool inHours = minutes % 60 == 0 && minutes > 0;
            auto count = length.least < 60 ? QString::number(length.least) + " second(s)"
                         : inHours         ? QString::number(minutes / 60) + " hour(s)"
                                           : QString::number(minutes) + " minute(s)";
            auto meant = m_now.addSecs(length.least);
            all.push_back({count + " from now, which is " + written(meant), meant});
        }
        for (const auto& phrase : m_clocks) {
            bool hasDay = !phrase.days.empty() || !std::ranges::all_of(m_days, &TimePhrase::isAbout);
            auto from =
                hasDay ? m_now
                       : std::max(m_now, LocalTime::at(chosen.toTimeZone(m_zone).date(), {0, 0}, m_zone));
            auto meant = next(phrase, from);
            if (!meant) {
                return "Not that time: they said " + phrase.text + ", which has already passed (now is "
                       + written(m_now) + "). Ask them which day they mean.";
            }
            for (const auto& length : m_lengths) {
                bool isBefore = length.use == Use::before;
                if ((isBefore || length.use == Use::after) && length.at < phrase.begin)
                    meant = meant->addSecs(isBefore ? -length.least : length.least);
            }
            all.push_back({phrase.text
                               + (hasDay ? ", which is " + written(*meant)
                                         : ", so the clock should be " + meant->toString("HH:mm")),
                           *meant});
        }
        if (auto weekday = namedWeekday(chosen)) return toldWeekday(chosen, *weekday);
        if (all.empty()) {
            for (const auto& phrase : m_days) {
                if (auto meant = next(phrase, m_now)) {
                    return "Not that day: they said " + phrase.text + ", which is " + day(meant->date())
                           + ", not " + written(chosen) + ". Work out which they meant, then call again.";
                }
            }
            return "Not that time: " + written(chosen)
                   + " is not what they said. Work it out again, then call again.";
        }
        auto text = "Not that time: they said " + all.front().what + " — not " + written(chosen)
                    + ". Call again with " + written(all.front().meant) + ".";
        // "At 3" may be the night.
        for (int hours : {12, -12}) {
            auto other = all.front().meant.addSecs(hours * 3600);
            if (other > m_now && !m_clocks.empty() && holds(m_clocks.front(), other))
                text += " Or with " + written(other) + ", if they meant that.";
        }
        for (size_t i = 1; i < all.size() && i < 3; ++i)
            text += " Or, if that is what they meant: " + all[i].what + ".";
        return text;
    }

    static QString day(QDate date) { return QLocale(QLocale::English).toString(date, "dddd yyyy-MM-dd"); }

    // When nothing but the weekday is wrong.
    std::optional<int> namedWeekday(const QDateTime& chosen) const {
        std::optional<int> weekday;
        for (const auto* phrases : {&m_clocks, &m_days}) {
            for (const auto& phrase : *phrases) {
                for (const auto& span : phrase.days) {
                    if (!span.weekday || span.from != m_now.date() || weekday) return {};
                    weekday = span.weekday;
                }
            }
        }
        if (!weekday) return {};
        auto date = chosen.toTimeZone(m_zone).date();
        auto onDay = chosen.addDays((*weekday - date.dayOfWeek() + 7) % 7);
        return m_clocks.empty() || isMeant(onDay) ? weekday : std::nullopt;
    }
    QString toldWeekday(const QDateTime& chosen, int weekday) const {
        static constexpr const char* names[] = {"thu hai", "thu ba",  "thu tu",  "thu nam",
                                                "thu sau", "thu bay", "chu nhat"};
        auto next = m_now.date().addDays((weekday - m_now.date().dayOfWeek() + 7) % 7);
        return "Not that day: they said " + QString(names[weekday - 1]) + ", and " + written(chosen)
               + " is a " + QLocale(QLocale::English).dayName(chosen.toTimeZone(m_zone).date().dayOfWeek())
               + ". The next one is " + day(next) + "; the one after, " + day(next.addDays(7))
               + ". Work out which they meant, then call again.";
    }

    QDateTime m_now;
    QTimeZone m_zone;
    std::optional<QDateTime> m_earlier;
    std::vector<TimeLength> m_lengths;
    // Phrases with a clock, and those that only name days.
    std::vector<TimePhrase> m_clocks, m_days;
};

} // namespace

std::optional<QString> SpokenTime::mismatch(const QDateTime& chosen, const QString& words,
                                            const QDateTime& localNow,
                                            const std::optional<QDateTime>& earlier) {
    // Nobody says that much: it is a text that was pasted, with times of its own.
    if (words.size() > 2000) return {};
    return Meaning(words, localNow, earlier).problem(chosen);
}

} // namespace orvane
