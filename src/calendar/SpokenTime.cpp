#include "calendar/SpokenTime.h"

#include "base/Text.h"
#include "calendar/TimePhrases.h"
#include "foundation/LocalTime.h"
#include "request/AskedAt.h"

#include <QLocale>
#include <QTimeZone>

#include <algorithm>
#include <bit>
#include <map>

namespace orvane {

namespace {

using Clock = TimePhrase::Clock;
using Kind = SpokenTime::Purpose::Kind;
using Use = TimeLength::Use;

// From when to when it lasts, from the midnight with which the day begins: its night goes on behind the next one.
std::pair<int, int> hoursOf(DayPart part) {
    static const std::map<DayPart, std::pair<int, int>> hours{
        {DayPart::none, {0, 24}},       {DayPart::morning, {0, 12}},  {DayPart::noon, {10, 15}},
        {DayPart::afternoon, {12, 19}}, {DayPart::evening, {16, 25}}, {DayPart::night, {17, 30}}};
    return hours.at(part);
}

// The hours that may be meant, the likeliest first.
std::vector<int> hoursOf(int hour, DayPart part) {
    if (hour > 12 && hour < 24) return {hour};
    if (hour % 24 == 0) return {hour, 24 - hour};
    int early = hour % 12, late = early + 12;
    if (part == DayPart::none) {
        if (hour == 12) return {12, 24, 0};
        // Nobody meets at three in the night.
        return hour < 5 ? std::vector{late, early} : std::vector{early, late};
    }
    auto [from, to] = hoursOf(part);
    std::vector<int> hours;
    for (int one : {late, early, early + 24}) {
        if (from <= one && one < to) hours.push_back(one);
        // "2 giờ đêm thứ bảy" may be the night before.
        if (24 <= one && one < to) hours.push_back(one - 24);
    }
    if (hours.empty()) hours = {part == DayPart::noon && hour > 5 ? early : late};
    return hours;
}

// Every moment from one to the other is what they may have said.
struct Reading {
    QDateTime from, to;
    // In the person's words, or what they give.
    QString said;
    bool hasDay = true;
};
using Readings = std::vector<Reading>;

class Meaning {
public:
    Meaning(const QDateTime& chosen, const QString& words, const QDateTime& localNow,
            const SpokenTime::Purpose& purpose)
        : m_said(words),
          m_chosen(chosen.toTimeZone(localNow.timeZone())),
          m_now(localNow),
          m_purpose(purpose) {
        auto read = TimePhrases::read(m_said, localNow, purpose.earlier);
        // An event is at the time that stands beside it.
        for (auto& phrase : read.phrases)
            phrase.isAbout &= purpose.kind != Kind::event || phrase.clocks.empty();
        if (!purpose.earlier) read.keepWhatIsAskedFor(m_said, purpose.title);
        m_lengths = std::move(read.lengths);
        static const std::pair<TimePattern, std::pair<int, int>> meals[] = {
            {"breakfast|brunch|ăn sáng", {5, 14}},
            {"lunch|ăn trưa", {10, 16}},
            {"dinner|supper|ăn tối|tiệc tối", {16, 25}}};
        for (const auto& [names, hours] : meals) {
            if (purpose.kind == Kind::event && names.isIn(m_said)) m_meal = hours;
        }
        auto earlier = purpose.earlier ? purpose.earlier->toTimeZone(localNow.timeZone()) : QDateTime();
        for (auto& phrase : read.phrases) {
            // It names what is moved.
            if (purpose.earlier && isAmong(readings(phrase, earlier.date()), earlier)) continue;
            (phrase.clocks.empty() ? m_days : m_clocks).push_back(std::move(phrase));
        }
        auto isOfThing = [](const TimePhrase& phrase) { return phrase.isAbout; };
        if (!std::ranges::all_of(m_clocks, isOfThing)) std::erase_if(m_clocks, isOfThing);
        // What is over is what the request is about.
        auto isOver = [&](const TimePhrase& phrase) { return !next(readings(phrase, m_chosen.date())); };
        std::erase_if(m_days, [&](auto& phrase) { return !phrase.days.empty() && isOver(phrase); });
        if (!std::ranges::all_of(m_clocks, isOver) || !m_days.empty()) std::erase_if(m_clocks, isOver);
    }

