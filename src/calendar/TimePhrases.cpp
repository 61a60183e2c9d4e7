/*
 * Turns a said text into phrases, which gather days, parts of the day and clocks, and into lengths
 * of time. Reader goes over the text once, from left to right: at each word it tries days, lengths
 * and clocks, and a lone part of the day only after these. What is found joins the open phrase if
 * nothing but linking words lies between; otherwise that phrase is closed and a new one begun.
 * Begins and ends are positions in the text, so keepWhatIsAskedFor, which runs on the result and
 * drops times that are merely talked about, needs the same text that was read.
 */
#include "calendar/TimePhrases.h"

#include "base/Text.h"

#include <QTimeZone>

#include <algorithm>
#include <tuple>

namespace orvane {

namespace {

using Clock = TimePhrase::Clock;
using Match = QRegularExpressionMatch;
using Times = std::vector<std::pair<int, int>>;
using Use = TimeLength::Use;

// Sums such as the one in readLength also ask for groups that took no part in the match, and count
// on those being 0.
double number(const Match& match, const char* group) { return TimePattern::number(match.captured(group)); }

// Half an hour is 30.
int minutes(double number) { return int(number < 1 ? number * 60 : number); }

// The pattern may name the groups "hour" and "minute". The function turns their numbers into every
// time that may be meant, or into none where the words are no clock after all.
struct ClockRule {
    TimePattern pattern;
    Times (*read)(int hour, int minute);
};

Times asSaid(int hour, int minute) { return {{hour, minute}}; }
// Ten to 8 is (8 + 23) % 24 = 7 and 60 - 10 = 50, so 7:50, and ten to 0 is 23:50. One is apart, to
// stay on the dial of twelve: a quarter to 1 is 12:45, not 0:45.
Times before(int hour, int minutes) { return {{hour == 1 ? 12 : (hour + 23) % 24, 60 - minutes}}; }
// "Two to four" is no clock.
Times beforeInFives(int hour, int minutes) { return minutes % 5 ? Times() : before(hour, minutes); }
// "5 to 7" may also be the time between.
Times beforeOrFrom(int hour, int minutes) {
    // "10 to 7" gives 6:50 first and 10:00 second. "20 to 7" gives 6:40 alone, as no such talk
    // begins at 20, and "4 to 7" gives nothing, as 4 is not in fives.
    auto times = beforeInFives(hour, minutes);
    if (!times.empty() && minutes <= 12) times.push_back({minutes, 0});
    return times;
}
// "Half past", "quarter to": of an hour that is known from elsewhere.
Times everyHour(int, int minute) {
    Times times;
    for (int hour = 0; hour < 24; ++hour) times.push_back({hour, minute});
    return times;
}
// "Quarter to" is 45 past each of the 24 hours, since the hour it counts back from is not known
// here.
Times beforeEveryHour(int, int minutes) { return everyHour(0, 60 - minutes); }

// What leaves no doubt that it is a clock. Without an hour it is twelve; the part of the day is read apart.
const std::vector<ClockRule>& clockRules() {
    // readTime tries every rule and keeps the longest match, so the order matters only between
    // matches of equal length, where the upper one stays. A part of the day behind the clock is
    // mostly just looked at, "(?= ...)", and not taken in, so that readClock can still read it.
    static const std::vector<ClockRule> rules{
        {"(?<hour>\\d\\d?):(?<minute>\\d\\d)(?!\\d)", asSaid},
        {"(?<hour>\\d\\d?)[.\\s](?<minute>[0-5]\\d)(?= (?:{pm}|{part}))", asSaid},
        {"(?:{led}|{set})(?<hour>\\d\\d?)[.](?<minute>[0-5]\\d)(?!\\d)", asSaid},
        {"(?:{led}|(?=0)|(?=\\d+ hours))(?<hour>\\d\\d)(?<minute>[0-5]\\d)(?! ?\\d)(?: hours)?", asSaid},
        {"(?<=alarm\\s|alarm\\sfor\\s|thức\\s)(?<hour>\\d?\\d)(?<minute>[0-5]\\d)(?!\\d)(?: hours)?", asSaid},
        {"(?<hour>{n}) hundred hours", asSaid},
        {"(?<hour>{n})(?: (?:{oclock}|o'?clock|sharp|đúng)|(?= (?:{pm}|{noon}|(?:in the)? {part})|-?ish))",
         asSaid},
        {"(?<hour>{n}) {oclock} (?<minute>\\d\\d(?!\\d)|{tens})(?: {minute})?", asSaid},
        // "8 giờ 5 người" is eight.
        {"(?<hour>{n}) {oclock} (?<minute>{n})(?: {minute}|(?= (?:{part}|{soon}|$)))", asSaid},
        {"(?<hour>{n})[hg](?<minute>\\d)(?!\\d)", asSaid},
        {"(?<hour>{n}) (?:{oclock})? (?<minute>{half})", asSaid},
        {"(?<hour>{n}) (?:{oclock})? {less} (?<minute>{n})(?: {minute})?", before},
        {"(?<hour>one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve) (?<minute>{tens})", asSaid},
        {"(?<minute>half) (?<hour>{n})", asSaid},
        {"(?:a)? (?<minute>half|quarter|{n}) (?:{minute})? (?:past|after) (?:(?<hour>{n})|{noon})", asSaid},
        {"(?:a)? (?<minute>quarter|{word}|\\d\\d? minutes) (?:to|till|of|before) (?:(?<hour>{n})|{noon})",
         beforeInFives},
        {"(?<minute>\\d\\d?) (?:to|till) (?:(?<hour>{n})(?![:.]\\d| {oclock}| {minute})|{noon})",
         beforeOrFrom},
        {"(?:a)? (?<minute>half|quarter|{n}) (?:{minute})? past", everyHour},
        {"(?:a)? (?<minute>quarter) to", beforeEveryHour},
        {"(?:{at})? (?:{noon}|(?:nửa|giữa) đêm|(?:giữa|chính|đúng) trưa)", asSaid},
    };
    return rules;
}

// Reads a text from left to right. What begins with "read" is given where a word begins, and returns where what it read
// ends, or 0.
class Reader {
public:
    Reader(const SaidText& said, const QDateTime& localNow, const std::optional<QDateTime>& earlier)
        : m_said(said), m_now(localNow) {
        static const TimePattern alarm("alarms?|wakes?|thức|chuông|dậy");
        static const TimePattern timer(
            "timer|countdown|count down|(?:hẹn|bấm|canh|đếm) giờ|đếm ngược|đếm lùi");
        // Of that calendar we know nothing.
        static const TimePattern lunar("rằm|âm lịch");
        // "Trước cuộc họp 15 phút", "bring it forward an hour", "push it by two days".
        static const TimePattern sooner("{before}|forward|sớm"),
            later("{after}|later|back|postpone|delay|muộn|trễ|lùi|hoãn"), shifts("by|push|move|đẩy|dời");
        // Dates and hours of the earlier time are compared with what is said, so it has to be in
        // the same zone as now.
        if (earlier) m_earlier = earlier->toTimeZone(localNow.timeZone());
        m_isAlarm = alarm.isIn(said);
        m_isTimer = timer.isIn(said);
        m_isLunar = lunar.isIn(said);
        // 1 is later, -1 is sooner, and 0 is neither word or both. It holds for the whole text and
        // helps where a length has no such word beside it.
        m_direction = int(later.isIn(said)) - int(sooner.isIn(said));
        m_isShift = sooner.isIn(said) || later.isIn(said) || shifts.isIn(said);
    }

