/*
 * Reads days, lengths and clock times from a person's English or Vietnamese words, with or without
 * accents, and checks a chosen moment against them. Said collects what the text names, and meant()
 * turns that into candidate moments and picks one by its closeness to the chosen one, or gives
 * nothing if the words leave doubt. mismatch() and doubt() word a difference for the model, while
 * named() returns the moment itself. exact() bypasses meant() and uses only the lengths. The
 * readers in Said share m_rest and blank what they have read, so their order, and that of the
 * patterns, decides the result.
 */
#include "calendar/SpokenTime.h"

#include "base/Text.h"
#include "foundation/LocalTime.h"
#include "request/AskedAt.h"
#include "request/Doubts.h"
#include "request/Understanding.h"

#include <QLocale>
#include <QRegularExpression>

#include <algorithm>

namespace orvane {

namespace {

using Kind = SpokenTime::Purpose::Kind;
using Match = QRegularExpressionMatch;

// ---- Words

// Longer words come first, and English words before Vietnamese ones.
const std::vector<std::pair<QString, int>>& numbers() {
    // Pattern joins these names into one alternation, which tries them in this order: with "mười"
    // before "mười lăm", fifteen could be read as ten. The plain variant stops at "mười lăm", so
    // English names must stay above it.
    static const std::vector<std::pair<QString, int>> numbers{
        {"forty-five", 45}, {"thirty", 30},   {"twenty", 20},   {"fifteen", 15},  {"twelve", 12},
        {"eleven", 11},     {"ten", 10},      {"nine", 9},      {"eight", 8},     {"seven", 7},
        {"six", 6},         {"five", 5},      {"four", 4},      {"three", 3},     {"two", 2},
        {"one", 1},         {"mười lăm", 15}, {"mười hai", 12}, {"mười một", 11}, {"hai mươi", 20},
        {"ba mươi", 30},    {"mười", 10},     {"chín", 9},      {"tám", 8},       {"bảy", 7},
        {"sáu", 6},         {"năm", 5},       {"bốn", 4},       {"ba", 3},        {"hai", 2},
        {"một", 1}};
    return numbers;
}

// Digits reach the last line, where a decimal comma becomes a point: "1,5" gives 1.5. An empty
// capture gives 0, which the readers in Said rely on for groups that took no part in a match.
double number(QString text) {
    for (const auto& [name, value] : numbers()) {
        if (text == name) return value;
    }
    return text.replace(',', '.').toDouble();
}

// Whole words, with their accents where the text has any. "{n}" is a number.
class Pattern {
public:
    Pattern(const char* pattern) : m_written(compiled(pattern, true)), m_plain(compiled(pattern, false)) {}

    // A text that equals its folded form has no accents to go by, so the plain variant reads it.
    // The choice depends on the very text passed in.
    const QRegularExpression& in(const QString& text) const {
        return text.trimmed() == Text::fold(text) ? m_plain : m_written;
    }
    bool isIn(const QString& text) const { return text.contains(in(text)); }

private:
    static QRegularExpression compiled(const QString& pattern, bool hasAccents) {
        QString names;
        for (const auto& [name, value] : numbers()) {
            // Without accents, "sau" may mean "after", and "bay gio" "now".
            if (name == "mười lăm" && !hasAccents) break;
            names += "|" + name;
        }
        auto text = hasAccents ? pattern : Text::fold(pattern);
        // A number must not start inside a longer one, a price or a clock time: the 30 of "8:30"
        // is no {n}, as a colon stands before it. Four digits in a row, as in a year, are none
        // either.
        text.replace("{n}", "(?:(?<![\\d.,:/$€-])\\d{1,3}(?:[.,]\\d+)?(?!\\d)" + names + ")");
        // The end only forbids a letter after a letter, so a number may touch its unit, as in
        // "8h".
        return QRegularExpression("(?<!\\p{L})(?:" + text + ")(?!(?<=\\p{L})\\p{L})");
    }

