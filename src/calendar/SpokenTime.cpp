#include "calendar/SpokenTime.h"

#include "base/Text.h"
#include "foundation/LocalTime.h"

#include <QLocale>
#include <QRegularExpression>
#include <QSet>
#include <QTimeZone>

#include <algorithm>

namespace orvane {

namespace {

// ---- The words of a time

struct Token {
    // In lower case; then without accents too.
    QString written, plain;
    qsizetype begin = 0, end = 0;
    std::optional<int> digits;
};

// Words that mean the same here. Who writes accents means them: "tối" is the evening, "tôi" is "I". In a text without
// any, "toi" may be either.
class Words {
public:
    Words(const char* words) {
        for (const auto& word : QString(words).split(' ')) {
            m_written.insert(word);
            m_plain.insert(Text::fold(word));
        }
    }
    bool have(const Token& token, bool isPlain) const {
        return isPlain ? m_plain.contains(token.plain) : m_written.contains(token.written);
    }

private:
    QSet<QString> m_written, m_plain;
};

const Words hourMark("giờ h g"), colon(":"), halfMore("rưỡi ½"), less("kém thiếu"), half("half nửa"),
    quarter("quarter");
const Words past("past"), to("to"), am("am"), pm("pm"), clockWord("oclock");
const Words morning("sáng morning"), noon("trưa noon midday"), afternoon("chiều afternoon"),
    evening("tối evening"), night("đêm khuya night midnight");
// Without accents they may be "to" and "I" as well.
const Words otherWordsToo("sang toi");
const Words timeByName("noon midday midnight"), middle("nửa giữa");
const Words today("nay today"), tonight("tonight"), thisOne("this"), tomorrow("mai tomorrow"),
    inTwoDays("mốt kia");
const Words dayWord("hôm ngày bữa"), comingDay("ngày"), englishDay("day"), after("after"), the("the");
const Words week("tuần"), ordinal("thứ"), sundayBegins("chủ"), sundayEnds("nhật");
const Words at("at lúc vào"), beforePart("in the at buổi vào");
const Words minuteUnit("phút ph p minute minutes min mins"), hourUnit("tiếng giờ h hour hours hr hrs"),
    tieng("tiếng");
const Words tens("mươi"), article("a an"), andWord("and và"), in("in"), sau("sau"), later("nữa sau later");
const Words from("from"), now("now"), timer("timer"), setsTimer("timer hẹn");
// Before a time these make it a limit ("by 7pm") or a length ("for 2h"); behind it, a distance ("2h ago").
const Words between("to and or và hoặc hay đến"), listed("and or và hoặc hay");
// "Cancel the 7am alarm and set one for 8, please": a number behind the first, and nothing that it counts behind it.
const Words leadsOther("for to sang thành"), closing("instead please nhé nha đi ạ");
// "8 giờ hơn" is soon after eight.
const Words more("hơn");
const Words limit("trước before by sau after until till đến hơn"), length("trong khoảng for within"),
    distance("nữa sau trước later ago earlier");

struct Number {
    Words words;
    int value;
};
const Number numbers[] = {{"một mốt one", 1},  {"hai two", 2},   {"ba three", 3},      {"bốn tư four", 4},
                          {"năm lăm five", 5}, {"sáu six", 6},   {"bảy bẩy seven", 7}, {"tám eight", 8},
                          {"chín nine", 9},    {"mười ten", 10}, {"eleven", 11},       {"twelve", 12},
                          {"fifteen", 15},     {"twenty", 20},   {"thirty", 30},       {"forty", 40},
                          {"fifty", 50}};
const Words englishWeekdays[] = {"monday", "tuesday",  "wednesday", "thursday",
                                 "friday", "saturday", "sunday"};

// ---- What they say

enum class Part { none, morning, noon, afternoon, evening, night };

struct TimeOfDay {
    int hour = 0;
    int minute = 0;
    Part part = Part::none;
    // The part of the day may be another word: "toi" is "I" too.
    bool isPartSure = true;
    // Counted from today; absent when none is named beside the time.
    std::optional<int> day;
    // "2h" may be two hours.
    bool mayBeLength = false;
    bool isSoonAfter = false;
    QString phrase;
};

struct Wait {
    int minutes = 0;
    bool countsMinutes = false;
    // "2 giờ" may be two hours or two o'clock.
    bool mayBeTime = false;
};

// Reads a text from left to right. What begins with "read" is given the index of a word, and returns the index behind
// what it read, or 0.
class Reader {
public:
    explicit Reader(const QString& text) : m_text(Text::composed(text).simplified()) {
        static const QRegularExpression meridiem(R"(\b([ap])\.m\b\.?)"), oclock(R"(\bo['’]clock)");
        // "8.30pm" is a clock, "1.5 hours" and "an hour and a half" are lengths; no other number with a point is a time.
        static const QRegularExpression point(
            R"(\b(\d\d?)\.([0-5]\d)(?!\d)(?:(?= ?(?:[ap]m|sáng|sang|trưa|trua|chiều|chieu|tối|toi)\b)|(?<=(?:at|úc|uc) \d\.\d\d)|(?<=(?:at|úc|uc) \d\d\.\d\d)))"),
            pointFive(R"((?<![.,\d])(\d\d?)[.,]5(?= ?(?:tiếng|tieng|giờ|gio|h|hours?|hrs?)\b))"),
            andHalf(R"(\band a half\b)");
        m_text.replace(meridiem, R"(\1m)").replace(oclock, "oclock").replace(point, R"(\1:\2)");
        m_text.replace(pointFive, R"(\1½)").replace(andHalf, "½");
        static const QRegularExpression pattern(R"(\d+(?:[.,]\d+)+|\d+|\p{L}+|:|½)");
        for (auto found = pattern.globalMatch(m_text); found.hasNext();) {
            auto match = found.next();
            auto word = match.captured();
            Token token{word.toLower(), Text::fold(word), match.capturedStart(), match.capturedEnd(), {}};
            if (word.front().isDigit() && word.size() <= 3) token.digits = word.toInt();
            m_isPlain &= token.written == token.plain;
            // Somebody's name, but at the beginning.
            if (word == "Mai" && !m_tokens.empty()) token.written = token.plain = "";
            m_tokens.push_back(std::move(token));
        }
        for (size_t i = 0; i < m_tokens.size();) {
            TimeOfDay time;
            namesDay |= readDay(i, time) > 0;
            auto next = readWeekday(i);
            if (!next) next = readWait(i);
            if (!next) next = readTime(i);
            if (next) m_readTo = next;
            i = std::max(next, i + 1);
        }
    }