    TimePhrases read() {
        // readItem gives 0 where nothing begins, and at + 1 then makes sure that the loop still
        // moves on to the next word.
        for (auto at = m_said.next(0); at < m_said.text.size();)
            at = m_said.next(std::max(readItem(at), at + 1));
        // The last phrase is still open here and would be lost without this.
        close();
        return std::move(m_read);
    }

private:
    // Empty where from lies behind to. The blanks at both ends are part of the gap, which is why
    // patterns for it are written as "^ ... $".
    SaidText gap(qsizetype from, qsizetype to) const { return m_said.between(std::min(from, to), to); }
    // Behind one blank.
    qsizetype behind(qsizetype end) const {
        return end < m_said.text.size() && m_said.text[end] == ' ' ? end + 1 : end;
    }
    // One lunar word anywhere turns off the named days of the whole text, while clocks, parts and
    // lengths are still read.
    qsizetype readDays(qsizetype at, Days& days) const {
        auto earlier = m_earlier ? std::optional(m_earlier->date()) : std::nullopt;
        return m_isLunar ? 0 : NamedDays::read(m_said, at, m_now, earlier, days);
    }

    qsizetype readPart(qsizetype at, DayParts& parts) const {
        // "Doi hop 7h sang 8h": without accents it is "to".
        static const TimePattern to("sang(?= {n})"), between("(?<=[0-9hg]\\s)sang(?= {n})");
        // With an earlier time, any "sang" before a number is "to". Without one it also takes a
        // digit, "h" or "g" right before it, so a text that begins with "sang 8h" is still tried
        // as a part of the day.
        if (!m_said.hasAccents && (m_earlier ? to : between).at(m_said, at).hasMatch()) return 0;
        return NamedDays::readPart(m_said, at, parts);
    }

    qsizetype readHalf(qsizetype at, DayParts& parts) const {
        static const TimePattern half("{pm}");
        auto found = half.at(m_said, at);
        if (!found.hasMatch()) return 0;
        // The pattern finds both halves of the day, and the first letter tells them apart: with
        // "a" it is the morning, with anything else the afternoon.
        bool isMorning = found.captured().startsWith('a', Qt::CaseInsensitive);
        parts = {isMorning ? DayPart::morning : DayPart::afternoon};
        return found.capturedEnd();
    }