    std::optional<QString> problem() const {
        auto all = readings();
        if (all.empty()) return countedFromNow();
        if (isAmong(all, m_chosen)) return {};
        if (auto weekday = onlyWeekday(all)) return toldWeekday(*weekday);
        return told(all);
    }

    QDateTime exact() const {
        auto minute = [](const QDateTime& moment) { return moment.toSecsSinceEpoch() / 60; };
        // Of "1 minute and 2 minutes" the one that was meant, not the one beside it.
        auto distance = [&](const Reading& one) {
            return std::pair(minute(one.from) != minute(m_chosen), std::abs(one.from.secsTo(m_chosen)));
        };
        auto all = readings();
        std::erase_if(all, [&](const Reading& one) {
            return one.from != one.to || !LocalTime::isSameMinute(one.from, m_chosen);
        });
        auto best = std::ranges::min_element(all, {}, distance);
        return best == all.end() ? m_chosen : best->from;
    }

    // The hour that they name, where it is not the one that was chosen.
    std::optional<QDateTime> otherHour() const {
        auto all = readings();
        auto first = next(all);
        if (!first || isDay(*first) || isAmong(all, m_chosen)) return {};
        return first->from;
    }

private:
    static bool isDay(const Reading& reading) { return reading.from.secsTo(reading.to) > 3600; }
    static bool isAmong(const Readings& readings, const QDateTime& moment) {
        return std::ranges::any_of(readings, [&](const Reading& one) {
            int slack = isDay(one) ? 0 : 120;
            return one.from.addSecs(-slack) <= moment && moment <= one.to.addSecs(slack);
        });
    }
    std::optional<Reading> next(const Readings& readings) const {
        auto found = std::ranges::find_if(readings, [&](auto& one) { return one.to >= m_now.addSecs(-60); });
        return found == readings.end() ? std::nullopt : std::optional(*found);
    }

    // ---- What the words may mean, the likeliest first

    Readings readings() const {
        Readings all;
        auto add = [&](const Readings& more) { all.insert(all.end(), more.begin(), more.end()); };
        bool isLengthAlone = m_purpose.kind == Kind::alarm && m_clocks.empty() && m_days.empty();
        for (const auto& length : m_lengths) {
            for (int sign : {1, -1}) {
                if (m_purpose.earlier && length.direction != -sign)
                    all.push_back(after(*m_purpose.earlier, length, sign));
            }
            // Of what is moved, "half an hour later" is not from now on.
            bool isFromNow = length.use == Use::wait && !(m_purpose.earlier && length.direction);
            if (isFromNow || (length.use == Use::plain && isLengthAlone))
                all.push_back(after(m_now, length, 1));
            if (length.use == Use::within && std::ranges::all_of(m_clocks, &TimePhrase::isLatest))
                all.push_back({m_now, m_now.addSecs(length.most + 60), after(m_now, length, 1).said});
        }
        bool isTimed = !all.empty() || !m_clocks.empty();
        bool areThings = std::ranges::all_of(m_clocks, &TimePhrase::isAbout) && m_lengths.empty();
        for (const auto& phrase : m_clocks) {
            if (phrase.isLatest && !all.empty()) continue;
            auto found = counted(phrase);
            if (!phrase.isLatest) add(found);
            // Of the call at 3 one may want to hear before.
            std::erase_if(found, [&](const Reading& one) { return one.to < m_now; });
            auto first = std::ranges::min_element(found, {}, &Reading::to);
            if (first != found.end() && (phrase.isLatest || (areThings && m_days.empty())))
                all.push_back({m_now, first->to, first->said, first->hasDay});
        }
        // "Remind me tomorrow of the 7pm show".
        bool areAbout = std::ranges::all_of(m_days, &TimePhrase::isAbout);
        for (const auto& phrase : m_days) {
            if (isTimed ? phrase.isAsked || (areThings && !phrase.isAbout) : areAbout || !phrase.isAbout)
                add(counted(phrase));
        }
        return all;
    }

