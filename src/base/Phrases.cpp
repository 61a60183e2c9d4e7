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
    // Invisible characters neither split nor change a word: soft hyphens, direction marks, variation selectors.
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
    for (const auto& phrase : phrases) m_phrases.push_back({Text::fold(phrase), wordsOf(phrase)});
}

Phrases::Phrases(const QString& list) {
    for (const auto& phrase : list.split(',')) m_phrases.push_back({Text::fold(phrase), wordsOf(phrase)});
}

bool Phrases::isIn(const QString& text) const {
    auto words = Text::words(Text::fold(text));
    return std::ranges::any_of(m_phrases, [&](const Phrase& phrase) {
        return !phrase.words.empty()
               && !std::ranges::search(words, phrase.words, {}, {}, &Word::folded).empty();
    });
}

bool Phrases::contains(const QString& text) const {
    return std::ranges::count(m_phrases, Text::fold(text), &Phrase::folded) > 0;
}

bool Phrases::containsWordsOf(const QString& text) const {
    return contains(Text::joined(Text::words(text), " "));
}

bool Phrases::isWrittenIn(const QString& text) const {
    auto all = wordsOf(text);
    for (std::span<const Word> words = all; !words.empty(); words = words.subspan(1)) {
        if (lengthAt(words) > 0) return true;
    }
    return false;
}

size_t Phrases::lengthAt(std::span<const Word> words) const {
    size_t longest = 0;
    for (const auto& [folded, phrase] : m_phrases) {
        auto size = phrase.size();
        bool isLonger = size > longest && size <= words.size();
        if (isLonger && std::ranges::equal(words.first(size), phrase, &Word::means)) longest = size;
    }
    return longest;
}

} // namespace orvane