    // What reaches furthest is what was said.
    qsizetype readItem(qsizetype at) {
        // Each reader fills its own variable and only the winner is stored, so a reading that
        // loses leaves nothing behind. Where ends are equal, a clock goes before a length, and
        // both go before days.
        Days days, daysFromNow;
        DayParts parts;
        Clock clock;
        std::vector<TimeLength> lengths;
        auto daysEnd = readDays(at, days);
        auto lengthEnd = readLength(at, lengths, daysFromNow);
        auto clockEnd = readClock(at, clock);
        static const TimePattern excluded(
            "(?:no\\s\\p{L}+|not|instead of|rather than|except|(?<!,\\s)but|"
            "thay vì|thay cho|không phải|đừng nhắc|trừ)(?: (?:{at}|the|on|ngày))* $");
        // What stands behind "not" or "instead of" is passed over: m_last moves behind it, but no
        // phrase or length is stored. If nothing was read, m_last stays as it is and the excluding
        // word still counts for the next word.
        if (excluded.isIn(gap(m_last, at))) {
            auto partEnd = readPart(at, parts);
            // In "không phải sáng mai" the day behind the part is excluded as well, or it would be
            // read next as if it were wanted.
            if (partEnd) partEnd = std::max(partEnd, readDays(behind(partEnd), days));
            return m_last = std::max({daysEnd, lengthEnd, clockEnd, partEnd, m_last});
        }
        static const TimePattern spans("^ (?:-|–|{to}) (?:the)? $");
        // Where there is an earlier time, "to" leads to the new time and makes no span.
        bool isSpan = !m_earlier && spans.isIn(gap(m_last, at));
        if (lengthEnd > clockEnd && lengthEnd >= daysEnd) {
            // readLength gives either days or lengths. Days go into a phrase, so that a clock
            // nearby can join them: "in 3 days at 8".
            if (!daysFromNow.empty()) {
                auto& phrase = open(at, lengthEnd);
                phrase.days = NamedDays::joined(phrase.days, daysFromNow);
            }
            m_read.lengths.insert(m_read.lengths.end(), lengths.begin(), lengths.end());
            return m_last = lengthEnd;
        }
        if (clockEnd && clockEnd >= daysEnd) {
            if (isMeasured(at, clockEnd, clock)) {
                // "1:30" is 1 * 60 + 30 = 90 minutes, so 5400 seconds. The second reading, one
                // minute and a half, is the same 90 taken as seconds.
                int minutes = clock.times[0].first * 60 + clock.times[0].second;
                TimeLength length{.use = Use::wait,
                                  .least = minutes * 60,
                                  .most = minutes * 60,
                                  .begin = at,
                                  .end = clockEnd};
                m_read.lengths.push_back(length);
                // "1:30" may be minutes.
                length.least = length.most = minutes;
                if (m_said.between(at, clockEnd).text.contains(':')) m_read.lengths.push_back(length);
                return m_last = clockEnd;
            }
            auto& clocks = open(at, clockEnd, true).clocks;
            // Asked after open, which may have begun a new phrase. A clock is an end only if its
            // own phrase already has one to begin with, as 7 has in "5 - 7pm".
            clock.isEnd = isSpan && !clocks.empty();
            clocks.push_back(std::move(clock));
            return m_last = clockEnd;
        }
        if (daysEnd) {
            static const TimePattern tonight("tonight");
            // "From the 10th to the 14th" begins on the 10th.
            bool isEnd = isSpan && isOnDay(at);
            // "The party is on sunday at 6, on saturday remind me".
            if (isOnDay(at) && !m_phrase->clocks.empty() && gap(m_last, at).text.contains(',')) close();
            auto& phrase = open(at, daysEnd);
            // The last day of a span is left out, yet open has already stretched the phrase over
            // it, so what follows can still join.
            if (!isEnd) phrase.days = NamedDays::joined(phrase.days, days);
            // "Tonight" is a day and a part at once. As the days won, the part has to be added by
            // hand.
            if (tonight.at(m_said, at).hasMatch()) phrase.parts.insert(DayPart::night);
            return m_last = daysEnd;
        }
        // "Good morning" names no time.
        static const TimePattern led("(?:in the|early|buổi|{every}) {part}$"), any(" nào");
        auto end = readPart(at, parts);
        // "Tomorrow am".
        if (!end && isJoined(at)) end = readHalf(at, parts);
        // A part of the day alone counts only with some support: an open phrase it joins, a word
        // that leads it, "nào" behind it, or a day or clock that follows.
        bool isTime = end
                      && (isJoined(at) || led.isIn(m_said.between(m_last, end))
                          || any.at(m_said, end).hasMatch() || beginsTime(end));
        if (!isTime) return 0;
        open(at, end).parts.merge(parts);
        return m_last = end;
    }
    // "Hẹn giờ 1h30", "a timer for 1:15".
    bool isMeasured(qsizetype at, qsizetype end, const Clock& clock) const {
        static const TimePattern led("{at} $");
        Days days;
        // In a text about a timer a clock is taken as a length, unless something speaks for a time
        // of day: a part, a day on either side, or "at" before it.
        return m_isTimer && clock.parts.empty() && !isOnDay(at) && !led.isIn(gap(m_last, at))
               && !readDays(behind(end), days);
    }
    // "Trưa nào cũng 12 giờ", "the afternoon of the 8th".
    bool beginsTime(qsizetype at) const {
        Days days;
        Clock clock;
        auto next = m_said.next(at);
        // Goes on while all from the part up to the next word is links. In "the afternoon of the
        // 8th" this passes "of" and "the" and stops at "8th". What is read there is thrown away;
        // the main loop reads it again.
        while (next < m_said.text.size() && isLink(gap(at, m_said.next(next + 1))))
            next = m_said.next(next + 1);
        return readDays(next, days) || readClock(next, clock);
    }