    QRegularExpression m_written, m_plain;
};

struct Clock {
    // "Quarter to eight" is hour 8 and minutes -15.
    int hour, minutes;
};

// Hours since the midnight that starts the day. Its night goes on past 24.
struct DayPart {
    // The first hour is included, the last is not. The default of 25 lets hour 24 in, so "twelve"
    // may also be the midnight that ends the day.
    int from = 0, to = 25;
};

struct Day {
    // Days from today, or a weekday: Monday is 1.
    int offset = 0, weekday = 0;

    bool has(QDate date, const QDateTime& now) const {
        // Any week will do here; meant() chooses among the weeks.
        if (weekday) return date.dayOfWeek() == weekday;
        auto ahead = now.date().daysTo(date);
        // After midnight, "tomorrow" may still be the day that has begun.
        return ahead == offset || (now.time().hour() < 4 && offset > 0 && ahead == offset - 1);
    }
};

// A length that is not from now, such as how long a meeting lasts, is kept as well, because it
// makes meant() give up.
struct Length {
    qint64 seconds;
    bool isFromNow;
};

// All times that a text names.
class Said {
public:
    // Days go first because a weekday may contain a number, as "thứ 7" does. Lengths go before
    // clocks, or "3 giờ nữa" (three hours from now) would be read as three o'clock.
    explicit Said(const QString& words) : m_text(words), m_rest(words) {
        static const Pattern timer("timer|countdown|hẹn giờ|đếm ngược");
        bool isTimer = timer.isIn(words);
        readDays();
        readLengths(isTimer);
        readClocks();
        readPart();
        // "Hẹn giờ 1h30" sets a timer: "1h30" is a length.
        if (isTimer && days.empty() && !clocks.empty()) isLimit = true;
    }

    std::vector<Clock> clocks;
    std::vector<Day> days;
    std::vector<Length> lengths;
    DayPart part;
    // "By 8:10", "my 3pm call", "tomorrow's lunch".
    bool isLimit = false, isOfThing = false, isOtherDay = false;

    QString quoted() const { return Text::fold(m_text.sliced(m_begin, m_end - m_begin)); }

private:
    // An m_end of 0 means that nothing is quoted yet. Later matches only widen the span, so
    // quoted() also contains the words between the first and the last match.
    void quote(const Match& match) {
        m_begin = m_end ? std::min(m_begin, match.capturedStart()) : match.capturedStart();
        m_end = std::max(m_end, match.capturedEnd());
    }
    // Removes each match, so that no later pattern reads a part of it.
    template <class Read>
    void take(const Pattern& pattern, Read read) {
        // The search runs over a copy, so writing to m_rest does not disturb it. The bars are as
        // long as the match, which keeps all offsets valid in m_text. The variant is chosen by
        // m_text, since m_rest may have lost its accented words.
        const auto text = m_rest;
        for (auto found = pattern.in(m_text).globalMatch(text); found.hasNext();) {
            auto match = found.next();
            m_rest.replace(match.capturedStart(), match.capturedLength(),
                           QString(match.capturedLength(), '|'));
            quote(match);
            read(match, text.first(match.capturedStart()), text.sliced(match.capturedEnd()));
        }
    }

    void readDays() {
        // "Day after tomorrow" must be taken before "tomorrow", which would otherwise claim its
        // end and give an offset of 1 instead of 2. An empty Day is today.
        static const std::pair<Pattern, Day> patterns[] = {
            {"(?:the )?day after tomorrow|(?:ngày|sáng|trưa|chiều|tối) (?:kia|mốt)", {.offset = 2}},
            {"tomorrow|(?<!gọi |gặp |với )mai", {.offset = 1}},
            {"today|tonight|this (?:morning|afternoon|evening)|(?:hôm|sáng|trưa|chiều|tối|(?<!nửa )đêm) nay",
             {}},
            {"monday|thứ (?:hai|2)", {.weekday = 1}},
            {"tuesday|thứ (?:ba|3)", {.weekday = 2}},
            {"wednesday|thứ (?:tư|4)", {.weekday = 3}},
            {"thursday|thứ (?:năm|5)", {.weekday = 4}},
            {"friday|thứ (?:sáu|6)", {.weekday = 5}},
            {"saturday|thứ (?:bảy|7)", {.weekday = 6}},
            {"sunday|chủ nhật", {.weekday = 7}}};
        // "By friday", "tomorrow's lunch", "a week from monday".
        static const Pattern before(
            "(?:before|by|until|till|after|from|since|than|not|week|week on|lần|trước|"
            "sau|từ|đến|tới|hạn)(?: the| on| ngày| hôm)? $"),
            behind("^'s|^,? (?:[2-7](?!\\d| ?(?::|giờ|h|[ap]\\.?m))|tư|năm|sáu|bảy)");
        for (const auto& [pattern, day] : patterns) {
            take(pattern, [&](const Match&, const QString& left, const QString& right) {
                days.push_back(day);
                // A second weekday number counts too: "thứ 2, 4" names two days, whereas in "thứ
                // 2, 4h" the 4 is left for readClocks().
                isOtherDay |= before.isIn(left) || behind.isIn(right);
            });
        }
    }

