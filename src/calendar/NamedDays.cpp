#include "calendar/NamedDays.h"

#include "calendar/TimeVocabulary.h"

#include <algorithm>

namespace orvane {

using namespace TimeVocabulary;

namespace {

const Any morning("sáng morning"), afternoon("chiều afternoon"), evening("tối evening");
const Any thisOne("this này nay"), next("next"), upcoming("tới sau next following"), coming("this coming"),
    toiWord("tới");
const Any dayUnit("ngày hôm day days"), englishWeek("week"), weekUnit("tuần week weeks"),
    monthUnit("tháng month months"), fortnight("fortnight"), tomorrow("mai tomorrow tmr tmrw");
const Any weekdays[] = {"monday mondays mon",
                        "tuesday tuesdays tue tues",
                        "wednesday wednesdays wed",
                        "thursday thursdays thurs",
                        "friday fridays fri",
                        "saturday saturdays",
                        "sunday sundays"};
const Any months[] = {"january jan",  "february feb", "march mar",  "april apr",          "may",
                      "june jun",     "july jul",     "august aug", "september sep sept", "october oct",
                      "november nov", "december dec"};
const Any early("sớm early");
const Any ordinal("thứ"), sundayBegins("chủ"), sundayEnds("nhật"), numberEnds("st nd rd th"), possessive("s"),
    christmas("christmas");

class Reader {
public:
    Reader(const TimeWords& words, const QDateTime& localNow, std::optional<QDate> earlier)
        : m_words(words), m_now(localNow), m_today(localNow.date()), m_earlier(earlier) {}

    size_t read(size_t i, Days& days, DayParts& parts) const {
        // "Tối mai", "chiều thứ sáu".
        DayParts named;
        auto j = readPart(i, named);
        bool hasPart = j != 0 && !is(i, timeByName);
        if (!hasPart) j = i;
        auto end = readDay(j, days, named, hasPart);
        if (!end) return 0;
        if (!hasPart || is(i, otherWordsToo)) {
            DayParts behind;
            auto next = readPart(end, behind);
            if (next && !is(end, timeByName) && !m_words.isBehind(end, ",")) {
                named = behind;
                end = next;
            }
        }
        parts = named;
        return end;
    }

private:
    bool is(size_t i, const Any& words) const { return m_words.is(i, words); }
    size_t readPart(size_t i, DayParts& parts) const { return NamedDays::readPart(m_words, i, parts); }

    DaySpan day(int offset) const { return {m_today.addDays(offset), m_today.addDays(offset)}; }
    // After midnight, "tomorrow" may still be the day that has begun.
    Days fromToday(int offset) const {
        Days days{day(offset)};
        if (offset > 0 && m_now.time().hour() < 4) days.push_back(day(offset - 1));
        return days;
    }
    DaySpan week(int offset) const {
        auto monday = m_today.addDays(1 - m_today.dayOfWeek() + 7 * offset);
        return {monday, monday.addDays(6)};
    }
    DaySpan month(int offset) const {
        auto first = QDate(m_today.year(), m_today.month(), 1).addMonths(offset);
        return {first, first.addMonths(1).addDays(-1)};
    }
    DaySpan monthNamed(int number) const { return month((number - m_today.month() + 12) % 12); }
    // The next day of that date. One that the month does not have is its last, or the day after.
    Days date(int day, int month, int year = 0) const {
        if (month < 1 || month > 12 || day < 1 || day > 31) return {};
        auto first = QDate(year ? year : m_today.year(), month, 1);
        if (!year && first.addDays(std::min(day, first.daysInMonth()) - 1) < m_today)
            first = first.addYears(1);
        if (day <= first.daysInMonth()) return {{first.addDays(day - 1), first.addDays(day - 1)}};
        auto last = first.addDays(first.daysInMonth() - 1);
        return {{last, last.addDays(1)}};
    }
    // "The 22nd", of this month or of one that is named beside it.
    Days dayOfMonth(int day) const {
        Days days;
        for (int offset = 0; offset < 12; ++offset) {
            auto span = month(offset);
            auto date = span.from.addDays(day - 1);
            if (day >= 1 && date <= span.to && date >= m_today) days.push_back({date, date});
        }
        return days;
    }