    std::vector<TimeOfDay> times;
    std::vector<Wait> waits;
    // Of minutes, wherever they are named: "15 minutes before the call at 3pm" means neither of the two.
    std::vector<int> lengths;
    // "At 4 about the 5pm call": there may be another time than those that are certain.
    bool mayHaveMore = false;
    // "Tomorrow": a weekday then belongs to something else, or says the same.
    bool namesDay = false;
    // 1 is Monday.
    QSet<int> weekdays;

private:
    bool is(size_t i, const Words& words) const {
        return i < m_tokens.size() && words.have(m_tokens[i], m_isPlain);
    }
    // What belongs to something else does not count: the "sau" of "thứ tư tuần sau".
    bool isAfter(const Words& words, size_t i) const { return i > m_readTo && is(i - 1, words); }
    bool isTwoDigits(size_t i) const {
        return i < m_tokens.size() && m_tokens[i].digits && m_tokens[i].written.size() == 2;
    }
    QString phrase(size_t begin, size_t end) const {
        auto start = m_tokens[begin].begin;
        return Text::fold(m_text.sliced(start, m_tokens[end - 1].end - start));
    }

    int numberWord(size_t i) const {
        auto found = std::ranges::find_if(numbers, [&](const Number& one) { return is(i, one.words); });
        return found == std::end(numbers) ? 0 : found->value;
    }
    // "7", "mười một", "ba mươi", "forty five".
    size_t readNumber(size_t i, int& value) const {
        if (i < m_tokens.size() && m_tokens[i].digits) {
            value = *m_tokens[i].digits;
            return i + 1;
        }
        value = numberWord(i);
        if (value == 0) return 0;
        if (is(i + 1, tens)) {
            value *= 10;
            ++i;
        }
        int ones = value % 10 == 0 ? numberWord(i + 1) : 0;
        if (ones == 0 || ones > 9) return i + 1;
        value += ones;
        return i + 2;
    }