    // "Giờ" is also the word for o'clock, so it makes a length only with "nữa" behind it. For the
    // same reason the minutes of "3 giờ 20 phút" are not taken here, and readClocks() gets 3:20.
    void readLengths(bool isTimer) {
        static const Pattern pattern(
            "(?<!\\d giờ )(?:(?<half>half an?|nửa)|(?<quarter>a quarter of an)|an?|(?<count>{n}))"
            "(?<more> and a half)? ?(?:(?<second>seconds?|secs?|giây)|(?<minute>minutes?|mins?|phút)|"
            "hours?|hrs?|tiếng|(?:giờ|h)(?=(?: \\d+ phút| rưỡi)? nữa))(?<behind> and a half| rưỡi)?"
            "(?: (?:and |và )?(?<minutes>{n}(?= ?(?:minutes?|mins?|phút))|[1345][05](?!\\d))"
            "(?: ?(?:minutes?|mins?|phút))?)?");
        static const Pattern before("(?:in|in about|sau) $"), behind("^ (?:from now|nữa)");
        take(pattern, [&](const Match& match, const QString& left, const QString& right) {
            // A bare article counts as one. "An hour and a half" is 1.5 * 3600 = 5400 seconds, and
            // "1 tiếng 30" comes to the same as 3600 + 30 * 60.
            double count = match.hasCaptured("half")      ? 0.5
                           : match.hasCaptured("quarter") ? 0.25
                           : match.hasCaptured("count")   ? number(match.captured("count"))
                                                          : 1;
            if (match.hasCaptured("more") || match.hasCaptured("behind")) count += 0.5;
            int unit = match.hasCaptured("second") ? 1 : match.hasCaptured("minute") ? 60 : 3600;
            lengths.push_back({qint64(count * unit + number(match.captured("minutes")) * 60),
                               isTimer || before.isIn(left) || behind.isIn(right)});
        });
    }