    size_t readDay(size_t i, Days& days, DayParts& parts, bool hasPart) const {
        static const Any today("nay today"), tonight("tonight"), mai("mai"), inTwoDays("mốt kia"), day("day"),
            afterWord("after"), beforeWord("before"), dayWord("hôm ngày bữa"), thisWord("this");
        // Whom one calls may have the name.
        static const Any meets("gọi nhắn gặp với chị anh em cô bạn bé mẹ");
        auto j = is(i, dayWord) ? i + 1 : i;
        DayParts before;
        hasPart |= i > 0 && readPart(i - 1, before);
        if (is(j, tonight)) {
            parts = {DayPart::night};
            return named(days, fromToday(0), j + 1);
        }
        if (is(j, today)) return named(days, fromToday(0), j + 1);
        if (is(i, thisWord)) {
            DayParts part;
            if (auto end = readPart(i + 1, part)) {
                parts = part;
                return named(days, fromToday(0), end);
            }
        }
        if (is(j, tomorrow) && (hasPart || j > i || i == 0 || !is(i - 1, meets) || !is(i, mai)))
            return named(days, fromToday(1), j + 1);
        if (is(j, inTwoDays) && (j > i || hasPart)) return named(days, fromToday(2), j + 1);
        j = is(i, the) ? i + 1 : i;
        if (is(j, day) && is(j + 1, afterWord) && is(j + 2, tomorrow))
            return named(days, fromToday(2), j + 3);
        // "The day before friday".
        if (auto end = is(j, day) && is(j + 1, beforeWord) ? readDay(j + 2, days, parts, false) : 0) {
            for (auto& span : days)
                span = {span.from.addDays(-1), span.to.addDays(-1),
                        span.weekday ? (span.weekday + 5) % 7 + 1 : 0};
            return end;
        }
        for (auto read :
             {&Reader::readWeekday, &Reader::readDate, &Reader::readPeriod, &Reader::readDaysFromNow}) {
            if (auto end = (this->*read)(i, days)) return end;
        }
        return 0;
    }
    static size_t named(Days& days, Days meant, size_t end) {
        days = std::move(meant);
        return days.empty() ? 0 : end;
    }

    // "Friday", "next friday", "friday week", "thứ sáu tuần sau".
    size_t readWeekday(size_t i, Days& days) const {
        auto j = is(i, next) || is(i, coming) ? i + 1 : i;
        int weekday = 0, number = 0;
        for (int index = 0; index < 7; ++index) {
            if (is(j, weekdays[index])) weekday = index + 1;
        }
        auto end = j + 1;
        if (is(j, sundayBegins) && is(j + 1, sundayEnds)) {
            weekday = 7;
            end = j + 2;
        } else if (is(j, ordinal)) {
            end = m_words.readNumber(j + 1, number);
            if (end && number >= 2 && number <= 7) weekday = number - 1;
            if (weekday) end = readMoreWeekdays(end, days);
        }
        if (!weekday) return 0;
        auto soon = DaySpan{m_today.addDays(1), m_today.addDays(7), weekday};
        bool isUpcoming = is(end, toiWord);
        if (is(i, next) || isUpcoming)
            return named(days, {soon, withDay(week(1), weekday)}, isUpcoming ? end + 1 : end);
        if (is(i, coming)) return named(days, {{m_today, m_today.addDays(7), weekday}}, end);
        if (is(end, englishWeek))
            return named(days, {{m_today.addDays(8), m_today.addDays(14), weekday}}, end + 1);
        if (is(end, thisOne)) return named(days, {{m_today, m_today.addDays(7), weekday}}, end + 1);
        days.push_back({m_today, m_today.addYears(2), weekday});
        return end;
    }
    // "Thứ 2, 4, 6".
    size_t readMoreWeekdays(size_t i, Days& days) const {
        for (auto more = m_words.digits(i, 1, 1); more && *more >= 2 && *more <= 7;
             more = m_words.digits(i, 1, 1)) {
            if (is(i + 1, hour) || is(i + 1, minute) || is(i + 1, halfMore) || m_words.gap(i + 1) == ":")
                break;
            days.push_back({m_today, m_today.addYears(2), *more - 1});
            ++i;
        }
        return i;
    }
    static DaySpan withDay(DaySpan span, int weekday) {
        span.weekday = weekday;
        return span;
    }

