/*
 * Turns the words at a given place of a text into the days or the part of the day that they name.
 * A table pairs patterns with functions that ask a Calendar, fixed on the local present, for spans
 * of days; the reader tries the whole table and keeps the longest match that yields a day.
 * Ambiguous words yield several spans, so the order in which spans are pushed carries meaning. The
 * spans of two phrases, such as a weekday and a week, can then be cut down to what they share.
 */
#include "calendar/NamedDays.h"

#include "base/Text.h"

#include <algorithm>

namespace orvane {

namespace {

using Match = QRegularExpressionMatch;

constexpr int allDays = 0b1111111, workdays = 0b0011111, weekend = 0b1100000;

int number(const Match& match, int group) { return int(TimePattern::number(match.captured(group))); }

// Monday is 0.
int weekday(const QString& name) {
    // Each name takes four characters with its space: "thu" is at 12, which gives 3. A name not
    // found gives -1 / 4, which is 0, the same as Monday.
    static const QString english = "mon tue wed thu fri sat sun";
    auto plain = Text::fold(name);
    // Sunday, "chủ nhật" or "CN", has no number, and no English weekday begins with c.
    if (plain.startsWith('c')) return 6;
    static const QRegularExpression prefix("^t(?:hu)? ?");
    // Vietnamese counts Monday as 2, so "thứ 4" leaves 4 and gives 2, Wednesday. Where no number
    // is left, the first three letters of the uncut name are looked up.
    int number = int(TimePattern::number(QString(plain).remove(prefix)));
    return number ? number - 2 : int(english.indexOf(plain.left(3))) / 4;
}

int month(const QString& name) {
    // "apr" is at 12, which gives 3 + 1 = 4. A name not found gives 1.
    static const QString names = "jan feb mar apr may jun jul aug sep oct nov dec";
    return int(names.indexOf(name.toLower().left(3))) / 4 + 1;
}

// Holds one fixed "today", so the rules tried in one read agree even if midnight passes meanwhile.
class Calendar {
public:
    Calendar(const QDateTime& localNow, const std::optional<QDate>& earlier, bool hasAccents)
        : earlier(earlier),
          today(localNow.date()),
          isNight(localNow.time().hour() < 4),
          hasAccents(hasAccents) {}

    // After midnight, "tomorrow" may still be the day that has begun.
    Days day(int offset) const {
        // At 01:30 on the 10th, offset 1 gives the 11th and then the 10th; from 04:00 on, the 11th
        // alone.
        Days days{{today.addDays(offset), today.addDays(offset)}};
        if (offset > 0 && isNight) days.push_back({today.addDays(offset - 1), today.addDays(offset - 1)});
        return days;
    }
    // From that many days ahead on.
    DaySpan coming(int weekdays, int from = 0, int to = 2 * 365) const {
        return {today.addDays(from), today.addDays(to), weekdays};
    }
    DaySpan week(int offset, int weekdays = allDays) const {
        // dayOfWeek() is 1 for Monday and 7 for Sunday. On a Wednesday, offset 1 adds 1 - 3 + 7 =
        // 5 days, which is the next Monday.
        auto monday = today.addDays(1 - today.dayOfWeek() + 7 * offset);
        return {monday, monday.addDays(6), weekdays};
    }
    // For some, weeks begin on Sunday.
    Days weeksAhead(int offset, int weekdays = allDays) const {
        Days weeks{week(offset, weekdays)};
        if (!hasAccents) weeks[0].from = weeks[0].from.addDays(-1);
        // On a Sunday, a week that begins on Sunday has already begun, so the one after it is a
        // Monday-based week later. On Sunday the 10th, offset 1 gives the week to the 17th, then
        // the 18th to the 24th.
        if (today.dayOfWeek() == 7) weeks.push_back(week(offset + 1, weekdays));
        return weeks;
    }
    DaySpan month(int offset) const {
        // Months are added to the first, since adding them to a 31st would cut the day in shorter
        // months.
        auto first = QDate(today.year(), today.month(), 1).addMonths(offset);
        return {first, first.addMonths(1).addDays(-1)};
    }
    // In November, February gives (2 - 11 + 12) % 12 = 3 months ahead. The current month gives 0,
    // even on its last day.
    DaySpan monthNamed(int number) const { return month((number - today.month() + 12) % 12); }

