/*
 * Cuts a request into words once, in the constructor, and keeps for each its lower-case form, its
 * form without accents and its place in the text. All later questions only read that row by index.
 * One flag for the whole text decides which of the two forms is compared. Readers may ask one or
 * two words ahead without testing the size, as is(), digits(), dotted() and gap() accept an index
 * past the end; phrase() does not.
 */
#include "calendar/TimeWords.h"

#include "base/Text.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane {

TimeWords::Any::Any(const char* words) {
    for (const auto& word : QString(words).split(' ')) {
        m_written.insert(word);
        m_plain.insert(Text::fold(word));
    }
}

// The spellings are replaced before the cutting, so that each word's begin and end fit the final
// m_text, from which gap() and phrase() copy.
TimeWords::TimeWords(const QString& text) : m_text(Text::composed(text).simplified()) {
    // "7 p.m." and "o'clock" are one word each, and "and a half" is "½". "1.5 hours" is a number, "8.30pm" a clock.
    static const std::pair<QRegularExpression, const char*> spellings[] = {
        {QRegularExpression(R"(\b([ap])\.m\b\.?)"), R"(\1m)"},
        {QRegularExpression(R"(\bo['’]clock)"), "oclock"},
        {QRegularExpression(R"((?<![.,\d])(\d\d?)[.,]5(?= ?(?:tiếng|tieng|giờ|gio|h|hours?|hrs?)\b))"),
         R"(\1½)"},
        {QRegularExpression(R"(\band a half\b)"), "½"}};
    for (const auto& [pattern, spelling] : spellings) m_text.replace(pattern, spelling);
    // The alternative with dots or commas comes first, else "18.45" would fall into three pieces.
    // Digits and letters part without a blank: "8h30" gives "8", "h", "30".
    static const QRegularExpression pattern(R"(\d+(?:[.,]\d+)+|\d+|\p{L}+|½)");
    for (auto found = pattern.globalMatch(m_text); found.hasNext();) {
        auto match = found.next();
        auto word = match.captured();
        Word one{word.toLower(), Text::fold(word), match.capturedStart(), match.capturedEnd(),
                 word.front().isUpper()};
        // A single word with an accent makes the whole text count as written with accents.
        m_isPlain &= one.written == one.plain;
        // Somebody's name, but at the beginning.
        if (word == "Mai" && !m_words.empty()) one.written = one.plain = "";
        m_words.push_back(std::move(one));
    }
}

bool TimeWords::is(size_t i, const Any& words) const {
    if (i >= m_words.size()) return false;
    return m_isPlain ? words.m_plain.contains(m_words[i].plain)
                     : words.m_written.contains(m_words[i].written);
}

bool TimeWords::have(const Any& words) const {
    for (size_t i = 0; i < size(); ++i) {
        if (is(i, words)) return true;
    }
    return false;
}

// The limits count characters, not value: with the default of two, "2024" is no number here, and
// "05" is 5.
std::optional<int> TimeWords::digits(size_t i, int least, int most) const {
    if (i >= m_words.size()) return {};
    const auto& word = m_words[i].written;
    bool isNumber = false;
    int number = word.toInt(&isNumber);
    return isNumber && word.size() >= least && word.size() <= most ? std::optional(number) : std::nullopt;
}

// Minutes need two digits up to 59, so "1.5" and "8.75" give nothing.
std::optional<std::pair<int, int>> TimeWords::dotted(size_t i) const {
    static const QRegularExpression pattern(R"(^([01]?\d|2[0-4])\.([0-5]\d)$)");
    if (i >= m_words.size()) return {};
    auto found = pattern.match(m_words[i].written);
    if (!found.hasMatch()) return {};
    return std::pair(found.captured(1).toInt(), found.captured(2).toInt());
}

int TimeWords::numberWord(size_t i) const {
    static const std::pair<Any, int> numbers[] = {
        {"một mốt one", 1}, {"hai two", 2},       {"ba three", 3},  {"bốn tư four", 4}, {"năm lăm five", 5},
        {"sáu six", 6},     {"bảy bẩy seven", 7}, {"tám eight", 8}, {"chín nine", 9},   {"mười ten", 10},
        {"eleven", 11},     {"twelve", 12},       {"fifteen", 15},  {"twenty", 20},     {"thirty", 30},
        {"forty", 40},      {"fifty", 50},        {"sixty", 60},    {"ninety", 90}};
    for (const auto& [words, value] : numbers) {
        if (is(i, words)) return value;
    }
    return 0;
}

// "ba mươi lăm" is 3, times 10, plus 5; "forty five" is 40 plus 5. Ones are added only to a
// multiple of ten and only up to 9, so "twenty ten" stops behind "twenty". 0 can mean failure
// because the index behind a number is at least 1.
size_t TimeWords::readNumber(size_t i, int& value) const {
    static const Any tens("mươi");
    if (auto number = digits(i, 1, 3)) {
        value = *number;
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

QString TimeWords::gap(size_t i) const {
    if (i == 0 || i >= size()) return {};
    auto begin = m_words[i - 1].end;
    return m_text.sliced(begin, m_words[i].begin - begin);
}

// At the first word the gap is empty, so no mark is found there.
bool TimeWords::isBehind(size_t i, const char* marks) const {
    if (i >= size()) return true;
    auto between = gap(i);
    return std::ranges::any_of(QString(marks), [&](QChar mark) { return between.contains(mark); });
}

// Needs begin < end <= size(). Marks and blanks between the words stay in.
QString TimeWords::phrase(size_t begin, size_t end) const {
    auto start = m_words[begin].begin;
    return Text::fold(m_text.sliced(start, m_words[end - 1].end - start));
}

} // namespace orvane