    size_t readWeekday(size_t i) {
        int day = 0, number = 0;
        auto next = i + 1;
        for (int index = 0; index < 7; ++index) {
            if (is(i, englishWeekdays[index])) day = index + 1;
        }
        if (is(i, sundayBegins) && is(i + 1, sundayEnds)) {
            day = 7;
            next = i + 2;
        } else if (is(i, ordinal)) {
            next = readNumber(i + 1, number);
            if (next && number >= 2 && number <= 7) day = number - 1;
        }
        if (day == 0) return 0;
        // "By friday" is a deadline; "monday until friday" is both.
        bool endsRange = !weekdays.empty() && i == m_weekdayTo + 1;
        if (endsRange || !isAfter(limit, i)) weekdays.insert(day);
        m_weekdayTo = next;
        return is(next, week) ? next + 2 : next;
    }

    // "20 minutes", "half an hour", "2 tiếng rưỡi".
    size_t readLength(size_t i, Wait& wait) const {
        int number = 1;
        bool isHalf = is(i, half);
        if (isHalf) ++i;
        if (is(i, article)) {
            ++i;
        } else if (!isHalf) {
            if (auto next = readNumber(i, number)) {
                i = next;
                if (is(i, halfMore) && is(i + 1, hourUnit)) {
                    wait.minutes += 30;
                    ++i;
                }
            } else if (is(i, tieng) && is(i + 1, halfMore)) {
                number = 1;
            } else {
                return 0;
            }
        }
        if (is(i, minuteUnit)) {
            wait.minutes += number;
            wait.countsMinutes = true;
            return i + 1;
        }
        if (!is(i, hourUnit)) return 0;
        wait.mayBeTime |= is(i, hourMark);
        wait.minutes += isHalf ? 30 : number * 60;
        // "2h30".
        if (isTwoDigits(i + 1) && m_tokens[i].end == m_tokens[i + 1].begin) {
            wait.minutes += *m_tokens[i + 1].digits;
            wait.countsMinutes = true;
            return is(i + 2, minuteUnit) ? i + 3 : i + 2;
        }
        if (!is(i + 1, halfMore)) return i + 1;
        wait.minutes += 30;
        return i + 2;
    }

    // "In 20 minutes", "1 tiếng 15 phút nữa", "half an hour from now", "hẹn giờ 15 phút".
    size_t readWait(size_t i) {
        Wait wait;
        auto end = readLength(is(i, in) || is(i, sau) ? i + 1 : i, wait);
        if (!end) return 0;
        if (auto next = readLength(is(end, andWord) ? end + 1 : end, wait)) end = next;
        if (!wait.mayBeTime) lengths.push_back(wait.minutes);
        bool isTimer = isAfter(timer, i) || (i > 1 && is(i - 2, setsTimer)) || is(end, timer);
        if (is(end, later)) {
            ++end;
        } else if (is(end, from) && is(end + 1, now)) {
            end += 2;
        } else if (!is(i, in) && (wait.mayBeTime || !(is(i, sau) || isTimer))) {
            return 0;
        }
        waits.push_back(wait);
        return end;
    }

    // "Sáng", "in the afternoon".
    size_t readPart(size_t i, TimeOfDay& time) const {
        while (is(i, beforePart)) ++i;
        // A time of its own, but after "12".
        if (is(i, timeByName) && time.hour == 0) return 0;
        const std::pair<const Words&, Part> parts[] = {{morning, Part::morning},
                                                       {noon, Part::noon},
                                                       {afternoon, Part::afternoon},
                                                       {evening, Part::evening},
                                                       {night, Part::night}};
        for (const auto& [words, part] : parts) {
            if (!is(i, words)) continue;
            time.part = part;
            time.isPartSure = !is(i, otherWordsToo);
            return i + 1;
        }
        return 0;
    }