    // The next day of that date. One that the month does not have is its last, or the day after.
    Days date(int day, int month, int year = 0) const {
        // No days makes read() pass over the rule.
        if (month < 1 || month > 12 || day < 1 || day > 31) return {};
        if (year && year < 100) year += 2000;
        // A year that is past, or 20 or more ahead, is treated as not given.
        bool isYear = year >= today.year() && year < today.year() + 20;
        auto first = QDate(isYear ? year : today.year(), month, 1);
        // Without a year, a date that has passed moves to next year, and today's stays. The day is
        // cut to the month's length for this comparison only.
        if (!isYear && first.addDays(std::min(day, first.daysInMonth()) - 1) < today)
            first = first.addYears(1);
        // Worked out after the move to another year, which can change the length of February. In a
        // common year, 30 February gives 28 February to 1 March.
        auto last = first.addDays(first.daysInMonth() - 1);
        if (day > first.daysInMonth()) return {{last, last.addDays(1)}};
        return {{first.addDays(day - 1), first.addDays(day - 1)}};
    }
    // That day of this month, or of one that is named beside it. The last is 0.
    Days ofMonths(int day, int length = 1, int weekdays = allDays) const {
        Days days;
        for (int offset = 0; offset < 13; ++offset) {
            auto span = month(offset);
            // Day 0 counts back from the end: length 7 in a month of 30 days gives the 24th to the
            // 30th.
            auto from = day ? span.from.addDays(day - 1) : span.to.addDays(1 - length);
            auto to = std::min(from.addDays(length - 1), span.to);
            // A day that the month lacks drops out here: for the 31st in April, `from` is 1 May
            // and `to` is 30 April. A span that has begun but is not over stays.
            if (to >= today && from <= to) days.push_back({from, to, weekdays});
        }
        return days;
    }