    void readClocks() {
        static const Pattern hours("(?:for|in|within|trong) {n} ?(?:giờ|h)(?! ?\\d)");
        // "For 3h" is no time of day. The empty length is not from now, so meant() gives nothing
        // for such a text.
        take(hours, [&](const Match&, const QString&, const QString&) { lengths.push_back({}); });
        // Days are already replaced: "7 tomorrow" is "7 |".
        static const Pattern patterns[] = {
            "(?:a )?(?<minute>half|quarter|{n})(?: minutes)? past (?:(?<hour>{n})|noon|midnight)",
            "(?:a )?(?<less>quarter|five|ten|twenty) to (?:(?<hour>{n})|noon|midnight)",
            "(?<hour>{n}) ?(?:giờ|h|g)? ?kém (?<less>{n})(?: phút)?",
            "(?<minute>half) (?<hour>{n})",
            "(?<hour>{n}) ?(?:giờ|h|g)? ?(?<minute>rưỡi)",
            "(?<hour>{n}) ?(?:giờ ?|[:.hg])?(?<minute>[0-5]\\d|fifteen|thirty|forty-five)(?![\\d:/%]| "
            "\\d)(?: phút)?",
            "(?<hour>{n})(?: ?(?:giờ|[hg]|o'clock)| ?(?=[ap]\\.?m))",
            "(?:at|lúc|@)(?: about| around| khoảng)? ?(?<hour>{n})(?![:/%]|\\.\\d| past)",
            "(?:for|to|sang|thành) (?<hour>{n})(?= ?(?:$|[.,;!?]|please|nhé|nha|đi))",
            "(?!one )(?<hour>{n})(?=,? (?:on |\\||in the|sáng|trưa|chiều|tối))",
            "noon|midday|midnight|nửa đêm"};
        // "By 8:10", "dinner's at eight", "2h trước"; "my 3pm call".
        static const Pattern before(
            "(?:before|by|until|till|after|from|since|than|not|in|within|s|"
            "trước|(?<!tuần )sau|từ|đến|tới|quá|hơn|trong|\\d ?(?:to|and|or|-|–|và|hoặc|hay)) ?$"),
            behind("^ (?:before|after|earlier|later|ago|nữa|trước|sau|hơn)"),
            things("(?:the|my|our|your|his|her|their|an?) $");
        // Fuller forms run first and blank what they read: "half past eight" becomes 8:30 and
        // leaves no "eight" for the shorter forms below.
        for (const auto& pattern : patterns) {
            take(pattern, [&](const Match& match, const QString& left, const QString& right) {
                auto minutes = [&](const char* group) {
                    auto text = Text::fold(match.captured(group));
                    return text == "quarter"                  ? 15
                           : text == "half" || text == "ruoi" ? 30
                                                              : int(number(match.captured(group)));
                };
                // Noon and midnight have no hour group and both become 12. The part of the day
                // tells them apart: {10, 15} admits hour 12, {17, 30} admits hour 24.
                int hour = match.hasCaptured("hour") ? int(number(match.captured("hour"))) : 12;
                clocks.push_back({hour, minutes("minute") - minutes("less")});
                // Above 24 it is no time of day. One such clock marks the whole text, since the
                // flags are never reset.
                isLimit |= hour > 24 || before.isIn(left) || behind.isIn(right);
                isOfThing |= things.isIn(left);
            });
        }
    }

    // Searches m_text, not m_rest, where readDays() has already blanked words such as "tonight".
    void readPart() {
        // Only beside a time: "good morning" says nothing.
        static const std::pair<Pattern, DayPart> patterns[] = {
            {"(?:(?<=\\d)|(?<=\\d ))a\\.?m|(?:the|this|tomorrow|\\w+day) morning|"
             "(?<=[\\dhg] |giờ |rưỡi )sáng|sáng (?:nay|mai|kia|mốt|thứ|chủ|lúc)",
             {0, 12}},
            {"noon|midday|trưa", {10, 15}},
            {"(?:the|this|tomorrow|\\w+day) afternoon|chiều", {12, 19}},
            {"(?:(?<=\\d)|(?<=\\d ))p\\.?m", {12, 24}},
            {"(?:the|this|tomorrow|\\w+day) evening|"
             "(?<=[\\dhg] |giờ |rưỡi )tối|(?<!nhắc )tối (?:nay|mai|kia|mốt|thứ|chủ|lúc)",
             {16, 25}},
            {"tonight|midnight|at night|đêm|khuya", {17, 30}}};
        int count = 0;
        for (const auto& [pattern, hours] : patterns) {
            auto match = pattern.in(m_text).match(m_text);
            if (!match.hasMatch()) continue;
            part = hours;
            quote(match);
            ++count;
        }
        // With two parts it is unclear which one belongs to the clock time, so both halves of the
        // day are open again.
        if (count > 1) part = {};
    }