    // "April 12", "the 22nd", "17/3", "ngày 2 tháng 4", "mùng 1".
    size_t readDate(size_t i, Days& days) const {
        static const Any dayOf("ngày mùng mồng"), monthWord("tháng"), yearWord("năm"), lunar("tết âm");
        auto year = m_words.digits(i, 4, 4);
        auto isJoinedBy = [&](size_t i, const char* mark) { return m_words.gap(i) == mark; };
        if (year && isJoinedBy(i + 1, "-") && isJoinedBy(i + 2, "-") && m_words.digits(i + 1)
            && m_words.digits(i + 2))
            return named(days, date(*m_words.digits(i + 2), *m_words.digits(i + 1), *year), i + 3);

        for (int number = 1; number <= 12; ++number) {
            if (!is(i, months[number - 1])) continue;
            auto day = m_words.digits(i + 1);
            if (!day || is(i + 2, hour) || is(i + 2, am) || is(i + 2, pm) || m_words.gap(i + 2) == ":")
                return number == 5 || number == 3 ? 0 : named(days, {monthNamed(number)}, i + 1);
            return withYear(days, *day, number, is(i + 2, numberEnds) ? i + 3 : i + 2);
        }

        auto j = is(i, dayOf) || is(i, the) ? i + 1 : i;
        int number = 0;
        auto end = is(i, dayOf) ? m_words.readNumber(j, number) : m_words.digits(j) ? j + 1 : 0;
        if (!end) return 0;
        if (auto digits = m_words.digits(j)) number = *digits;
        bool isOrdinal = is(end, numberEnds) && isJoinedBy(end, "");
        if (isOrdinal) ++end;
        // "Mỗi ngày 18h".
        if (is(end, lunar) || is(end, hour) || is(end, halfMore)) return 0;
        if (isJoinedBy(end, "/") && m_words.digits(end)) {
            int other = *m_words.digits(end);
            // Always open.
            if (number == 24 && other == 7) return 0;
            auto behind = end + 1;
            if (isJoinedBy(behind, "/") && m_words.digits(behind, 4, 4))
                return named(days, date(number, other, *m_words.digits(behind, 4, 4)), behind + 1);
            auto both = date(number, other);
            if (!is(i, dayOf) && !m_words.hasAccents()) {
                for (const auto& span : date(other, number)) both.push_back(span);
            }
            return named(days, both, behind);
        }
        auto k = is(end, of) ? end + 1 : end;
        for (int month = 1; month <= 12; ++month) {
            if (is(k, months[month - 1])) return withYear(days, number, month, k + 1);
        }
        int month = 0;
        auto behind = is(end, monthWord) ? m_words.readNumber(end + 1, month) : 0;
        if (behind && !is(behind, hour) && !is(behind, later)) {
            if (is(behind, lunar)) return 0;
            return withYear(days, number, month, is(behind, yearWord) ? behind + 1 : behind);
        }
        if (!is(i, dayOf) && !isOrdinal) return 0;
        return named(days, dayOfMonth(number), end);
    }
    size_t withYear(Days& days, int day, int month, size_t end) const {
        auto year = m_words.digits(end, 4, 4);
        bool isYear = year && *year >= m_today.year() && *year < m_today.year() + 20;
        return named(days, date(day, month, isYear ? *year : 0), isYear ? end + 1 : end);
    }

    // "Next week", "this weekend", "cuối tháng", "đầu tháng sau", "new year's eve".
    size_t readPeriod(size_t i, Days& days) const {
        static const Any endOf("cuối end"), beginOf("đầu beginning start"), weekend("weekend"),
            monthWord("tháng");
        struct Feast {
            Any first, second;
            int day, month;
        };
        static const Feast feasts[] = {{"year", "eve", 31, 12},      {"year", "day", 1, 1},
                                       {"christmas", "eve", 24, 12}, {"christmas", "day", 25, 12},
                                       {"giáng", "sinh", 25, 12},    {"valentine", "day", 14, 2}};
        for (const auto& [first, second, day, month] : feasts) {
            auto j = is(i + 1, possessive) ? i + 2 : i + 1;
            if (is(i, first) && is(j, second)) return named(days, date(day, month), j + 1);
        }
        if (is(i, christmas)) return named(days, date(25, 12), i + 1);

        bool isEnd = is(i, endOf), isBegin = is(i, beginOf);
        auto j = isEnd || isBegin ? i + 1 : i;
        while (j > i && (is(j, of) || is(j, the))) ++j;
        int offset = is(j, next) ? 1 : 0;
        bool isNamed = is(j, next) || is(j, thisOne);
        if (isNamed) ++j;
        bool isWeek = is(j, weekUnit), isMonth = is(j, monthUnit), isWeekend = is(j, weekend);
        if (!isWeek && !isMonth && !isWeekend) return 0;
        auto end = j + 1;
        int number = 0;
        if (!isNamed && is(end, upcoming)) {
            offset = 1;
            isNamed = true;
            ++end;
        } else if (!isNamed && is(end, thisOne)) {
            isNamed = true;
            ++end;
        } else if (auto behind = is(j, monthWord) ? m_words.readNumber(end, number) : 0;
                   behind && !is(behind, hour) && !is(behind, halfMore) && number >= 1 && number <= 12) {
            offset = (number - m_today.month() + 12) % 12;
            isNamed = true;
            end = behind;
        }
        if (!isNamed && !isEnd && !isBegin && !isWeekend) return 0;
        if (isWeekend || (isWeek && isEnd)) {
            auto span = week(offset);
            // The week of those who work ends on Friday.
            bool isWorkEnd = isWeek && !m_words.hasAccents();
            Days weekend{{span.from.addDays(isWorkEnd ? 4 : 5), span.to}};
            if (offset) weekend.push_back({span.from.addDays(-2), span.from.addDays(-1)});
            return named(days, weekend, end);
        }
        if (isWeek) {
            // Weeks may begin on Sunday.
            auto span = week(offset);
            if (offset && !m_words.hasAccents()) span.from = span.from.addDays(-1);
            return named(days, {span}, end);
        }
        auto span = month(offset);
        if (isEnd) span.from = span.to;
        if (isBegin) span.to = span.from.addDays(4);
        return named(days, {span}, end);
    }

