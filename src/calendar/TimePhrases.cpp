#include "calendar/TimePhrases.h"

#include "calendar/TimeVocabulary.h"

#include <QTimeZone>

#include <algorithm>

namespace orvane {

using namespace TimeVocabulary;

namespace {

using Use = TimeLength::Use;

// Of clocks.
const Any hourMark("giờ h g"), less("kém thiếu"), half("half nửa"), quarter("quarter quarters"), past("past"),
    to("to"), clockWord("oclock"), ish("ish"), middle("nửa giữa"), thisWord("this giờ"), timeWord("time này");
const Any at("at lúc vào @"), leads("for to sang thành from từ one khoảng around about alarm thức chuông"),
    forWord("for");
const Any alarm("alarm alarms wake wakes thức chuông dậy");
// What goes on behind a number that is a time: "at 7 to call Lan", and not "at 7 places".
const Any goesOn(
    "to for with about and or please in on that so instead from rather not no when because till until but "
    "sharp then để với và hoặc hay nhé nha ạ đi thì sang thành cho nhắc gọi");
// Of lengths.
const Any second("giây second seconds sec secs"), tieng("tiếng"), three("three");
const Any timer("timer countdown"), counts("hẹn đếm bấm canh count"), countsWhat("giờ ngược down");
const Any every("every each mỗi mọi cứ"), inLength("trong for within"), before("trước before earlier sớm"),
    after("sau after later muộn trễ"), by("by back forward lại lùi thêm another"), than("hơn than"),
    andWord("and và");
// Of phrases: what may stand inside one, and what before it says what it is there for.
const Any links(
    "at on in of the this lúc vào hôm ngày buổi from từ to đến tới and or và hoặc hay between one every each "
    "mỗi mọi hằng hàng nào cũng day tuần đúng khoảng around s");
const Any rangeWord("to and or đến tới và hoặc hay"), until("to đến tới"), anyOf("nào");
const Any target("to sang thành qua lên xuống về vào đến tới lại");
const Any limit("trước before by sau after until till due hạn hơn"), notThat("of than vì not phải"),
    notBefore("instead rather thay không and but chứ");
const Any determines("the a my our your his her their this that s"), possessive("s");
const Any subordinates("to that about for because so when if để về rằng là cho của vì khi nếu");

// Those that both have; of two that exclude each other, either.
Days joined(const Days& one, const Days& other) {
    Days both;
    for (const auto& a : one) {
        for (const auto& b : other) {
            if (a.weekday && b.weekday && a.weekday != b.weekday) continue;
            DaySpan span{std::max(a.from, b.from), std::min(a.to, b.to), std::max(a.weekday, b.weekday)};
            if (span.next(span.from)) both.push_back(span);
        }
    }
    if (!both.empty() || one.empty()) return one.empty() ? other : both;
    both = one;
    both.insert(both.end(), other.begin(), other.end());
    return both;
}

// Reads a text from left to right. What begins with "read" is given the index of a word, and returns the index behind
// what it read, or 0.
class Reader {
public:
    Reader(const QString& text, const QDateTime& localNow, const std::optional<QDateTime>& earlier)
        : m_words(text), m_now(localNow), m_isMove(earlier) {
        if (earlier) m_earlier = earlier->toTimeZone(localNow.timeZone()).date();
    }

    TimePhrases read() {
        for (size_t i = 0; i < m_words.size();) {
            if (m_phrase && (m_words.isBehind(i, ".;!?") || (m_isMove && is(i, target)))) close();
            auto end = readItem(i);
            if (!end && !(m_phrase && is(i, links))) close();
            m_hasBefore |= !end && is(i, before);
            m_last = end ? end : m_last;
            i = std::max(end, i + 1);
        }
        close();
        return std::move(m_read);
    }

private:
    bool is(size_t i, const Any& words) const { return m_words.is(i, words); }
    bool isAfter(const Any& words, size_t i) const { return i > m_last && is(i - 1, words); }
    size_t readDays(size_t i, Days& days, DayParts& parts) const {
        return NamedDays::read(m_words, i, m_now, m_earlier, days, parts);
    }
    size_t readPart(size_t i, DayParts& parts) const { return NamedDays::readPart(m_words, i, parts); }

    // ---- Phrases