    // "Ngày mai", "tối nay", "tomorrow morning", "the day after tomorrow".
    size_t readDay(size_t i, TimeOfDay& time) const {
        auto named = time;
        auto part = readPart(i, named);
        auto j = part ? part : i;
        bool isComing = is(j, comingDay);
        if (is(j, dayWord)) ++j;
        if (is(j, the)) ++j;
        if (is(j, today) || is(j, tonight)) {
            named.day = 0;
            if (is(j, tonight)) named.part = Part::night;
        } else if (is(j, thisOne) && readPart(j + 1, named)) {
            named.day = 0;
        } else if (is(j, tomorrow)) {
            named.day = 1;
        } else if (is(j, inTwoDays) && (isComing || part)) {
            named.day = 2;
        } else if (is(j, englishDay) && is(j + 1, after) && is(j + 2, tomorrow)) {
            named.day = 2;
            j += 2;
        } else {
            return 0;
        }
        ++j;
        if (named.part == Part::none || is(j - 1, thisOne)) {
            if (auto next = readPart(j, named)) j = next;
        }
        time = named;
        return j;
    }

    // "7h30", "7 giờ kém 15", "7 rưỡi", "7:30 pm", "half past seven", "noon". A number alone is one too, but not marked as a
    // time.
    size_t readClock(size_t i, TimeOfDay& time, bool& isMarked) const {
        isMarked = true;
        bool isMiddle = is(i, middle) && (is(i + 1, noon) || is(i + 1, night));
        if (is(i, timeByName) || isMiddle) {
            if (isMiddle) ++i;
            time.hour = 12;
            time.part = is(i, night) ? Part::night : Part::noon;
            return i + 1;
        }
        int number = 0;
        // "Ten past six", "five past midnight".
        if (auto next = readNumber(i, number); next && is(next, past)) {
            if (is(next + 1, timeByName)) {
                time.hour = 12;
                time.part = is(next + 1, night) ? Part::night : Part::noon;
                time.minute = number;
                return next + 2;
            }
            next = readNumber(next + 1, time.hour);
            time.minute = number;
            return next ? readMeridiem(next, time) : 0;
        }
        if ((is(i, half) || is(i, quarter)) && (is(i + 1, past) || is(i + 1, to))) {
            auto next = readNumber(i + 2, time.hour);
            time.minute = is(i, half) ? 30 : 15;
            if (is(i + 1, to)) setBefore(time, time.minute);
            return next ? readMeridiem(next, time) : 0;
        }
        auto next = readNumber(i, time.hour);
        if (!next) return 0;
        if (is(next, hourMark)) {
            ++next;
            time.mayBeLength = true;
            if (is(next, halfMore)) {
                time.minute = 30;
                ++next;
            } else if (auto end = is(next, less) ? readNumber(next + 1, number) : 0) {
                setBefore(time, number);
                next = end;
            } else if (auto end = readNumber(next, number); end && isMinute(next, end)) {
                time.minute = number;
                next = end;
            }
            if (is(next, minuteUnit)) ++next;
        } else if (is(next, colon) && isTwoDigits(next + 1)) {
            time.minute = *m_tokens[next + 1].digits;
            next += 2;
        } else if (is(next, halfMore)) {
            time.minute = 30;
            ++next;
        } else {
            auto end = readMeridiem(next, time);
            isMarked = end != next;
            return end;
        }
        return readMeridiem(next, time);
    }
    // "7h30", "8h5", "8 giờ 5 sáng", and not "8 giờ 5 người".
    bool isMinute(size_t i, size_t end) const {
        TimeOfDay time;
        bool isAttached = m_tokens[i].digits && m_tokens[i - 1].end == m_tokens[i].begin;
        return isTwoDigits(i) || isAttached || is(end, minuteUnit) || readDay(end, time)
               || readPart(end, time);
    }
    static void setBefore(TimeOfDay& time, int minutes) {
        time.hour = (time.hour + 23) % 24;
        time.minute = 60 - minutes;
    }
    size_t readMeridiem(size_t i, TimeOfDay& time) const {
        if (is(i, am)) time.part = Part::morning;
        if (is(i, pm)) time.part = Part::afternoon;
        return is(i, am) || is(i, pm) || is(i, clockWord) ? i + 1 : i;
    }

    bool endsClause(size_t i) const {
        static const QRegularExpression mark("[,.;!?]");
        if (i >= m_tokens.size() || is(i, listed) || is(i, closing)) return true;
        auto gap = m_tokens[i - 1].end;
        return m_text.sliced(gap, m_tokens[i].begin - gap).contains(mark);
    }

