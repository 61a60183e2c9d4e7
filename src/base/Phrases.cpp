#include "base/Phrases.h"

#include "base/Text.h"

#include <algorithm>

namespace orvane {

// The accents of a word, whatever their order; the stroke of "đ" is one too.
static QString accentsOf(const QString& word) {
    if (std::all_of(word.begin(), word.end(), [](QChar c) { return c.unicode() < 0x80; })) return {};
    QString accents;
    for (QChar c : word.toLower().normalized(QString::NormalizationForm_D)) {
        if (c.category() == QChar::Mark_NonSpacing || c == u'đ') accents += c;
    }
    std::sort(accents.begin(), accents.end());
    return accents;
}

std::vector<Phrases::Word> Phrases::wordsOf(const QString& text) {
    // What nobody sees does not part a word or change it: a soft hyphen, a mark of direction, a variation selector.
    auto seen = Text::composed(text);
    seen.removeIf([](QChar c) {
        return c.category() == QChar::Other_Format || c == QChar(0x34F)
               || (c >= QChar(0xFE00) && c <= QChar(0xFE0F));
    });
    auto written = Text::words(seen);
    std::vector<Word> words;
    words.reserve(written.size());
    for (const auto& word : written) words.push_back({Text::fold(word), accentsOf(word)});
    return words;
}

Phrases::Phrases(std::initializer_list<QString> phrases) {
    for (const auto& phrase : phrases) m_phrases.push_back({phrase, Text::fold(phrase), wordsOf(phrase)});
}

template <class Words, class Same>
std::optional<QString> Phrases::first(const Words& words, Same same) const {
    for (const auto& phrase : m_phrases) {
        auto& wanted = phrase.words;
        if (!wanted.empty()
            && std::search(words.begin(), words.end(), wanted.begin(), wanted.end(), same) != words.end()) {
            return phrase.text;
        }
    }
    return {};
}

std::optional<QString> Phrases::firstIn(const QString& text) const {
    return first(Text::words(Text::fold(text)),
                 [](const QString& word, const Word& wanted) { return word == wanted.folded; });
}

std::optional<QString> Phrases::firstInLabel(const QString& label) const {
    return first(wordsOf(label), [](const Word& word, const Word& wanted) { return word.means(wanted); });
}

bool Phrases::contains(const QString& text) const {
    auto folded = Text::fold(text);
    return std::any_of(m_phrases.begin(), m_phrases.end(),
                       [&](const Phrase& phrase) { return phrase.folded == folded; });
}

} // namespace orvane