    size_t readItem(size_t i) {
        Days days;
        DayParts parts;
        if (auto end = readDays(i, days, parts)) {
            auto& phrase = open(i, end);
            if (!addBetween(phrase.days, days, i)) phrase.days = joined(phrase.days, days);
            phrase.parts.merge(parts);
            return end;
        }
        if (auto end = readLengthUse(i)) return end;
        TimePhrase::Clock clock;
        if (auto end = readClock(i, clock)) {
            // "My 4pm meeting", "tomorrow's 3pm call".
            bool isOfThing = i > 0 && is(i - 1, m_phrase ? possessive : determines);
            open(i, end).clocks.push_back(clock);
            m_isOfThing |= isOfThing;
            return end;
        }
        auto end = readPart(i, parts);
        // "Good morning" names no time.
        bool isLed = end && (isAfter(every, i) || isAfter(the, i) || is(end, anyOf));
        bool isJoined = end && !m_words.isBehind(end, ",") && !is(i, otherWordsToo) && beginsTime(end);
        if (!end || !(m_phrase || isLed || isJoined)) return 0;
        open(i, end).parts.merge(parts);
        return end;
    }
    // "Monday to friday" has the days between.
    bool addBetween(Days& days, const Days& last, size_t i) const {
        bool isRange = is(i - 1, until) || m_words.gap(i).trimmed() == "-";
        if (days.empty() || !isRange || !days.back().weekday || !last.back().weekday) return false;
        auto span = days.back();
        while (span.weekday != last.back().weekday) {
            span.weekday = span.weekday % 7 + 1;
            days.push_back(span);
        }
        return true;
    }
    bool beginsTime(size_t i) const {
        while (is(i, at)) ++i;
        Days days;
        DayParts parts;
        TimePhrase::Clock clock;
        return readDays(i, days, parts) || readClock(i, clock);
    }

    TimePhrase& open(size_t begin, size_t end) {
        if (!m_phrase) {
            m_phrase = TimePhrase{.begin = begin};
            auto lead = begin;
            while (lead > m_closed && is(lead - 1, at)) --lead;
            bool isNegated = lead > 1 && is(lead - 1, notThat) && is(lead - 2, notBefore);
            m_isDropped = (lead > std::max(m_closed, m_last) && is(lead - 1, limit)) || isNegated;
            m_isOfThing = false;
            // "To pay the rent on friday". A Vietnamese sentence names what is to be done behind its time.
            m_isBehindTask = m_words.hasAccents() && !m_read.phrases.empty();
            for (size_t i = m_closed; i + 1 < begin; ++i) {
                // "Before it closes at 5".
                m_isOfThing |= is(i, before);
                m_isBehindTask |= is(i, subordinates) || is(i, before);
            }
            if (m_isMove && lead > 0 && is(lead - 1, target)) m_isBehindTask = false;
        }
        m_phrase->end = end;
        return *m_phrase;
    }
    void close() {
        if (!m_phrase) return;
        m_closed = m_phrase->end;
        m_phrase->text = m_words.phrase(m_phrase->begin, m_phrase->end);
        m_phrase->isAbout =
            m_phrase->clocks.empty() ? m_isBehindTask && !m_phrase->days.empty() : m_isOfThing;
        if (!m_isDropped) m_read.phrases.push_back(std::move(*m_phrase));
        m_phrase.reset();
    }

    // ---- Lengths

