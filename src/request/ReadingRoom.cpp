/*
 * Fits long text into a budget of `m_tokens`, with tokens estimated character by character.
 * `parts` cuts the text into consecutive pieces, while `shortened` keeps its beginning and end
 * with a note between them. Both set a sixth of the budget aside for `linesAbout`, which picks the
 * lines that share rare words with the question. Pieces are views into the caller's string, which
 * must outlive them, and the parts given to `linesAbout` must come from one string, because it
 * orders lines by address.
 */
#include "request/ReadingRoom.h"

#include "base/Text.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

namespace orvane {

namespace {

// The room is divided: a sixth for the lines about the question, and some tokens for frames and notes.
constexpr int shareOfLines = 6, forFrames = 150;
// The longest piece of a text with few line breaks that counts as one line.
constexpr qsizetype longestLine = 300;

// A good place to cut near the end of `length`: after a line, a sentence or a word, and never inside a character.
qsizetype goodEnd(QStringView text, qsizetype length) {
    if (length >= text.size()) return text.size();
    auto head = text.first(length);
    for (const char* mark : {"\n", ". ", " "}) {
        auto end = head.lastIndexOf(QLatin1String(mark));
        // A mark in the first half would waste too much room: with a length of 300, a line feed at
        // 100 is passed over for a later sentence end or space.
        if (end >= length / 2) return end + qsizetype(strlen(mark));
    }
    // The cut moves in front of a surrogate pair but never to 0, or the loops that slice by this
    // length would not end.
    bool isInPair = length > 0 && text[length].isLowSurrogate();
    return std::max<qsizetype>(length - isInPair, 1);
}

std::vector<QStringView> linesOf(QStringView text) {
    std::vector<QStringView> lines;
    while (!text.isEmpty()) {
        auto end = text.indexOf(u'\n');
        auto line = end < 0 ? text : text.first(end + 1);
        if (line.size() > longestLine) line = text.first(goodEnd(line, longestLine));
        lines.push_back(line);
        text = text.sliced(line.size());
    }
    return lines;
}

} // namespace

// "cat 12" counts as 4 × 0.25 + 2 × 1 = 3 tokens.
TextMeasure::Length TextMeasure::upTo(QStringView text, int mostTokens) const {
    double tokens = 0;
    qsizetype end = 0;
    for (; end < text.size(); ++end) {
        QChar c = text[end];
        // Models read digits and signs one by one, and words of other languages in pieces.
        double more = c.isLetter() || c.isSpace() ? (c.unicode() < 128 ? 0.25 : 0.6) : 1;
        if (tokens + more > mostTokens) break;
        tokens += more;
    }
    return {end, int(std::ceil(tokens))};
}

TextMeasure::Middle TextMeasure::middleOf(QStringView text, int mostTokens) const {
    auto all = upTo(text, mostTokens);
    if (all.end == text.size()) return {};
    // Of 90 tokens, the beginning gets 60 and the end 30.
    auto begin = goodEnd(text, upTo(text, mostTokens - mostTokens / 3).end);
    // Tokens can only be counted from the front, so the end is shortened until it fits.
    auto tail = std::min(text.size() - begin, all.end / 3);
    // A shorter tail starts elsewhere and may weigh differently per character, so it is measured
    // again until all of it fits.
    for (qsizetype fits = 0; tail > 0; tail = std::min(fits, tail - 1)) {
        fits = upTo(text.last(tail), mostTokens / 3).end;
        if (fits == tail) break;
    }
    auto end = text.size() - tail;
    // The end starts on a fresh line if that costs less than half of it.
    if (auto line = text.indexOf(u'\n', end); line >= 0 && line - end < tail / 2) end = line + 1;
    if (end < text.size() && text[end].isLowSurrogate()) ++end;
    return {begin, end};
}

std::vector<QStringView> ReadingRoom::parts(const QString& text, qsizetype mostCharacters) const {
    QStringView left = text;
    bool isLong = Text::isLongerThan(text, mostCharacters);
    if (!isLong && m_measure->upTo(left, m_tokens - forFrames).end == left.size()) return {left};
    std::vector<QStringView> parts;
    while (!left.isEmpty()) {
        // With 1800 tokens, a part gets 1800 - 150 - 300 = 1350, while an undivided text may take
        // 1650.
        auto most = m_measure->upTo(left, m_tokens - forFrames - m_tokens / shareOfLines).end;
        if (isLong) most = std::min(most, Text::first(left.first(most).toString(), mostCharacters).size());
        parts.push_back(left.first(goodEnd(left, std::max<qsizetype>(most, 1))));
        left = left.sliced(parts.back().size());
    }
    return parts;
}

QString ReadingRoom::linesAbout(const QString& question, const std::vector<QStringView>& parts,
                                std::optional<size_t> shown) const {
    auto asked = Text::words(Text::fold(question));
    const std::set<QString> wanted(asked.begin(), asked.end());
    struct Line {
        QStringView text;
        size_t part = 0;
        std::set<QString> words;
        double weight = 0;
    };
    // The fewer lines contain a word, the more it weighs.
    std::vector<Line> lines;
    std::map<QString, int> times;
    double count = 0;
    for (size_t part = 0; part < parts.size(); ++part) {
        for (auto text : linesOf(parts[part])) {
            ++count;
            Line line{text.trimmed(), part, {}};
            for (const auto& word : Text::words(Text::fold(text.toString()))) {
                if (wanted.contains(word) && line.words.insert(word).second) ++times[word];
            }
            if (!line.words.empty()) lines.push_back(std::move(line));
        }
    }
    double most = 0;
    for (auto& line : lines) {
        for (const auto& word : line.words) line.weight += std::log(count / times[word]);
        most = std::max(most, line.weight);
    }
    // Among 100 lines, a word found in 5 weighs log 20 ≈ 3.0 and passes log 100 / 2 ≈ 2.3, but one
    // found in 20 weighs 1.6 and is not enough alone. Lines of the shown part are removed only
    // after they have counted towards how rare a word is.
    auto least = std::max(most / 2, std::log(count) / 2);
    std::erase_if(lines, [&](const Line& line) { return line.weight < least || line.part == shown; });
    std::ranges::stable_sort(lines, std::greater(), &Line::weight);

    // Lines are picked by weight, but the address as key brings them back into the order of the
    // text.
    std::map<const QChar*, QString> chosen;
    int left = m_tokens / shareOfLines;
    for (const auto& line : lines) {
        auto text = line.text.toString();
        if (parts.size() > 1) text.prepend("part " + QString::number(line.part + 1) + ": ");
        left -= m_measure->tokens(text) + 1;
        // The first line that does not fit ends the choice, even if a lighter one still would.
        if (left < 0) break;
        chosen[line.text.data()] = text;
    }
    QString text;
    for (const auto& line : chosen) text += line.second + "\n";
    return text.trimmed();
}

QString ReadingRoom::shortened(const QString& text, const QString& question) const {
    if (holds(text)) return text;
    auto middle = m_measure->middleOf(text, m_tokens - forFrames - m_tokens / shareOfLines);
    auto beginning = QStringView(text).first(middle.begin), end = QStringView(text).sliced(middle.end);
    auto note =
        "\n… [" + QString::number(middle.end - middle.begin)
        + " characters are left out here: more than can be read at once. Ask for less at a time to read them";
    auto missing = QStringView(text).sliced(middle.begin, middle.end - middle.begin);
    auto lines = linesAbout(question, {missing}, {});
    if (!lines.isEmpty()) note += ". These lines among them hold words of the request:\n" + lines + "\n";
    return beginning.toString() + note + "] …\n" + end.toString();
}

} // namespace orvane