    // ---- Phrases

    static bool isLink(const SaidText& between) {
        static const TimePattern links(
            "^(?:[\\s,–-]|'s|(?:at|on|in|of|the|this|from|between|one|around|about(?= [0-9])|"
            "của|lúc|vào|hôm|đầu|ngày|buổi|từ|một|tuần|đúng|khoảng|tầm|nào|cũng|với|{to}|{or}|{every}))*$");
        return links.isIn(between);
    }
    // Whether what begins there goes on with the phrase.
    bool isJoined(qsizetype at) const {
        static const TimePattern targets("to|sang|thành|qua|lên|xuống|về|vào|đến|tới|lại");
        auto between = gap(m_last, at);
        // With an earlier time, "to" or a comma parts the old time from the new one: in "move 3pm
        // to 4pm" the two must not share a phrase. Without one, both are plain links.
        return m_phrase && isLink(between)
               && !(m_earlier && (targets.isIn(between) || between.text.contains(',')));
    }

    // isJoined has to come first, for it makes sure that there is a phrase to look into.
    bool isOnDay(qsizetype at) const { return isJoined(at) && !m_phrase->days.empty(); }

    // Goes on with the open phrase or begins a new one. It looks at the words between m_last and
    // begin, so callers may move m_last only afterwards. The reference holds until the phrase is
    // closed.
    TimePhrase& open(qsizetype begin, qsizetype end, bool isClock = false) {
        static const TimePattern latest(
            "(?:{before}|by|until|till|due|hạn|quá)(?: (?:{at}|the|ngày|hôm|là))* $");
        static const TimePattern earliest("(?:sau|after|hơn|past)(?: (?:{at}|the|ngày|hôm))* $");
        static const TimePattern things(
            "(?:^|\\s)(?:the|an?|my|our|your|his|her|their|this|that) $|(?<!it)'s $|{before}[^,]*$");
        // Looked for behind the clock: "my 7 am alarm" is the time of the alarm itself, not of a
        // thing it reminds of.
        static const TimePattern alarms("^ (?:alarm|reminder|timer|wake|one)");
        static const TimePattern tasks(
            "(?:to|that|about|for|because|so|when|if|để|về|rằng|là|cho|của|vì|khi|nếu|{before})\\s\\S+");
        // "Monday's 1 pm at 2:30 instead".
        bool isOther = m_earlier && isClock && m_phrase && !m_phrase->clocks.empty();
        // This may reset m_phrase, so the test below also catches a phrase that was closed just
        // now.
        if (!isJoined(begin) || isOther) close();
        auto before = gap(m_last, begin);
        if (!m_phrase) {
            // Reaches back to the end of the previous phrase, while "before" starts at the last
            // thing understood. A task named ahead of the previous phrase is thus not found again
            // for this one.
            auto since = gap(m_closed, begin);
            m_phrase = TimePhrase{.begin = begin};
            m_phrase->isLatest = !m_earlier && latest.isIn(before);
            m_phrase->isEarliest = !m_earlier && !m_phrase->isLatest && earliest.isIn(before);
            // "To pay the rent on friday". A Vietnamese sentence names what is to be done behind its time.
            static const TimePattern clauses(", \\p{L}+"),
                begins("(?:starting|beginning|bắt đầu|kể từ)(?: (?:on|from|từ))? $");
            // Such days belong to the task, unless a word like "starting" stands right before
            // them. For a phrase after the first stored one, accents in the text or a new clause
            // behind a comma are enough.
            m_isBehindTask = !begins.isIn(before)
                             && (tasks.isIn(since)
                                 || (!m_read.phrases.empty() && (m_said.hasAccents || clauses.isIn(since))));
            // Cleared only with a new phrase. Any clock that joins may set it below, and then it
            // holds for the whole phrase.
            m_isOfThing = false;
        }
        // "My 4pm meeting", "tomorrow's 3pm call", "before it closes at 5".
        m_isOfThing |= isClock && things.isIn(before) && !alarms.isIn(gap(end, m_said.text.size()));
        m_phrase->end = end;
        return *m_phrase;
    }
    void close() {
        if (!m_phrase) return;
        m_closed = m_phrase->end;
        m_phrase->isAbout =
            m_phrase->clocks.empty() ? m_isBehindTask && !m_phrase->days.empty() : m_isOfThing;
        // Days that only end something say nothing that is certain.
        bool isLimit = m_phrase->isLatest || m_phrase->isEarliest;
        // "By friday" alone is dropped here, while "by 5 on friday" stays. m_closed has moved in
        // both cases.
        if (!(isLimit && m_phrase->clocks.empty())) m_read.phrases.push_back(std::move(*m_phrase));
        // A moved-from optional still has a value, so without this isJoined would go on with an
        // emptied phrase.
        m_phrase.reset();
    }