    // "20 minutes", "half an hour", "2 tiếng rưỡi", "1 giờ 30 phút", "ten to fifteen minutes".
    size_t readLength(size_t i, TimeLength& length, bool& mayBeClock) const {
        int number = 1, unit = 0;
        double share = 1;
        auto j = i;
        if (is(j, half)) {
            share = 0.5;
            j += is(j + 1, article) ? 2 : 1;
        } else if (is(j, quarter) || (is(j, article) && is(j + 1, quarter))
                   || (is(j, three) && is(j + 1, quarter))) {
            share = is(j, three) ? 0.75 : 0.25;
            while (is(j, quarter) || is(j, article) || is(j, of) || is(j, three)) ++j;
        } else if (is(j, article)) {
            ++j;
            if (is(j, couple)) {
                number = 2;
                j += is(j + 1, of) ? 2 : 1;
            }
        } else if (is(j, tieng) && is(j + 1, halfMore)) {
            number = 1;
        } else {
            j = m_words.readNumber(j, number);
            if (!j) return 0;
        }
        int most = number;
        if (auto end = m_words.readNumber(is(j, rangeWord) ? j + 1 : j, most);
            end && j > i && (is(j, rangeWord) || m_words.gap(j).trimmed() == "-") && readUnit(end, unit)) {
            j = end;
        } else {
            most = number;
        }
        bool isHalfMore = is(j, halfMore);
        if (isHalfMore) ++j;
        if (!readUnit(j, unit)) return 0;
        mayBeClock = is(j, hourMark) && !is(i, half);
        length.least = int(number * share * unit) + (isHalfMore ? unit / 2 : 0);
        length.most = int(most * share * unit) + (isHalfMore ? unit / 2 : 0);
        return readSmaller(j + 1, unit, length);
    }
    size_t readUnit(size_t i, int& seconds) const {
        seconds = is(i, second) ? 1 : is(i, minute) ? 60 : is(i, hour) ? 3600 : 0;
        return seconds ? i + 1 : 0;
    }
    // What stands behind the first unit: "30", "and 15 minutes", "rưỡi", "kém 10".
    size_t readSmaller(size_t i, int unit, TimeLength& length) const {
        int number = 0, smaller = 0;
        auto add = [&](int seconds) {
            length.least += seconds;
            length.most += seconds;
        };
        if (is(i, halfMore)) {
            add(unit / 2);
            return i + 1;
        }
        bool isLess = is(i, less);
        auto end = m_words.readNumber(is(i, andWord) || isLess ? i + 1 : i, number);
        if (!end || unit == 1) return i;
        if (readUnit(end, smaller) && smaller < unit) {
            add((isLess ? -number : number) * smaller);
            return is(end + 1, halfMore) ? end + 1 : readSmaller(end + 1, smaller, length);
        }
        if (!isLess && !m_words.digits(i, 2)) return i;
        add((isLess ? -number : number) * unit / 60);
        return end;
    }

    // Whether the length that stands there is measured: "timer for 1:15", "hẹn giờ 1 giờ 30 phút", "3 hour timer".
    bool isTimed(size_t i, size_t end) const {
        bool isTimer = m_words.have(timer);
        for (size_t k = 0; k + 1 < m_words.size(); ++k) isTimer |= is(k, counts) && is(k + 1, countsWhat);
        DayParts parts;
        Days days;
        bool isClock = isAfter(at, i) || (m_phrase && !m_phrase->days.empty()) || readPart(end, parts)
                       || readDays(end, days, parts) || is(end, am) || is(end, pm);
        return isTimer && !isClock;
    }

    size_t readLengthUse(size_t i) {
        TimeLength length{.at = i};
        bool mayBeClock = false;
        auto j = is(i, in) || is(i, sau) || is(i, every) || is(i, before) || is(i, after) || is(i, inLength)
                     ? i + 1
                     : i;
        if (j > i && is(j, than)) ++j;
        auto end = readLength(j, length, mayBeClock);
        auto isColon = m_words.digits(j) && m_words.digits(j + 1, 2) && m_words.gap(j + 1) == ":";
        if (isColon && isTimed(i, j + 2)) {
            length.least = length.most = *m_words.digits(j) * 3600 + *m_words.digits(j + 1) * 60;
            end = j + 2;
        }
        DayParts parts;
        // "Trước 5h", "sau 5h chiều".
        bool isLimit =
            j > i && mayBeClock && (is(i, before) || is(i, after)) && (!is(i, sau) || readPart(end, parts));
        if (!end || isLimit) return 0;

        if (is(end, later) || (is(end, from) && is(end + 1, now))) {
            length.use = Use::wait;
            end += is(end, from) ? 2 : 1;
        } else if (is(i, every)) {
            length.use = Use::within;
        } else if (is(end, before) || is(i, before)) {
            length.use = Use::before;
            end += is(end, before) ? 1 : 0;
        } else if (is(i, in) || is(i, sau) || is(end, sau)) {
            length.use = Use::wait;
            // "15 phút sau cuộc họp" as well.
            if (!is(i, in)) m_read.lengths.push_back({Use::after, length.least, length.most, i});
            end += is(end, sau) ? 1 : 0;
        } else if (is(i, after) || is(end, after)) {
            length.use = Use::after;
            end += is(end, after) ? 1 : 0;
        } else if (isTimed(i, end) || (isAfter(counts, i) && !mayBeClock)) {
            length.use = Use::wait;
        } else if (mayBeClock && !is(i, inLength)) {
            return 0;
        } else if (isAfter(by, i) || m_hasBefore) {
            // "Trước cuộc họp 9h 10 phút" as well.
            length.use = Use::either;
        }
        m_read.lengths.push_back(length);
        return end;
    }

    // ---- Clocks