    std::optional<QDate> earlier;
    QDate today;
    bool isNight, hasAccents;
};

// "Monday to friday", "thứ 2, 4, 6".
int weekdaysBetween(int first, int last) {
    // Both ends count, and the week may wrap: Saturday to Monday, 5 to 0, sets bits 5, 6 and 0.
    int days = 1 << last;
    for (; first != last; first = (first + 1) % 7) days |= 1 << first;
    return days;
}

// `read` gives no days where the words match but should not count. It is a plain function pointer,
// so the lambdas below cannot capture anything.
struct Rule {
    TimePattern pattern;
    Days (*read)(const Calendar& calendar, const Match& match);
};

// Built once, on the first call. Order matters only between matches of equal length, where read()
// keeps the earlier rule.
const std::vector<Rule>& rules() {
    using C = const Calendar&;
    using M = const Match&;
    static const std::vector<Rule> rules{
        {"(?:hôm|ngày|bữa)? nay|today|ton(?:ight|ite)|2nite|this(?= {part})",
         [](C c, M) { return c.day(0); }},
        {"(?:ngày|hôm|bữa)? {tomorrow}", [](C c, M) { return c.day(1); }},
        {"(?:the)? day after tomorrow|"
         "(?:(?:ngày|hôm|bữa) |(?<=sáng\\s|trưa\\s|chiều\\s|tối\\s|đêm\\s))(?:mốt|kia)",
         [](C c, M) { return c.day(2); }},
        {"(?:the)? (?:next|following) day|the day after|(?:ngày)? hôm sau",
         [](C c, M) {
             auto days = c.day(1);
             // Of something being moved, the next day may also count from its old day.
             if (c.earlier) days.push_back({c.earlier->addDays(1), c.earlier->addDays(1)});
             return days;
         }},

        // Without its accent it is "one".
        {"mốt", [](C c, M) { return c.hasAccents ? c.day(2) : Days(); }},
        {"(?:a)? week (?:from)? (?:today|(tomorrow))",
         [](C c, M m) {
             return Days{c.coming(allDays, m.hasCaptured(1) ? 8 : 7, m.hasCaptured(1) ? 8 : 7)};
         }},

        // Weekdays.
        {"({weekday}) after next",
         [](C c, M m) { return Days{c.coming(1 << weekday(m.captured(1)), 8, 21)}; }},
        {"{weekday}", [](C c, M m) { return Days{c.coming(1 << weekday(m.captured()))}; }},
        {"(?:this|coming) ({weekday})|({weekday}) {this}",
         [](C c, M m) { return Days{c.coming(1 << weekday(m.captured(1) + m.captured(2)), 0, 7)}; }},
        // Some mean the one of next week.
        {"next ({weekday})", [](C c, M m) { return Days{c.coming(1 << weekday(m.captured(1)), 1, 14)}; }},
        {"({weekday}) tới",
         [](C c, M m) {
             int day = 1 << weekday(m.captured(1));
             auto days = c.weeksAhead(1, day);
             // Days 1 to 7 hold each weekday once, today's own a week from now. It goes in front
             // as the likelier reading.
             days.insert(days.begin(), c.coming(day, 1, 7));
             return days;
         }},
        {"(?:a)? week (?:on|from) ({weekday})|({weekday}) week",
         [](C c, M m) { return Days{c.coming(1 << weekday(m.captured(1) + m.captured(2)), 8, 14)}; }},
        {"({weekday}) (?:-|–|{to}) ({weekday})",
         [](C c, M m) {
             // Here the two may be the old and the new day, not a range. Giving none leaves the
             // shorter match of the first weekday in place.
             if (c.earlier) return Days();
             return Days{c.coming(weekdaysBetween(weekday(m.captured(1)), weekday(m.captured(2))))};
         }},
        {"thứ ([2-7])((?:,? (?:và)? [2-7](?![0-9:]| {oclock}| {half}))+)",
         [](C c, M m) {
             int days = 0;
             // The second group still has its commas and "và", so only digits count. "2, 4, 6"
             // sets bits 0, 2 and 4.
             for (QChar digit : m.captured(1) + m.captured(2)) {
                 if (digit.isDigit()) days |= 1 << (digit.digitValue() - 2);
             }
             return Days{c.coming(days)};
         }},
        {"thứ (?:hai,? tư,? (?:và)? sáu|(ba),? năm,? (?:và)? bảy)",
         [](C c, M m) { return Days{c.coming(m.hasCaptured(1) ? 0b0101010 : 0b0010101)}; }},
        {"weekdays?|work(?:ing)? ?days?|ngày thường|ngày trong tuần|ngày làm việc",
         [](C c, M) { return Days{c.coming(workdays)}; }},
        {"(?:the)? (?:(last)|(second|2nd)|(third|3rd)|(fourth|4th)|first|1st)"
         "(?: ({weekday})|(?= (?:and|or) {nth} ({weekday})))",
         [](C c, M m) {
             // "second" starts at 1 + 7 = 8, "third" at 15 and "fourth" at 22. Seven days from
             // there hold the weekday exactly once.
             int first = m.hasCaptured(1)
                             ? 0
                             : 1 + 7 * (m.hasCaptured(2) + 2 * m.hasCaptured(3) + 3 * m.hasCaptured(4));
             return c.ofMonths(first, 7, 1 << weekday(m.captured(5) + m.captured(6)));
         }},
        {"({weekday}) (?:đầu(?: tiên)?|(cuối(?: cùng)?))(?! tuần)",
         [](C c, M m) { return c.ofMonths(m.hasCaptured(2) ? 0 : 1, 7, 1 << weekday(m.captured(1))); }},

        // Dates.
        {"(\\d{4})-(\\d\\d?)-(\\d\\d?)(?!\\d)",
         [](C c, M m) { return c.date(number(m, 3), number(m, 2), number(m, 1)); }},
        // Always open is no date.
        {"(ngày|mùng|mồng)? (?!24/7(?!\\d))(\\d\\d?)(?:-\\d\\d?)?/(\\d\\d?)(?:/(\\d{4}|\\d\\d))?(?!\\d)",
         [](C c, M m) {
             auto days = c.date(number(m, 2), number(m, 3), number(m, 4));
             if (c.hasAccents || m.hasCaptured(1)) return days;
             // "3/4" is 3 April, then 4 March. For "5/20" only this second reading gives a day.
             for (const auto& span : c.date(number(m, 3), number(m, 2), number(m, 4))) days.push_back(span);
             return days;
         }},
        {"(?:ngày|on) (\\d\\d?)[-.](\\d\\d?)(?!\\d)",
         [](C c, M m) { return c.date(number(m, 1), number(m, 2)); }},
        {"({monthname}) (?:the)? (\\d\\d?|{nth})(?:st|nd|rd|th)?(?:,? (20\\d\\d))?(?!\\d|:| {pm}| {oclock})",
         [](C c, M m) { return c.date(number(m, 2), month(m.captured(1)), number(m, 3)); }},
        {"(?:the)? (\\d\\d?|{nth})(?:st|nd|rd|th)? (?:of)? ({monthname})(?:,? (20\\d\\d))?(?!\\d)",
         [](C c, M m) { return c.date(number(m, 1), month(m.captured(2)), number(m, 3)); }},
        {"(?:ngày|mùng|mồng)? ({n}) tháng ({n})(?: năm (\\d{4}))?(?! (?:{oclock}|tết|nữa))",
         [](C c, M m) { return c.date(number(m, 1), number(m, 2), number(m, 3)); }},
        {"(?:ngày|mùng|mồng) ({n})(?![:/]| (?:{hour}|{half}|tết|lần|viên))",
         [](C c, M m) { return c.ofMonths(number(m, 1)); }},
        {"(?:the)? (\\d\\d?)(?:st|nd|rd|th)", [](C c, M m) { return c.ofMonths(number(m, 1)); }},
        {"the ({nth})(?= (?:day)? of)", [](C c, M m) { return c.ofMonths(number(m, 1)); }},
        {"(?:the)? last day|ngày cuối(?: cùng)?(?! tuần)", [](C c, M) { return c.ofMonths(0); }},
        // Or the last day of work.
        {"(?:the)? (?:end|last (?:working|business) day)(?= {ofmonth})|cuối(?= (?:mỗi)? tháng)",
         [](C c, M) {
             auto days = c.ofMonths(0);
             // If the 31st is a Sunday, this goes back 7 - 5 = 2 days, so the span runs from
             // Friday the 29th. A month that ends on a working day keeps that day alone.
             for (auto& span : days) span.from = span.to.addDays(-std::max(0, span.to.dayOfWeek() - 5));
             return days;
         }},
        {"(?:the)? (?:start|beginning)(?= {ofmonth})|đầu(?= (?:mỗi)? tháng)",
         [](C c, M) { return c.ofMonths(1, 5); }},

        // Weeks and months. A month alone is none: "the april report".
        {"this week|tuần này", [](C c, M) { return Days{c.week(0)}; }},
        {"next week|the week after|tuần (?:sau|tới)", [](C c, M) { return c.weeksAhead(1); }},
        {"(?:the)? week after next|tuần sau nữa", [](C c, M) { return c.weeksAhead(2); }},
        {"(?:this|the)? weekends?|cuối tuần(?: này)?", [](C c, M) { return Days{c.week(0, weekend)}; }},
        {"end of (?:the|this) week", [](C c, M) { return Days{c.week(0, 0b1110000)}; }},
        {"next weekend|cuối tuần (?:sau|tới)",
         [](C c, M) {
             Days days{c.week(1, weekend)};
             // In the week it may be the one that comes.
             if (!c.hasAccents && c.today.dayOfWeek() < 6) days.push_back(c.week(0, weekend));
             return days;
         }},
        {"this month|tháng này|(?<=of\\s)the month|(?<=cuối\\s)tháng(?! (?:sau|tới|{n}(?! {oclock})))",
         [](C c, M) { return Days{c.month(0)}; }},
        {"next month|tháng (?:sau|tới)", [](C c, M) { return Days{c.month(1)}; }},
        {"(?<=in\\s|of\\s|for\\s|to\\s|early\\s|late\\s)({monthname})(?! \\d)",
         [](C c, M m) { return Days{c.monthNamed(month(m.captured(1)))}; }},
        {"(?<=vào\\s|trong\\s|sang\\s|đến\\s|của\\s|đầu\\s|cuối\\s)tháng ({n})(?![:/]| (?:{oclock}|{half}))",
         [](C c, M m) { return Days{c.monthNamed(number(m, 1))}; }},

        // Feasts.
        {"new year's eve|giao thừa", [](C c, M) { return c.date(31, 12); }},
        {"new year's day|tết dương(?: lịch)?", [](C c, M) { return c.date(1, 1); }},
        {"christmas eve", [](C c, M) { return c.date(24, 12); }},
        {"christmas(?: day)?|giáng sinh|noel", [](C c, M) { return c.date(25, 12); }},
        {"valentine(?:'s)?(?: day)?", [](C c, M) { return c.date(14, 2); }},
    };
    return rules;
}

} // namespace

// Seven days in a row hold every weekday, so more tries could find nothing new. Gives nothing if
// `to` comes first or no weekday is set.
std::optional<QDate> DaySpan::next(QDate day) const {
    day = std::max(from, day);
    for (int tries = 0; tries < 7; ++tries, day = day.addDays(1)) {
        if (has(day)) return day;
    }
    return {};
}

qsizetype NamedDays::read(const SaidText& said, qsizetype begin, const QDateTime& localNow,
                          const std::optional<QDate>& earlier, Days& days) {
    Calendar calendar(localNow, earlier, said.hasAccents);
    qsizetype end = 0;
    for (const auto& rule : rules()) {
        auto match = rule.pattern.at(said, begin);
        // Only a match longer than the best so far counts, so "monday after next" wins over
        // "monday". An empty match is dropped as well, and so 0 can stand for "nothing read".
        if (!match.hasMatch() || match.capturedEnd() <= std::max(end, begin)) continue;
        auto named = rule.read(calendar, match);
        if (named.empty()) continue;
        days = std::move(named);
        end = match.capturedEnd();
    }
    return end;
}

// Unlike read(), this takes the first entry that matches, not the longest. `parts` is replaced on
// a match and left alone otherwise.
qsizetype NamedDays::readPart(const SaidText& said, qsizetype begin, DayParts& parts) {
    static const std::pair<TimePattern, DayPart> all[] = {
        {"(?:{during})? (?:sáng|morning|first thing)(?: sớm)?", DayPart::morning},
        {"(?:{during})? (?:trưa|noon|midday|lunchtime|lunch time)", DayPart::noon},
        {"(?:{during})? (?:chiều|afternoon|arvo|after lunch)", DayPart::afternoon},
        {"(?:{during})? (?:tối|evening)", DayPart::evening},
        {"(?:{during})? (?:đêm|khuya|night|midnight)(?: khuya)?", DayPart::night}};
    // Unaccented, "tối" (evening) and "tôi" (I) are both written "toi".
    static const TimePattern others("toi");
    for (const auto& [names, part] : all) {
        auto match = names.at(said, begin);
        if (!match.hasMatch()) continue;
        parts = {part};
        // Without accents it may be "I" as well.
        if (!said.hasAccents && others.at(said, begin).hasMatch()) parts.insert(DayPart::none);
        return match.capturedEnd();
    }
    return 0;
}

// An empty side sets no limit, so the other is returned as it is.
Days NamedDays::joined(const Days& one, const Days& other) {
    if (one.empty() || other.empty()) return one.empty() ? other : one;
    Days both;
    for (const auto& a : one) {
        for (const auto& b : other) {
            DaySpan span{std::max(a.from, b.from), std::min(a.to, b.to), a.weekdays & b.weekdays};
            // Overlapping dates are not enough: the shared weekdays must also fall within them.
            // "Monday" and "next week" leave that one Monday, and the order of `one` leads.
            if (span.next(span.from)) both.push_back(span);
        }
    }
    if (!both.empty()) return both;
    // Nothing is shared, so the spans of `one` come first, then those of `other`.
    both = one;
    both.insert(both.end(), other.begin(), other.end());
    return both;
}

} // namespace orvane