    // ---- Lengths

    // "In 20 minutes", "half an hour before", "2 tiếng rưỡi nữa", "ten to fifteen minutes". Whole days from now on are
    // given as days, for they may have a clock beside them.
    qsizetype readLength(qsizetype at, std::vector<TimeLength>& lengths, Days& days) const {
        // Which named groups took part decides all that follows. A unit may be missing only behind
        // "in" and before a stop, the end or "to". In "1 hour 15 minutes" the group "minutes"
        // refuses the 15, because a unit follows it, and "plus" takes it instead.
        static const TimePattern pattern(
            "(?:(?:(?<in>in)|(?<within>within|for|trong vòng|trong)|(?<every>{every})|(?<sau>sau|after)"
            "|(?<before>{before})) (?:than)? (?:about|like|maybe|khoảng|the next)?)? "
            // How many, or "the day before", "tiếng rưỡi", "every hour".
            "(?:(?<least>half|nửa|(?:a|three|3)? quarters?|a couple|an?|{count}) (?:of)? (?:an?)?"
            "(?: (?:-|–|to|or|đến|tới|hoặc) (?<most>{count}))?(?<more> {half})? (?:more)?"
            "|(?:the)? (?=(?:{day}|night|evening) {before}|tiếng rưỡi|hour)) "
            // Of what; "in ten" is in minutes.
            "(?:(?<second>{second})|(?<minute>{minute})|(?<day>{day}|(?:night|evening)(?= before))"
            "|(?<week>{week})|(?<fortnight>fortnights?)|(?<month>{month})"
            "|(?<hour>{hour})(?: (?:and)? (?<minutes>\\d\\d|{tens})"
            "(?![\\d:/]| (?:{second}|{minute}|{hour}|{pm}|{part})))?|(?(<in>)(?= (?:[.,;!?]|$|to))|(?!)))"
            // "And a half", "kém 10", "and 15 minutes".
            "(?<behind> {half})?(?: {less} (?<less>{n})(?: {minute})?| (?:and|và)? (?<plus>{n}) "
            "(?:(?<seconds>{second})|{minute})(?<half> {half})?| and a (?<fourth>quarter))?"
            "(?: (?:(?<later>from (?:now|today|(?<tomorrow>tomorrow))|later|nữa)|(?<earlier>{before})"
            "|(?<then>sau)|(?<after>{after}|from(?= (?:{weekday}|the|next|this)))))?");
        auto found = pattern.at(m_said, at);
        if (!found.hasMatch()) return 0;
        auto end = found.capturedEnd();
        auto has = [&](const char* group) { return found.hasCaptured(group); };
        // "Sau" is both "in" and "after", so "15 phút sau" is marked as both and later gives two
        // lengths, one counted from something and one to wait.
        bool isBefore = has("before") || has("earlier"), isAfter = has("sau") || has("then") || has("after");
        bool isWait = (has("in") && !isBefore) || has("later") || has("sau") || has("then");

        // "8h" is a clock, but for "in 8h".
        static const TimePattern mark("^{oclock}$"), clockBehind(" (?:{part}|{soon}|khi)"),
            clockBefore("{at} $");
        if (has("hour")
            && mark.isIn(m_said.between(found.capturedStart("hour"), found.capturedEnd("hour")))) {
            // "Trước 8h" is not among these and stays a clock, but "8h trước" is a length.
            bool isUsed = isWait || has("earlier") || has("after") || has("within") || has("every");
            // "Sau 8h" beside a day is after eight o'clock on that day, not in eight hours.
            bool isLimit = has("sau") && isOnDay(at);
            if (!isUsed || isLimit || clockBehind.at(m_said, end).hasMatch()
                || clockBefore.isIn(gap(m_last, at)))
                return 0;
        }

        constexpr int day = 24 * 3600;
        static const std::tuple<const char*, int, int> units[] = {{"second", 1, 1},
                                                                  {"hour", 3600, 3600},
                                                                  {"day", day, day},
                                                                  {"week", 7 * day, 7 * day},
                                                                  {"fortnight", 14 * day, 14 * day},
                                                                  {"month", 28 * day, 31 * day}};
        // Minutes are what remains if no other unit was named, as for "in ten".
        int shortest = 60, longest = 60;
        for (const auto& [group, least, most] : units) {
            if (has(group)) std::tie(shortest, longest) = std::tie(least, most);
        }
        // Without a number it is one: "tiếng rưỡi" is 1 hour, and the half is added below.
        double least = has("least") ? number(found, "least") : 1,
               most = has("most") ? number(found, "most") : least;
        // In seconds, and added to both ends. "2 tiếng rưỡi" is 2 * 3600 + 0.5 * 3600 = 9000, and
        // "2 tiếng kém 10" is 7200 - 600 = 6600.
        double more = (has("more") || has("behind") ? 0.5 * shortest : 0)
                      + (has("fourth") ? 0.25 * shortest : 0)
                      + 60 * (number(found, "minutes") - number(found, "less"))
                      + (has("seconds") ? 1 : 60) * (number(found, "plus") + (has("half") ? 0.5 : 0));
        TimeLength length{.least = qint64(least * shortest + more),
                          .most = qint64(most * longest + more),
                          .begin = at,
                          .end = end};
        // A word beside the length goes before the direction of the whole text.
        length.direction = isBefore || isAfter ? isAfter - isBefore : m_direction;

        if (shortest >= day) {
            auto add = [&](QDate from, int sign) {
                // Whole days only: two and a half days are 216000 seconds and give 2, forwards and
                // backwards alike, since the division cuts towards zero.
                DaySpan span{from.addDays(sign * length.least / day), from.addDays(sign * length.most / day)};
                // Backwards, the greater distance is the earlier date: 2 to 3 days before the 10th
                // come out as the 8th and the 7th and have to change places.
                days.push_back({std::min(span.from, span.to), std::max(span.from, span.to)});
            };
            for (int sign : {1, -1}) {
                // With no direction known, both sides of the earlier day are given: "2 days" from
                // the 10th is the 8th or the 12th.
                if (m_earlier && length.direction != -sign) add(m_earlier->date(), sign);
            }
            // "A week from tomorrow" is 1 + 7 = 8 days from today.
            if (isWait) add(m_now.date().addDays(has("tomorrow") ? 1 : 0), 1);
            // "Every 2 days" without an earlier time stores nothing, but its end is returned so
            // that its words are passed over. Other days without a point to count from go on below
            // as a length.
            if (!days.empty() || has("every")) return end;
        }
        auto add = [&](Use use) {
            length.use = use;
            lengths.push_back(length);
        };
        // "15 phút sau cuộc họp" is not from now on.
        if (isBefore || isAfter) add(Use::counted);
        if (isWait) add(Use::wait);
        // Reached only by a length with no role yet, so the caller has to hand in an empty list. A
        // timer makes it a wait, and a text about moving makes it a shift, unless it has "every".
        if (lengths.empty())
            add(has("every")                  ? Use::within
                : m_isTimer && shortest < day ? Use::wait
                : m_isShift                   ? Use::shift
                                              : Use::plain);
        return end;
    }

