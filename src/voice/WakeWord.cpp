/*
 * Finds the name in a transcript and decides from the words and pauses around it whether the
 * speaker was calling. `match` drops bracketed annotations, splits the rest into tokens and takes
 * the first name or listed misspelling that `isAddressed` accepts; what follows it, or else what
 * came before, becomes the request. `hasCandidate` uses the same tokens with a looser distance and
 * no context, so it can sort out transcripts but not settle whether somebody called.
 */
#include "voice/WakeWord.h"

#include "base/Text.h"

#include <QRegularExpression>

#include <algorithm>
#include <numeric>
#include <set>

namespace orvane::WakeWord {

namespace {

using Words = std::set<QString>;

const QString name = "orvane";
// How recognisers misspell the name.
const Words spellings{"orvan", "orvain", "orvene", "arvane", "orwane", "orbane", "urvane", "orva", "ovane"};
const Words particles{"ơi", "oi", "ới"};
const Words callers{"hey", "ok", "okay", "hi", "hello", "này", "ê"};
// Words before a name that is only talked about. Some are the ends of "I'm", "it's" and "you're".
const Words referring{"m",   "s",    "re",   "im",  "i",    "am",  "is",     "was",   "are", "were",  "be",
                      "the", "a",    "an",   "my",  "your", "our", "called", "named", "of",  "about", "with",
                      "to",  "from", "like", "and", "là",   "của", "tên",    "gọi",   "với", "và",    "cái"};

const Words guessing{"think", "guess", "believe", "suppose"};

// A word in lower case with its place in the text it was cut from. `start` and `end` index that
// text, so `match` can slice out a request with its capitals and punctuation.
struct Token {
    QString text;
    qsizetype start = 0, end = 0;
    bool pauseAfter = false;

    bool isMishearing() const { return spellings.contains(text); }
    // Listed misspellings are excluded, so `isAddressed` can ask more of them than of the name.
    // Other words of five letters or more may differ by one edit, as "orvanes" does.
    bool isName() const {
        return !isMishearing() && (text == name || (text.size() >= 5 && editDistance(text, name) <= 1));
    }
};

QString withoutAnnotations(const QString& text) {
    static const QRegularExpression annotation(R"(\[[^\]]*\]|\([^)]*\))");
    // The space keeps the words on both sides of an annotation from merging into one.
    return Text::composed(text).replace(annotation, " ");
}

std::vector<Token> tokens(const QString& text) {
    std::vector<Token> tokens;
    for (qsizetype at = 0; at < text.size();) {
        auto start = at;
        while (at < text.size() && text[at].isLetterOrNumber()) ++at;
        if (at == start) {
            ++at;
            continue;
        }
        bool pause = at < text.size() && QStringView(u",.!?…;:").contains(text[at]);
        tokens.push_back({Text::lower(text.sliced(start, at - start)), start, at, pause});
    }
    return tokens;
}

bool isAddressed(const std::vector<Token>& tokens, size_t at) {
    const auto& token = tokens[at];
    auto follows = [&](size_t place) {
        return place < tokens.size() && particles.contains(tokens[place].text);
    };
    // "What was it called?" – "Orvane, I think."
    bool isGuess = at + 2 < tokens.size() && tokens[at + 1].text == "i" && tokens[at + 2].pauseAfter
                   && guessing.contains(tokens[at + 2].text);
    if (at == 0) return tokens.size() == 1 || (token.pauseAfter && !isGuess) || follows(1);
    const auto& before = tokens[at - 1];
    if (callers.contains(before.text)) return true;
    // Recognisers also write "Hey" as "a" or "the".
    bool isHey = before.text == "a" || (before.text == "the" && token.pauseAfter);
    if (at == 1 && isHey && token.isName()) return true;
    if (referring.contains(before.text) || !token.isName()) return false;
    bool isLast = at + 1 == tokens.size() || (at + 2 == tokens.size() && follows(at + 1));
    return before.pauseAfter || isLast;
}

QString trimmed(const QString& text) {
    // The lookahead keeps a closing percent sign: "set it to 50%." becomes "set it to 50%".
    static const QRegularExpression ends(R"(^[\s\p{P}]+|(?:\s|(?!%)\p{P})+$)",
                                         QRegularExpression::UseUnicodePropertiesOption);
    return QString(text).remove(ends);
}

} // namespace

std::optional<Match> match(const QString& said) {
    auto text = withoutAnnotations(said);
    auto all = tokens(text);
    for (size_t at = 0; at < all.size(); ++at) {
        if (!(all[at].isMishearing() || all[at].isName()) || !isAddressed(all, at)) continue;
        size_t next = at + 1;
        if (next < all.size() && particles.contains(all[next].text)) ++next;
        if (next < all.size()) return Match{trimmed(text.sliced(all[next].start))};
        // "Open the door, hey Orvane"
        auto end = at > 0 && callers.contains(all[at - 1].text) ? at - 1 : at;
        auto before = text.first(all[end].start);
        // Three words before the name make a request, so "Open the door, hey Orvane" gives "Open
        // the door". "Wait, Orvane" has one, and the request stays empty.
        bool isRequest = before.split(' ', Qt::SkipEmptyParts).size() >= 3;
        return Match{isRequest ? trimmed(before) : QString()};
    }
    return {};
}

// "orange" is two edits from the name: a candidate here, though `isName` refuses it.
bool hasCandidate(const QString& said) {
    return std::ranges::any_of(tokens(withoutAnnotations(said)), [](const Token& token) {
        return token.isMishearing() || (token.text.size() >= 4 && editDistance(token.text, name) < 3);
    });
}

int editDistance(const QString& a, const QString& b) {
    if (std::abs(a.size() - b.size()) > 2) return 99;
    std::vector<int> row(size_t(b.size()) + 1);
    std::iota(row.begin(), row.end(), 0);
    // `row[j]` is the distance from the letters of `a` taken so far to the first `j` letters of
    // `b`. `diagonal` saves the value of the previous row that the update overwrites.
    for (qsizetype i = 0; i < a.size(); ++i) {
        int diagonal = std::exchange(row[0], int(i) + 1);
        for (size_t j = 1; j < row.size(); ++j) {
            int changed = diagonal + (a[i] != b[qsizetype(j) - 1]);
            diagonal = row[j];
            row[j] = std::min({changed, row[j] + 1, row[j - 1] + 1});
        }
    }
    return row.back();
}

} // namespace orvane::WakeWord