    // The second time of "9-10h", "between 3 and 4pm": the first one is no time by itself.
    bool isOneOfTwo(size_t i) const {
        auto isNumber = [&](size_t i) { return i < m_tokens.size() && m_tokens[i].digits; };
        if (isAfter(between, i) && isNumber(i - 2)) return true;
        static const QRegularExpression dash("^ ?[-–—] ?$");
        if (i == 0 || !isNumber(i - 1)) return false;
        auto gap = m_tokens[i - 1].end;
        return m_text.sliced(gap, m_tokens[i].begin - gap).contains(dash);
    }

    // "8h sáng mai", "tomorrow morning at 8", "7 pm".
    size_t readTime(size_t i) {
        TimeOfDay time;
        auto begin = i;
        // "Gọi mai 8h" calls somebody of that name.
        bool mayBeName = i > 0 && is(i, tomorrow) && m_tokens[i].plain == "mai";
        auto j = mayBeName ? 0 : readDay(i, time);
        if (!j) j = i;
        bool isLed = is(j, at);
        while (is(j, at)) ++j;
        if (!time.day) begin = j;

        bool isMarked = false;
        auto end = readClock(j, time, isMarked);
        if (!end) return 0;
        if (isMarked && is(end, more)) {
            time.isSoonAfter = true;
            ++end;
        }
        if (auto next = time.day ? 0 : readDay(end, time)) {
            end = next;
            // "8h toi nay" leaves no doubt.
            time.isPartSure = true;
        } else if (time.part == Part::none && (isMarked || time.day)) {
            end = std::max(end, readPart(end, time));
        }
        // "At 7" alone may be a place in a list.
        if (!isMarked && !(isLed && time.day)) {
            mayHaveMore |= isLed || (is(j - 1, leadsOther) && (time.day || endsClause(end)));
            return 0;
        }
        // "At 6:30 and 7".
        mayHaveMore |= is(end, listed) && end + 1 < m_tokens.size() && m_tokens[end + 1].digits;
        if (time.hour > 24 || time.minute < 0 || time.minute > 59) return end;
        bool isLength = time.mayBeLength && !time.day && time.part == Part::none
                        && (isAfter(length, begin) || is(end, distance));
        if (isLength || isOneOfTwo(begin) || isAfter(limit, i)) return end;
        time.phrase = phrase(begin, end);
        times.push_back(time);
        return end;
    }