    // ---- Clocks

    qsizetype readClock(qsizetype at, Clock& clock) const {
        auto end = readTime(at, clock);
        if (!end) return 0;
        static const TimePattern soonAfter("-?ish|hơn"), midnight("midnight|đêm"), noon("{noon}|trưa"),
            inFull("^\\D*0\\d|hours$");
        // Taken before end moves on, so that the words below are sought in the time itself and not
        // in the part behind it.
        auto core = m_said.between(at, end);
        if (auto found = soonAfter.at(m_said, behind(end)); found.hasMatch()) {
            clock.isSoonAfter = true;
            end = found.capturedEnd();
        }
        auto next = readHalf(behind(end), clock.parts);
        if (!next) next = readPart(behind(end), clock.parts);
        if (next) {
            end = next;
            // "8h toi nay" leaves no doubt.
            static const TimePattern ends(" (?:$|[,.;!?])");
            Days days;
            // A part that ends the clause or has a day behind it is surely a part, so "none" is
            // struck from the choices. The days are only looked at here.
            if (ends.at(m_said, end).hasMatch() || readDays(behind(end), days))
                clock.parts.erase(DayPart::none);
        } else if (midnight.isIn(core)) {
            clock.parts = {DayPart::night};
        } else if (noon.isIn(core) || (inFull.isIn(core) && clock.times[0].first == 12)) {
            clock.parts = {DayPart::noon};
        } else if (inFull.isIn(core)) {
            // A leading zero or "hours" shows that the hour is said in full: "07:15" gets the
            // morning, while "1200 hours" went to noon above.
            clock.parts = {DayPart::morning};
        }
        return end;
    }