    // "In two days", "a week from today", "3 tuần nữa".
    size_t readDaysFromNow(size_t i, Days& days) const {
        auto j = is(i, in) || is(i, sau) ? i + 1 : i;
        int number = 1;
        auto end = is(j, article) ? j + 1 : m_words.readNumber(j, number);
        if (!end) return 0;
        if (is(end, couple)) {
            number = 2;
            end += is(end + 1, of) ? 2 : 1;
        }
        bool isDays = is(end, dayUnit), isMonths = is(end, monthUnit), isFortnight = is(end, fortnight);
        if (!isDays && !isMonths && !isFortnight && !is(end, weekUnit)) return 0;
        ++end;
        auto start = m_today;
        auto after = [&](QDate day, int sign) -> DaySpan {
            auto then = isMonths ? day.addMonths(sign * number)
                                 : day.addDays(sign * number
                                               * (isDays        ? 1
                                                  : isFortnight ? 14
                                                                : 7));
            return {then, then};
        };
        if (m_earlier && j == i) {
            // "Push it back by two days", "a week later".
            days = {after(*m_earlier, 1), after(*m_earlier, -1)};
            if (is(end, later)) days.push_back(after(m_today, 1));
            return is(end, later) ? end + 1 : end;
        }
        if (is(end, later)) {
            ++end;
        } else if (is(end, from) && (is(end + 1, now) || is(end + 1, tomorrow))) {
            if (is(end + 1, tomorrow)) start = start.addDays(1);
            end += 2;
        } else if (j == i) {
            return 0;
        }
        return named(days, {after(start, 1)}, end);
    }

    const TimeWords& m_words;
    QDateTime m_now;
    QDate m_today;
    std::optional<QDate> m_earlier;
};

} // namespace

std::optional<QDate> DaySpan::next(QDate day) const {
    auto first = std::max(from, day);
    if (weekday) first = first.addDays((weekday - first.dayOfWeek() + 7) % 7);
    return first <= to ? std::optional(first) : std::nullopt;
}

size_t NamedDays::read(const TimeWords& words, size_t i, const QDateTime& localNow,
                       std::optional<QDate> earlier, Days& days, DayParts& parts) {
    return Reader(words, localNow, earlier).read(i, days, parts);
}

size_t NamedDays::readPart(const TimeWords& words, size_t i, DayParts& parts) {
    static const Any leadsPart("in the buổi vào");
    while (words.is(i, leadsPart)) ++i;
    const std::pair<const Any&, DayPart> all[] = {{morning, DayPart::morning},
                                                  {noon, DayPart::noon},
                                                  {afternoon, DayPart::afternoon},
                                                  {evening, DayPart::evening},
                                                  {night, DayPart::night}};
    for (const auto& [names, part] : all) {
        if (!words.is(i, names)) continue;
        parts = {part};
        if (words.is(i, otherWordsToo)) parts.insert(DayPart::none);
        return words.is(i + 1, early) ? i + 2 : i + 1;
    }
    return 0;
}

} // namespace orvane