    // The second of two, in "9-10h", is no first again.
    size_t readClock(size_t i, TimePhrase::Clock& clock, bool isSecond = false) const {
        auto end = readTime(i, clock, isSecond);
        if (!end) return 0;
        if (is(end, ish) && m_words.gap(end).isEmpty()) {
            clock.isSoonAfter = true;
            ++end;
        }
        if (is(end, clockWord)) ++end;
        if (is(end, am) || is(end, pm)) {
            clock.parts = {is(end, am) ? DayPart::morning : DayPart::afternoon};
            ++end;
        } else if (DayParts parts; clock.parts.empty() && !is(end, timeByName)) {
            if (auto next = m_words.isBehind(end, ",") ? 0 : readPart(end, parts)) {
                clock.parts = parts;
                Days days;
                DayParts others;
                // "8h toi nay" leaves no doubt.
                if (readDays(end, days, others)) clock.parts.erase(DayPart::none);
                end = next;
            }
        } else if (clock.parts.empty()) {
            clock.parts = {is(end, night) ? DayPart::night : DayPart::noon};
            ++end;
        }
        if (is(end, than)) {
            clock.isSoonAfter = true;
            ++end;
        }
        std::erase_if(clock.times,
                      [](auto time) { return time.first > 24 || time.second < 0 || time.second > 59; });
        return clock.times.empty() ? 0 : end;
    }

    static std::pair<int, int> minutesBefore(int hour, int minutes) {
        return {(hour + 23) % 24, 60 - minutes};
    }

    // "7h30", "7 giờ kém 15", "7 rưỡi", "7:30", "half past seven", "noon", "this time"; and a number alone, where it
    // can be one.
    size_t readTime(size_t i, TimePhrase::Clock& clock, bool isSecond) const {
        bool isMiddle = is(i, middle) && (is(i + 1, noon) || is(i + 1, night));
        if (is(i, timeByName) || isMiddle) {
            if (isMiddle) ++i;
            clock.times = {{12, 0}};
            clock.parts = {is(i, night) ? DayPart::night : DayPart::noon};
            return i + 1;
        }
        if (is(i, thisWord) && is(i + 1, timeWord)) {
            auto time = m_now.time();
            clock.times = {{time.hour(), time.minute()}};
            if (time.hour() < 12) clock.parts = {DayPart::morning};
            return i + 2;
        }
        int number = 0, oclock = 0;
        // "A quarter to four", "half seven", "ten past six".
        auto j = is(i, article) ? i + 1 : i;
        auto end = is(j, half) || is(j, quarter) ? j + 1 : m_words.readNumber(i, number);
        if (is(j, half)) number = 30;
        if (is(j, quarter)) number = 15;
        if (end && (is(end, past) || is(end, to) || is(j, half))) {
            bool isTo = is(end, to), isPast = is(end, past);
            auto k = isTo || isPast ? end + 1 : end;
            auto behind = is(k, timeByName) ? k + 1 : m_words.readNumber(k, oclock);
            if (is(k, timeByName)) {
                oclock = 12;
                clock.parts = {is(k, night) ? DayPart::night : DayPart::noon};
            }
            bool isUsual = number % 5 == 0 && number <= 30 && oclock <= 12 && !isAfter(from, i)
                           && !m_words.isBehind(end, ":");
            if (behind && isPast) {
                clock.times = {{oclock, number}};
                return behind;
            }
            if (behind && isTo && isUsual && !is(behind, minute) && !is(behind, hourMark)
                && m_words.gap(behind) != ":") {
                clock.times = {minutesBefore(oclock, number)};
                // "From 5 to 7" is said without "from" too.
                if (number < 12 && m_words.digits(i)) clock.times.push_back({number, 0});
                if (m_isMove) clock.times.push_back({oclock, 0});
                return behind;
            }
            if (behind && is(j, half) && !isTo) {
                clock.times = {{oclock, 30}};
                return behind;
            }
            if (is(j, half) || is(j, quarter)) return 0;
        }
        if (auto time = m_words.dotted(i)) {
            clock.times = {*time};
            DayParts parts;
            clock.isSure = isAfter(at, i) || isAfter(alarm, i) || is(i + 1, am) || is(i + 1, pm)
                           || readPart(i + 1, parts);
            return clock.isSure ? i + 1 : 0;
        }
        if (auto four = m_words.digits(i, 4, 4); four && (isAfter(at, i) || isAfter(alarm, i))) {
            clock.times = {{*four / 100, *four % 100}};
            if (*four < 1000) clock.parts = {DayPart::morning};
            clock.isSure = !is(i + 1, hour);
            return i + 1;
        }
        end = m_words.readNumber(i, oclock);
        if (!end) return 0;
        clock.times = {{oclock, 0}};
        if (m_words.gap(end) == ":" && m_words.digits(end, 2)) {
            clock.times = {{oclock, *m_words.digits(end)}};
            // It is written in 24 hours.
            if (m_words.digits(i, 2) && oclock < 10) clock.parts = {DayPart::morning};
            return end + 1;
        }
        if (is(end, halfMore)) {
            clock.times = {{oclock, 30}};
            return end + 1;
        }
        // "Six thirty".
        if (auto behind = m_words.digits(i) ? 0 : m_words.readNumber(end, number);
            behind && number >= 10 && number < 60) {
            clock.times = {{oclock, number}};
            return behind;
        }
        if (!is(end, hourMark)) return readBareNumber(i, end, clock, isSecond);
        if (oclock == 0) clock.parts = {DayPart::morning};
        ++end;
        if (is(end, halfMore)) {
            clock.times = {{oclock, 30}};
            return end + 1;
        }
        if (auto behind = is(end, less) ? m_words.readNumber(end + 1, number) : 0) {
            clock.times = {minutesBefore(oclock, number)};
            return is(behind, minute) ? behind + 1 : behind;
        }
        auto behind = m_words.readNumber(end, number);
        if (!behind || number > 59 || !m_words.gap(end).trimmed().isEmpty()) return end;
        // "8 giờ 5 người" is eight sharp, "8 giờ 5" may be.
        DayParts parts;
        Days days;
        bool isMinutes = m_words.digits(end, 2) || m_words.gap(end).isEmpty() || is(behind, minute)
                         || readDays(behind, days, parts) || readPart(behind, parts);
        if (isMinutes) clock.times.clear();
        clock.times.insert(clock.times.begin(), {oclock, number});
        return is(behind, minute) ? behind + 1 : behind;
    }