    qsizetype readTime(qsizetype at, Clock& clock) const {
        qsizetype end = 0;
        for (const auto& rule : clockRules()) {
            auto match = rule.pattern.at(m_said, at);
            // "From 5 to 7" are two times where something is moved.
            if (!match.hasMatch() || match.capturedEnd() <= end || (m_earlier && rule.read == beforeOrFrom))
                continue;
            // "Noon" has no hour and becomes 12:00, and "half past noon" 12:30.
            int hour = match.hasCaptured("hour") ? int(number(match, "hour")) : 12,
                minute = minutes(number(match, "minute"));
            auto times = hour > 24 || minute > 59 ? Times() : rule.read(hour, minute);
            // Only "half past" and its like give more than two times. They are narrowed to those
            // near the earlier one: for 14:00, "quarter to" leaves 13:45 and 14:45, and "half
            // past" only 14:30.
            if (m_earlier && times.size() > 2) {
                std::erase_if(times, [&](auto time) {
                    int hour = m_earlier->time().hour();
                    return time.first != hour && (time.first != hour - 1 || time.second <= 30);
                });
            }
            // Skipped before anything is stored, so a longer match that makes no time does not
            // push out a shorter one that does.
            if (times.empty()) continue;
            clock.times = std::move(times);
            end = match.capturedEnd();
        }
        static const TimePattern same("(?:this|the same|same) time|giờ này|cùng giờ");
        if (auto match = same.at(m_said, at); match.hasMatch()) {
            // The same time as the earlier one, or as now if there is none. This goes before
            // whatever the rules found. From 13 on the hour speaks for itself and needs no part.
            auto time = m_earlier.value_or(m_now).time();
            clock.times = {{time.hour(), time.minute()}};
            if (time.hour() < 13) clock.parts = {time.hour() < 12 ? DayPart::morning : DayPart::noon};
            return match.capturedEnd();
        }
        return end ? end : readBareNumber(at, clock);
    }

    // "At 7", "tomorrow at 8", "6 tonight"; where it can be a time.
    qsizetype readBareNumber(qsizetype at, Clock& clock) const {
        static const TimePattern led("{led}(?<hour>{n}){free}"),
            besideDay("(?<!for\\s|cho\\s)(?<hour>{n}){free}(?= (?:{at})? {soon})"),
            behindDay("(?<hour>{n}){free}(?= "
                      "(?:[,.;!?–-]|$|{to}|for|with|about|and|or|please|nhé|nha|ạ|để|với|và|{ask}))"),
            target("{set}(?<hour>{n}){free}"),
            range("(?<hour>{n}){free}(?= (?:-|–|{to}|{or}) (?:{noon}|{n} "
                  "(?:{oclock}|:\\d|{pm}|{half}|{part}|{soon})))");
        auto read = [&](const TimePattern& pattern) {
            auto match = pattern.at(m_said, at);
            int hour = int(number(match, "hour"));
            // Leaves before the clock is written, so the next pattern starts with it untouched.
            if (!match.hasMatch() || hour > 24) return qsizetype(0);
            clock.times = {{hour, minutes(number(match, "minute"))}};
            return match.capturedEnd();
        };
        if (auto end = read(led)) return end;
        // "A timer for 7" names no hour, so behind this point a bare number needs a text without a
        // timer.
        if (m_isTimer) return 0;
        if (auto end = read(besideDay)) return end;
        if (auto end = isOnDay(at) ? read(behindDay) : 0) return end;
        if (auto end = m_isAlarm || m_earlier ? read(target) : 0) return end;
        // Four digits beside a day, "tomorrow 1430", are 14:30. "2025" is refused, as it looks
        // like a year, but "2015" is still 20:15.
        static const TimePattern inFull("(?!20[2-9])(?<hour>1\\d|2[0-3])(?<minute>[0-5]\\d)(?!\\d)");
        if (auto end = isOnDay(at) ? read(inFull) : 0) return end;
        // The first number of "5 to 7pm" counts because the second is plainly a clock.
        return read(range);
    }

    SaidText m_said;
    QDateTime m_now;
    std::optional<QDateTime> m_earlier;
    bool m_isAlarm = false, m_isTimer = false, m_isLunar = false, m_isShift = false;
    int m_direction = 0;