    Reading after(const QDateTime& from, const TimeLength& length, int sign) const {
        auto one = from.addSecs(sign * length.least), other = from.addSecs(sign * length.most);
        // A day may have 25 hours.
        if (length.least % (24 * 3600) == 0) other = from.addDays(sign * length.most / (24 * 3600));
        auto said = written(length) + (from == m_now ? " from now" : sign > 0 ? " later" : " earlier");
        return {std::min(one, other), std::max(one, other), said};
    }

    // With the lengths that are counted from it: "20 minutes before my 4pm meeting".
    Readings counted(const TimePhrase& phrase) const {
        auto all = readings(phrase, m_chosen.date());
        for (const auto& length : m_lengths) {
            if (length.use != Use::counted && length.use != Use::shift) continue;
            bool isApart = m_said.between(std::min(length.end, phrase.begin), phrase.begin).text.contains(',')
                           && (length.least < 24 * 3600 || !phrase.days.empty());
            bool isDirect = length.use == Use::counted && length.begin < phrase.begin && !isApart;
            if (isDirect) all.clear();
            for (int sign : {-1, 1}) {
                if (length.direction == -sign) continue;
                for (auto& one : readings(phrase, m_chosen.addSecs(-sign * length.least).date())) {
                    one.from = after(one.from, length, sign).from;
                    one.to = after(one.to, length, sign).to;
                    all.push_back(one);
                }
            }
        }
        return all;
    }

    // On the days that matter: the next ones, and those around that one.
    Readings readings(const TimePhrase& phrase, QDate around) const {
        auto days = phrase.days;
        for (const auto& other : m_days) {
            if (!phrase.days.empty() || &other == &phrase) continue;
            // What it is about may come later.
            auto first = other.days.empty() ? std::nullopt : other.days[0].next(m_now.date());
            if (other.isAbout && first) days.push_back({m_now.date(), *first});
            days.insert(days.end(), other.days.begin(), other.days.end());
        }
        bool isAnyDay = days.empty();
        // What is moved to another hour stays on its day.
        if (isAnyDay && m_purpose.earlier && m_purpose.kind == Kind::event) {
            around = m_purpose.earlier->toTimeZone(m_now.timeZone()).date();
            days = {{around, around}};
        }
        if (days.empty()) days = {{around.addDays(-1), around.addDays(1)}};
        auto said = Text::fold(m_said.text.sliced(phrase.begin, phrase.end - phrase.begin));
        Readings all;
        for (const auto& span : days) {
            auto first = isAnyDay ? around : span.next(m_now.date()).value_or(around);
            for (auto day :
                 {first, span.next(first.addDays(1)).value_or(first), around.addDays(-1), around}) {
                if (!span.has(day)) continue;
                for (auto part : phrase.clocks.empty() ? partsOf(phrase) : DayParts()) {
                    auto [from, to] = hoursOf(part);
                    all.push_back({at(day, from * 60), at(day, to * 60 - 1), said});
                }
                for (const auto& clock : phrase.clocks) {
                    if (clock.isEnd) continue;
                    for (int minute : minutesOf(clock, phrase)) {
                        auto moment = at(day, minute);
                        int lasts = clock.isSoonAfter ? 1800 : phrase.isEarliest ? 12 * 3600 : 0;
                        all.push_back({moment, moment.addSecs(lasts), said, !isAnyDay});
                    }
                }
            }
        }
        return all;
    }
    static DayParts partsOf(const TimePhrase& phrase) {
        return phrase.parts.empty() ? DayParts{DayPart::none} : phrase.parts;
    }