    QString m_text, m_rest;
    qsizetype m_begin = 0, m_end = 0;
};

// ---- Their meaning

// Minutes since the midnight that starts the day.
std::vector<int> minutesOf(const Clock& clock, const DayPart& part) {
    std::vector<int> all;
    bool isOnlyOne = clock.hour > 12 || clock.hour == 0;
    for (int hour = isOnlyOne ? clock.hour : clock.hour % 12; hour < 36; hour += isOnlyOne ? 36 : 12) {
        if (!isOnlyOne && (hour < part.from || hour >= part.to)) continue;
        int minutes = hour * 60 + clock.minutes;
        // "Quarter to twelve" starts from hours 0, 12 and 24. The first gives -15 and is dropped;
        // the others give 705 and 1425, which are 11:45 and 23:45.
        if (minutes >= 0) all.push_back(minutes);
        // "2 giờ đêm thứ bảy" may be the night before.
        if (minutes >= 24 * 60) all.push_back(minutes - 24 * 60);
    }
    return all;
}

// In lower case, and without the name Mai, which also means "tomorrow".
QString plain(const QString& words) {
    // This has to come before the lower-casing, as the capital is what marks the name. At the
    // start of the text, Mai still counts as "tomorrow".
    static const QRegularExpression mai("(?<=\\p{Ll} )Mai(?!\\p{L})");
    return Text::lower(Text::composed(words).simplified().replace(mai, "x")).replace(u'’', u'\'');
}

// Leaves out reasons, which may name times too: "I'm on a call until eleven, remind me to eat".
QString whatIsAskedFor(const QString& text) {
    static const QRegularExpression joint("[,.;:!?]\\s+|\\s(?:because|since|so|vì)\\s");
    static const Pattern asks("remind(?:er)?|wake|alarm|timer|nhắc|báo thức|hẹn giờ|đánh thức|dậy");
    if (!asks.isIn(text)) return text;
    QStringList asked;
    for (const auto& part : text.split(joint)) {
        if (asks.isIn(part)) asked.push_back(part);
    }
    return asked.join(", ");
}

// The time that the words name; of several, the nearest to the chosen one.
struct Meant {
    QDateTime moment;
    std::optional<Length> length = {};
    std::optional<Day> day = {};
    // "Tomorrow at nine" may be the evening.
    std::optional<QDateTime> other = {};
    QString quoted = {};
};

// A longer text was pasted, and has times of its own.
constexpr int longestSaid = 500;

// First drops what names the old time, then settles a length from now by itself. Otherwise it lays
// the day, the clock time or both over a range of dates and picks one of the moments found.
std::optional<Meant> meant(const QDateTime& chosen, const QString& words, const QDateTime& now,
                           const SpokenTime::Purpose& purpose) {
    if (words.size() > longestSaid) return {};
    auto text = plain(words);
    // `said` is what is asked for, `all` the whole text. A time from `said` is used only if `all`
    // names no further one.
    Said all(text), said(purpose.kind == Kind::event ? text : whatIsAskedFor(text));
    if (said.isLimit || (said.isOfThing && purpose.kind != Kind::event)) return {};
    auto minuteOf = [](const QDateTime& moment) { return moment.time().msecsSinceStartOfDay() / 60000; };
    // Words that name the old time say nothing of the new one.
    for (auto* one : {&all, &said}) {
        if (!purpose.earlier) break;
        auto earlier = purpose.earlier->toTimeZone(now.timeZone());
        // Take "move my 3pm meeting to 5" with an old time of 15:00: the 3 can mean minute 900 and
        // is erased, so 5 remains as the only clock. The part from "pm" stays and makes it 17:00.
        std::erase_if(one->days, [&](const Day& day) { return day.has(earlier.date(), now); });
        std::erase_if(one->clocks, [&](const Clock& clock) {
            return std::ranges::count(minutesOf(clock, one->part), minuteOf(earlier)) > 0;
        });
    }
    bool isOneTime = all.clocks.size() + all.lengths.size() == 1;
    if (!said.lengths.empty()) {
        const auto& length = said.lengths.front();
        // "For 30 minutes" ends here, as it does not count from now. So does any length for
        // something that is moved.
        if (!isOneTime || !length.isFromNow || purpose.earlier) return {};
        return Meant{.moment = now.addSecs(length.seconds), .length = length};
    }

    std::optional<Day> day;
    if (said.days.size() == 1 && all.days.size() == 1 && !said.isOtherDay) day = said.days.front();
    std::vector<int> minutes;
    if (said.clocks.size() == 1 && isOneTime) minutes = minutesOf(said.clocks.front(), said.part);
    if (!day && minutes.empty()) return {};
    // Only a day was named, so the chosen time of day is adopted and just the date is compared.
    if (minutes.empty()) minutes = {minuteOf(chosen)};

    std::vector<QDateTime> moments;
    // The second window surrounds the chosen date, so that a date many weeks ahead finds its
    // neighbours too. Moments in both windows are listed twice, which changes neither the minimum
    // nor the search for another.
    for (auto first : {now.date(), chosen.date().addDays(-7)}) {
        for (auto date = first; date < first.addDays(15); date = date.addDays(1)) {
            for (int minute : minutes) {
                // Minute 1560 falls at 02:00 on the following date, but the day is tested against
                // the date it is counted from: "tonight at 2" still belongs to today.
                auto moment = LocalTime::at(date.addDays(minute / (24 * 60)),
                                            QTime(minute / 60 % 24, minute % 60), now.timeZone());
                // The 60 seconds keep a time in the current minute, which has already begun.
                if (moment >= now.addSecs(-60) && (!day || day->has(date, now))) moments.push_back(moment);
            }
        }
    }
    if (moments.empty()) return {};
    // A model that got the day wrong usually has the right hour, and a moved event usually stays on its day.
    auto distance = [&](const QDateTime& one) {
        // False sorts before true, so the same clock time beats a smaller distance. For "friday at
        // 9" and a chosen Thursday 21:00, Friday 21:00 wins over the nearer Friday 09:00, which
        // becomes `other`.
        return std::tuple(one.time() != chosen.time(), purpose.earlier && one.date() != chosen.date(),
                          std::abs(one.secsTo(chosen)));
    };
    Meant meant{
        .moment = *std::ranges::min_element(moments, {}, distance), .day = day, .quoted = said.quoted()};
    auto isOther = [&](const QDateTime& one) {
        return one.date() == meant.moment.date() && one != meant.moment;
    };
    if (auto other = std::ranges::find_if(moments, isOther); other != moments.end()) meant.other = *other;
    return meant;
}

// ---- The answer to the model

QString written(const QDateTime& moment) { return LocalTime::written(moment, moment.timeZone()); }

QString toldWeekday(int weekday, const QDateTime& chosen, const QDateTime& now) {
    static constexpr const char* names[] = {"thu hai", "thu ba",  "thu tu",  "thu nam",
                                            "thu sau", "thu bay", "chu nhat"};
    // This adds 1 to 7 days. On a Wednesday, Friday is (5 + 6 - 3) % 7 + 1 = 2 days ahead and
    // Wednesday itself 7, so the next one is never today.
    auto next = now.date().addDays((weekday + 6 - now.date().dayOfWeek()) % 7 + 1);
    auto day = [](QDate date) { return QLocale(QLocale::English).toString(date, "dddd yyyy-MM-dd"); };
    return "Not that day: they said " + QString(names[weekday - 1]) + ", and " + written(chosen) + " is a "
           + QLocale(QLocale::English).dayName(chosen.date().dayOfWeek()) + ". The next one is " + day(next)
           + "; the one after, " + day(next.addDays(7)) + ". Work out which they meant, then call again.";
}

QString told(const Meant& meant, const QDateTime& chosen) {
    // Whole hours are told as hours: 7200 seconds give "2 hour(s)", 5400 give "90 minute(s)".
    auto minutes = meant.length ? meant.length->seconds / 60 : 0;
    auto said = !meant.length                  ? meant.quoted
                : minutes && minutes % 60 == 0 ? QString::number(minutes / 60) + " hour(s) from now"
                                               : QString::number(minutes) + " minute(s) from now";
    auto text = "Not that time: they said " + said
                + (meant.length || meant.day ? ", which is " + written(meant.moment)
                                             : ", so the clock should be " + meant.moment.toString("HH:mm"))
                + " — not " + written(chosen) + ". Call again with " + written(meant.moment) + ".";
    if (meant.other) text += " Or with " + written(*meant.other) + ", if they meant that.";
    return text;
}

// "In ten minutes" counts from the request, and the model may have thought for minutes since.
QDateTime askedAt(const RequestScope& scope, const QDateTime& localNow) {
    auto asked = scope->part<AskedAt>().moment;
    return asked.isValid() ? asked : localNow;
}

} // namespace

std::optional<QString> SpokenTime::mismatch(const QDateTime& chosenAnywhere, const QString& words,
                                            const QDateTime& now, const Purpose& purpose) {
    auto chosen = chosenAnywhere.toTimeZone(now.timeZone());
    auto found = meant(chosen, words, now, purpose);
    if (!found) return {};
    auto time = found->moment.time();
    // Positive if the words mean a later moment than the chosen one. With four o'clock said and
    // 15:45 chosen it is 900, which passes for a reminder but not for an event.
    auto ahead = chosen.secsTo(found->moment);
    bool isSameHour = time.hour() == chosen.time().hour();
    // "Remind me of the meeting at four" may mean a while before four. But 6:30 that became 6:00 is an error.
    bool isWhileBefore = purpose.kind != Kind::event && !found->length && ahead > 0 && ahead < 3600
                         && !(isSameHour && chosen.time().minute() == 0);
    // "In 10 minutes", said at 9:00:40, means 9:10:40. A chosen 9:10 is 40 seconds off and has to
    // pass.
    if (std::abs(ahead) <= 120 || isWhileBefore) return {};
    // The clock time agrees, so the date is wrong, and a weekday alone does not tell which week
    // was meant.
    if (found->day && found->day->weekday && isSameHour && time.minute() == chosen.time().minute())
        return toldWeekday(found->day->weekday, chosen, now);
    return told(*found, chosen);
}

std::optional<QString> SpokenTime::doubt(const QDateTime& chosen, const RequestScope& scope,
                                         const QDateTime& localNow, const Purpose& purpose) {
    auto words = scope->context.currentWords();
    // Each of several steps may have its own time.
    if (scope->part<Understanding>().steps.size() > 1) return {};
    auto told = mismatch(chosen, words, askedAt(scope, localNow), purpose);
    // isNew() is reached only when there is a mismatch to tell.
    if (!told || !scope->part<Doubts>().isNew("time")) return {};
    return *told + " If " + LocalTime::written(chosen, localNow.timeZone())
           + " is what they meant, call again with that.";
}

std::optional<QDateTime> SpokenTime::named(const QDateTime& chosen, const RequestScope& scope,
                                           const QDateTime& localNow, const Purpose& purpose) {
    // Goes straight to meant(), without the slack of mismatch(), and counts lengths from localNow.
    auto found =
        meant(chosen.toTimeZone(localNow.timeZone()), scope->context.currentWords(), localNow, purpose);
    return found ? std::optional(found->moment) : std::nullopt;
}

QDateTime SpokenTime::exact(const QDateTime& chosen, const QString& words, const QDateTime& said) {
    if (words.size() > longestSaid) return chosen;
    auto exact = chosen;
    // Of "1 minute and 2 minutes", prefers the one that falls in the chosen minute.
    auto distance = [&](const QDateTime& one) {
        return std::pair(one.toSecsSinceEpoch() / 60 != chosen.toSecsSinceEpoch() / 60,
                         std::abs(one.secsTo(chosen)));
    };
    // Every length counts here, from now or not, provided that it lands on the chosen minute. "In
    // 3 minutes", said at 10:00:40, turns a chosen 10:03:00 into 10:03:40.
    for (const auto& length : Said(plain(words)).lengths) {
        auto one = said.addSecs(length.seconds);
        if (LocalTime::isSameMinute(one, chosen) && (exact == chosen || distance(one) < distance(exact)))
            exact = one;
    }
    return exact;
}

QDateTime SpokenTime::exact(const QDateTime& chosen, const RequestScope& scope, const QDateTime& localNow) {
    return exact(chosen, scope->context.currentWords(), askedAt(scope, localNow));
}

} // namespace orvane