    TimePhrases m_read;
    std::optional<TimePhrase> m_phrase;
    // Both belong to the open phrase: open sets them and close turns them into isAbout.
    bool m_isOfThing = false, m_isBehindTask = false;
    // Behind the last thing that was understood, and behind the last phrase.
    qsizetype m_last = 0, m_closed = 0;
};

} // namespace

// Goes through the phrases in order and weighs each against the last kept clock that is not about
// something, or else against a wait before it. A phrase with neither before it is kept as it is.
void TimePhrases::keepWhatIsAskedFor(const SaidText& said, const QString& title) {
    static const TimePattern asks("{ask}"), asksBehind("^(?: \\p{L}+)?? {ask}"),
        asksBefore("{ask}(?: \\p{L}+)?(?: (?:at|around|lúc|vào|khoảng|on|in|the|by|{before}))* $"),
        words("\\p{L}+"),
        joins("{or}|then|plus|also|again|another|rồi|(?:to|sang|thành|qua|lên|xuống)(?: {at})? $"),
        corrects("[,.–-] (?:à)? (?:no(?! later)|actually|sorry|i mean|make (?:it|that)|wait|"
                 "không|nhầm|thôi)|no (?:wait|sorry)|à (?:mà )?(?:không|nhầm|thôi)");
    auto isIn = [&](const TimePattern& pattern, qsizetype begin, qsizetype end) {
        return pattern.isIn(said.between(begin, end));
    };
    auto size = said.text.size();
    // "The dentist at 9, lunch at 12".
    auto isNamed = [&](qsizetype begin, const TimePhrase& phrase) {
        auto comma = said.text.lastIndexOf(',', phrase.begin);
        auto next = std::ranges::find_if(phrases, [&](auto& one) { return one.begin > phrase.begin; });
        // No comma since the earlier time means no clause of its own. Otherwise one word of the
        // title, longer than two letters, between that comma and the next phrase is enough to keep
        // it.
        if (comma < begin) return false;
        auto clause = Text::fold(said.between(comma, next == phrases.end() ? size : next->begin).text);
        return std::ranges::any_of(Text::words(Text::fold(title)), [&](auto& word) {
            return word.size() > 2 && Text::hasWords(clause, word);
        });
    };
    std::vector<TimePhrase> kept;
    for (auto& phrase : phrases) {
        auto wait = std::ranges::find_if(lengths, [&](const TimeLength& length) {
            return length.use == TimeLength::Use::wait && length.begin < phrase.begin;
        });
        // Sought anew for each phrase, since push_back may move what an older iterator points to.
        auto first = std::ranges::find_if(kept.rbegin(), kept.rend(),
                                          [](auto& one) { return !one.clocks.empty() && !one.isAbout; });
        bool hasFirst = first != kept.rend(), hasWait = wait != lengths.end();
        if (hasFirst || hasWait) {
            auto begin = hasFirst ? first->begin : wait->begin, end = hasFirst ? first->end : wait->end;
            // "At 5 remind me …", but not "the meeting is at 3, remind me …".
            bool isAskBehind = isIn(asksBehind, end, size) || !isIn(words, 0, begin);
            bool isFirstAsked = hasWait || isIn(asks, 0, begin) || isAskBehind;
            // An ask between the two belongs to this phrase only if the first has not already
            // claimed it, as in "at 5 remind me ...".
            bool isAskedApart =
                isIn(asksBehind, phrase.end, size) || (!isAskBehind && isIn(asks, end, phrase.begin));
            bool isAsked = isAskedApart || isIn(asksBefore, end, phrase.begin);
            bool hasClock = !phrase.clocks.empty(), isJoined = isIn(joins, end, phrase.begin);
            bool isCorrection = isIn(corrects, end, phrase.begin);
            // "At 8 on sunday, no, saturday".
            if (isCorrection && hasFirst && !hasClock && !phrase.days.empty()) {
                // Only the day was corrected: the first keeps its clock, takes the new days, and
                // this phrase is dropped.
                first->days = phrase.days;
                continue;
            }
            isCorrection &= hasClock;
            // In "the meeting is at 3, remind me at 2" the first is not asked for and the second
            // is, so 3 goes and 2 stays.
            if (hasFirst && (isCorrection || (isAsked && !isFirstAsked && !isJoined))) {
                // The first is no more than what it is about. Its day may still count.
                first->clocks.clear();
                // "The meeting is tomorrow at 3, remind me at 2" keeps tomorrow in the first
                // phrase, as the second has no day of its own.
                if (!phrase.days.empty()) first->days.clear();
            } else if (hasClock && !isAsked && !isJoined && !isNamed(end, phrase)) {
                // "Remind me at 8 that the game starts at 8:30".
                continue;
            }
            phrase.isAsked = isAskedApart && !hasClock;
        }
        kept.push_back(std::move(phrase));
    }
    // Phrases that lost their clock above and have neither day nor part left say nothing any more.
    std::erase_if(kept,
                  [](auto& one) { return one.clocks.empty() && one.days.empty() && one.parts.empty(); });
    phrases = std::move(kept);
}

TimePhrases TimePhrases::read(const SaidText& said, const QDateTime& localNow,
                              const std::optional<QDateTime>& earlier) {
    // A Reader is good for one text: its state runs from the first word to the last, and read
    // moves the result out.
    return Reader(said, localNow, earlier).read();
}

} // namespace orvane