    // From the midnight with which the day begins.
    std::vector<int> minutesOf(const Clock& clock, const TimePhrase& phrase) const {
        auto parts = clock.parts.empty() ? phrase.parts : clock.parts;
        if (parts.empty()) {
            // "Từ 11h đến 1h chiều".
            for (const auto& other : phrase.clocks) {
                parts.insert(other.parts.begin(), other.parts.end());
                if (!other.parts.empty() && clock.times[0].first > other.times[0].first)
                    parts.insert(DayPart::none);
            }
            for (const auto& other : m_days) parts.insert(other.parts.begin(), other.parts.end());
        }
        bool saysNoPart = parts.empty();
        if (saysNoPart) parts = {DayPart::none};
        auto meal = parts.contains(DayPart::none) ? m_meal : std::pair(0, 48);
        std::vector<int> minutes, atMeal;
        for (const auto& [hour, minute] : clock.times) {
            for (auto part = parts.rbegin(); part != parts.rend(); ++part) {
                for (int one : hoursOf(hour, *part)) minutes.push_back(one * 60 + minute);
            }
        }
        // "No, at ten", of something at nine in the evening.
        if (saysNoPart && m_purpose.earlier) keepNearest(minutes);
        std::ranges::copy_if(minutes, std::back_inserter(atMeal),
                             [&](int one) { return meal.first * 60 <= one && one < meal.second * 60; });
        return atMeal.empty() ? minutes : atMeal;
    }
    void keepNearest(std::vector<int>& minutes) const {
        constexpr int near = 90;
        auto before = m_purpose.earlier->toTimeZone(m_now.timeZone()).time();
        auto distance = [&](int minute) { return std::abs(minute - before.hour() * 60 - before.minute()); };
        auto isFar = [&](int minute) { return distance(minute) > near; };
        // From nine in the morning to "five" is as far either way.
        if (!std::ranges::all_of(minutes, isFar)) std::erase_if(minutes, isFar);
    }
    QDateTime at(QDate day, int minute) const {
        return LocalTime::at(day.addDays(minute / (24 * 60)), QTime(minute / 60 % 24, minute % 60),
                             m_now.timeZone());
    }

    // ---- What is told

    QString written(const QDateTime& moment) const { return LocalTime::written(moment, m_now.timeZone()); }
    static QString written(const TimeLength& length) {
        auto minutes = length.least / 60;
        return length.least < 60                  ? QString::number(length.least) + " second(s)"
               : minutes % 60 == 0 && minutes > 0 ? QString::number(minutes / 60) + " hour(s)"
                                                  : QString::number(minutes) + " minute(s)";
    }
    static QString written(QDate date) { return QLocale(QLocale::English).toString(date, "dddd yyyy-MM-dd"); }

    // "15 minutes before the meeting" is not in 15 minutes.
    std::optional<QString> countedFromNow() const {
        bool isFromNow = std::ranges::any_of(m_lengths, [&](const TimeLength& length) {
            return length.use == Use::counted && isAmong({after(m_now, length, 1)}, m_chosen);
        });
        if (!isFromNow) return {};
        return "Not that time: they do not count from now, but from something else. Find out when that is, "
               "and "
               "call again.";
    }
    QString told(const Readings& readings) const {
        auto first = next(readings);
        if (!first) {
            return "Not that time: they said " + readings[0].said + ", which has already passed (now is "
                   + written(m_now) + "). Ask them which day they mean.";
        }
        if (first->from == m_now) first->from = first->to;
        if (isDay(*first)) {
            return "Not that day: they said " + first->said + ", which is " + written(first->from.date())
                   + ", not " + written(m_chosen) + ". Work out which they meant, then call again.";
        }
        auto meant = written(first->from);
        auto text = "Not that time: they said " + first->said
                    + (first->hasDay ? ", which is " + meant : ", so the clock should be " + meant.last(5))
                    + " — not " + written(m_chosen) + ". Call again with " + meant + ".";
        // "At 3" may be the night.
        for (const auto& one : readings) {
            auto distance = std::abs(first->from.secsTo(one.from));
            if (one.from < m_now || distance == 0 || distance > 12 * 3600) continue;
            return text + " Or with " + written(one.from) + ", if they meant that.";
        }
        return text;
    }