    // "At 7", "tomorrow at 8", "6 tonight".
    size_t readBareNumber(size_t i, size_t end, TimePhrase::Clock& clock, bool isSecond) const {
        DayParts parts;
        Days days;
        bool isMarked = is(end, clockWord) || is(end, timeByName) || is(end, am) || is(end, pm)
                        || (is(end, ish) && m_words.gap(end).isEmpty());
        if (isMarked) return end;
        bool isDigits = m_words.digits(i).has_value();
        bool isBeside =
            readDays(end, days, parts) || (readPart(end, parts) && !parts.contains(DayPart::none));
        bool isInPhrase =
            m_phrase && m_phrase->end + 2 >= i && !(m_phrase->days.empty() && m_phrase->clocks.empty());
        bool isLed = isAfter(at, i) || isAfter(leads, i) || i == m_last;
        // "9-10h", "between 3 and 4pm".
        TimePhrase::Clock other;
        bool isJoined = m_words.gap(end).trimmed() == "-";
        bool isRange =
            !isSecond && (isJoined || is(end, rangeWord)) && readClock(isJoined ? end : end + 1, other, true);
        bool ends = m_words.isBehind(end, ",.;!?-–—") || is(end, goesOn) || isBeside || isRange;
        bool isAlarm = m_words.have(alarm) || m_isMove;
        // "A table for 4 at 7pm".
        if (isAfter(forWord, i) && !isAlarm && !isRange) return 0;
        if (!ends || !(isLed || isInPhrase || isBeside || isRange)) return 0;
        clock.isSure =
            !isRange && (isAfter(at, i) || isAlarm || (isDigits && isInPhrase && !isAfter(leads, i)));
        return end;
    }

    TimeWords m_words;
    QDateTime m_now;
    bool m_isMove;
    std::optional<QDate> m_earlier;

    TimePhrases m_read;
    std::optional<TimePhrase> m_phrase;
    bool m_isDropped = false, m_isOfThing = false, m_isBehindTask = false;
    // Behind the last thing that was understood, and behind the last phrase.
    size_t m_last = 0, m_closed = 0;
    // There was a "before" that belongs to no time.
    bool m_hasBefore = false;
};

} // namespace

TimePhrases TimePhrases::read(const QString& words, const QDateTime& localNow,
                              const std::optional<QDateTime>& earlier) {
    return Reader(words, localNow, earlier).read();
}

} // namespace orvane