    QString m_text;
    std::vector<Token> m_tokens;
    size_t m_readTo = 0, m_weekdayTo = 0;
    bool m_isPlain = true;
};

// ---- What they mean

// The hours that may be meant, the likeliest first, from the midnight with which the day begins: those after the next
// midnight still belong to its night.
std::vector<int> hoursOf(const TimeOfDay& time) {
    int hour = time.hour;
    if (hour > 12 && hour < 24) return {hour};
    bool isTwelve = hour % 12 == 0;
    switch (time.part) {
    case Part::none:
        if (hour == 0) return {0, 24};
        if (hour == 24) return {24, 0};
        return isTwelve ? std::vector{12, 24, 0} : std::vector{hour, hour + 12};
    case Part::morning:
        return {hour % 12};
    case Part::noon:
        return {hour < 4 ? hour + 12 : hour};
    case Part::afternoon:
        return {hour % 12 + 12};
    case Part::evening:
        return isTwelve ? std::vector{24, 0} : std::vector{hour + 12};
    case Part::night:
        if (isTwelve) return {24, 0};
        if (hour < 4) return {hour + 24, hour};
        return hour < 6 ? std::vector{hour + 12, hour + 24, hour} : std::vector{hour + 12};
    }
    return {};
}

bool agree(const QDateTime& one, const QDateTime& other) { return std::abs(one.secsTo(other)) <= 120; }

} // namespace

std::optional<QString> SpokenTime::mismatch(const QDateTime& chosen, const QString& words,
                                            const QDateTime& localNow) {
    // Nobody says that much: it is a text that was pasted, with times of its own.
    if (words.size() > 2000) return {};
    Reader said(words);
    auto zone = localNow.timeZone();
    auto written = [&](const QDateTime& moment) { return LocalTime::written(moment, zone); };
    auto notThatTime = [&](const QString& what, const QDateTime& meant) {
        return "Not that time: they said " + what + " — not " + written(chosen) + ". Call again with "
               + written(meant) + ".";
    };
    auto lastAllowed = localNow.addSecs(-60);

    if (said.waits.size() == 1 && said.times.empty()) {
        const auto& wait = said.waits.front();
        auto meant = localNow.addSecs(qint64(wait.minutes) * 60);
        bool inHours = !wait.countsMinutes && wait.minutes % 60 == 0;
        auto count = QString::number(inHours ? wait.minutes / 60 : wait.minutes);
        if (!agree(chosen, meant)) {
            return notThatTime(count + (inHours ? " hour(s)" : " minute(s)") + " from now, which is "
                                   + written(meant),
                               meant);
        }
    }

    if (said.times.size() == 1 && said.waits.empty() && !said.mayHaveMore) {
        const auto& time = said.times.front();
        auto add = [](auto& all, const auto& more) { all.insert(all.end(), more.begin(), more.end()); };
        auto hours = hoursOf(time);
        if (!time.isPartSure) {
            auto other = time;
            other.part = Part::none;
            add(hours, hoursOf(other));
        }
        auto chosenDay = chosen.toTimeZone(zone).date();
        auto momentsOn = [&](QDate day) {
            std::vector<QDateTime> moments;
            for (int hour : hours) {
                // Without a day, the hour is all that is known.
                auto date = time.day ? day.addDays(hour / 24) : day;
                moments.push_back(LocalTime::at(date, {hour % 24, time.minute}, zone));
            }
            return moments;
        };

        std::vector<QDateTime> meant;
        if (time.day) {
            auto day = localNow.date().addDays(*time.day);
            meant = momentsOn(day);
            // After midnight, "tomorrow" may still be the day that has begun.
            if (*time.day > 0 && localNow.time().hour() < 4) add(meant, momentsOn(day.addDays(-1)));
        } else {
            meant = momentsOn(chosenDay);
        }
        auto isChosen = [&](const QDateTime& moment) {
            bool isSoonAfter = time.isSoonAfter && moment <= chosen && chosen <= moment.addSecs(30 * 60);
            return isSoonAfter || agree(chosen, moment)
                   || std::ranges::any_of(said.lengths, [&](int minutes) {
                          return agree(chosen, moment.addSecs(minutes * 60))
                                 || agree(chosen, moment.addSecs(-minutes * 60));
                      });
        };
        if (std::ranges::none_of(meant, isChosen)) {
            if (!time.day) add(meant, momentsOn(chosenDay.addDays(1)));
            auto next = std::ranges::find_if(meant, [&](auto& moment) { return moment >= lastAllowed; });
            if (next == meant.end()) {
                return "Not that time: they said " + time.phrase + ", which has already passed (now is "
                       + written(localNow) + "). Ask them which day they mean.";
            }
            auto clock = next->toString("HH:mm");
            return notThatTime(
                time.phrase
                    + (time.day ? ", which is " + written(*next) : ", so the clock should be " + clock),
                *next);
        }
    }

    if (said.weekdays.size() != 1 || said.namesDay || !said.waits.empty()) return {};
    int weekday = *said.weekdays.begin();
    auto chosenDay = chosen.toTimeZone(zone).date();
    if (chosenDay.dayOfWeek() == weekday) return {};
    static constexpr const char* names[] = {"thu hai", "thu ba",  "thu tu",  "thu nam",
                                            "thu sau", "thu bay", "chu nhat"};
    auto day = [](QDate date) { return QLocale(QLocale::English).toString(date, "dddd yyyy-MM-dd"); };
    auto next = localNow.date().addDays((weekday - localNow.date().dayOfWeek() + 7) % 7);
    return "Not that day: they said " + QString(names[weekday - 1]) + ", and " + written(chosen) + " is a "
           + QLocale(QLocale::English).dayName(chosenDay.dayOfWeek()) + ". The next one is " + day(next)
           + "; the one after, " + day(next.addDays(7)) + ". Work out which they meant, then call again.";
}

} // namespace orvane