    // When nothing but the weekday is wrong.
    std::optional<int> onlyWeekday(const Readings& readings) const {
        Days named;
        for (const auto* phrases : {&m_clocks, &m_days}) {
            for (const auto& phrase : *phrases)
                named.insert(named.end(), phrase.days.begin(), phrase.days.end());
        }
        bool isOne = named.size() == 1 && std::has_single_bit(unsigned(named[0].weekdays))
                     && named[0].from == m_now.date();
        auto fits = [&](const Reading& one) {
            return one.from != one.to || std::abs(one.from.time().secsTo(m_chosen.time())) <= 120;
        };
        if (!isOne || !std::ranges::any_of(readings, fits)) return {};
        return std::countr_zero(unsigned(named[0].weekdays));
    }
    QString toldWeekday(int weekday) const {
        static constexpr const char* names[] = {"thu hai", "thu ba",  "thu tu",  "thu nam",
                                                "thu sau", "thu bay", "chu nhat"};
        auto next = m_now.date().addDays((weekday + 8 - m_now.date().dayOfWeek()) % 7);
        return "Not that day: they said " + QString(names[weekday]) + ", and " + written(m_chosen) + " is a "
               + QLocale(QLocale::English).dayName(m_chosen.date().dayOfWeek()) + ". The next one is "
               + written(next) + "; the one after, " + written(next.addDays(7))
               + ". Work out which they meant, then call again.";
    }

    SaidText m_said;
    QDateTime m_chosen, m_now;
    const SpokenTime::Purpose& m_purpose;
    std::vector<TimeLength> m_lengths;
    // Between which hours it must be, as far as its name tells.
    std::pair<int, int> m_meal{0, 48};
    // Phrases with a clock, and those that only name days.
    std::vector<TimePhrase> m_clocks, m_days;
};

} // namespace

// Nobody says more: it is a text that was pasted, with times of its own.
static constexpr int longestSaid = 2000;

std::optional<QString> SpokenTime::mismatch(const QDateTime& chosen, const QString& words,
                                            const QDateTime& localNow, const Purpose& purpose) {
    if (words.size() > longestSaid) return {};
    return Meaning(chosen, words, localNow, purpose).problem();
}

QDateTime SpokenTime::exact(const QDateTime& chosen, const QString& words, const QDateTime& said,
                            const Purpose& purpose) {
    return words.size() > longestSaid ? chosen : Meaning(chosen, words, said, purpose).exact();
}

std::optional<QDateTime> SpokenTime::later(const QString& words, const QDateTime& localNow) {
    if (words.size() > longestSaid) return {};
    // "Open the map for tomorrow at nine" wants it open now, and "tắt tiếng đến 12 giờ" the sound off.
    static const QRegularExpression purpose(R"(\b(?:for|cho|un?till?|đến|den|tới)\W*$)",
                                            QRegularExpression::UseUnicodePropertiesOption);
    SaidText said(words);
    for (const auto& phrase : TimePhrases::read(said, localNow, {}).phrases) {
        if (said.text.first(phrase.begin).contains(purpose)) return {};
    }
    return Meaning(localNow, words, localNow, {}).otherHour();
}

std::optional<QDateTime> SpokenTime::until(const QString& words, const QDateTime& localNow) {
    if (words.size() > longestSaid) return {};
    auto lengths = TimePhrases::read(SaidText(words), localNow, {}).lengths;
    if (lengths.size() != 1 || lengths.front().use != Use::plain) return {};
    return localNow.addSecs(lengths.front().least);
}

std::optional<QDate> SpokenTime::dayLeftOut(const QDateTime& from, const QDateTime& to, const QString& words,
                                            const QDateTime& localNow) {
    if (words.size() > longestSaid) return {};
    // "The day after the dentist"
    static const QRegularExpression counted(R"((?:after|before|sau|trước)\W+\w)");
    std::optional<QDate> named;
    SaidText said(words);
    for (const auto& phrase : TimePhrases::read(said, localNow, {}).phrases) {
        if (said.text.sliced(phrase.begin).contains(counted)) continue;
        for (const auto& span : phrase.days) {
            auto day = span.next(from.date());
            if (day && *day <= to.date()) return {};
            if (!named) named = span.next(localNow.date()).value_or(span.to);
        }
    }
    return named;
}

QDateTime SpokenTime::exact(const QDateTime& chosen, const RequestScope& scope, const QDateTime& localNow,
                            const Purpose& purpose) {
    auto asked = scope->part<AskedAt>().moment;
    return exact(chosen, scope->context.currentWords(), asked.isValid() ? asked : localNow, purpose);
}

} // namespace orvane
