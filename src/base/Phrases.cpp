/*
 * Keeps a list of phrases and looks for them in texts, either as the whole text or as a run of
 * words. Phrases and texts are folded the same way before they are compared, and each word also
 * carries its accents. The list stays sorted by first word, with longer phrases first, and the
 * search at a given word relies on that order.
 */
#include "base/Phrases.h"

#include "base/Text.h"

#include <algorithm>

namespace orvane {

// The accents of a word, whatever their order; the stroke of "đ" is one too.
static QString accentsOf(const QString& word) {
    if (std::all_of(word.begin(), word.end(), [](QChar c) { return c.unicode() < 0x80; })) return {};
    QString accents;
    for (QChar c : word.toLower().normalized(QString::NormalizationForm_D)) {
        // Decomposition splits "é" into "e" and a mark, but leaves "đ" whole, so that letter is
        // tested by itself.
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

static const QString& firstWord(const Phrases::Phrase& phrase) {
    // Static because the function returns a reference.
    static const QString none;
    return phrase.words.empty() ? none : phrase.words.front().folded;
}

void Phrases::add(const QString& text) {
    Phrase phrase{text, Text::fold(text), wordsOf(text)};
    auto isBefore = [](const Phrase& one, const Phrase& other) {
        auto order = firstWord(one).compare(firstWord(other));
        return order < 0 || (order == 0 && one.words.size() > other.words.size());
    };
    // Inserting at the sorted place keeps the order that at() needs for its binary search.
    m_phrases.insert(std::ranges::upper_bound(m_phrases, phrase, isBefore), phrase);
}

Phrases::Phrases(std::initializer_list<QString> phrases) {
    for (const auto& phrase : phrases) add(phrase);
}

// Commas part the entries, slashes the choices for a word, and "_" stands for a blank within a
// choice. "turn/switch on, shut_down" gives "turn on", "switch on" and "shut down". An empty
// choice makes a word optional: "please/ stop" gives "please stop" and "stop".
Phrases::Phrases(const QString& list) {
    for (const auto& entry : list.split(',')) {
        std::vector<QString> all{QString()};
        for (const auto& choices : entry.simplified().split(' ')) {
            std::vector<QString> longer;
            for (const auto& begun : all) {
                for (auto choice : choices.split('/'))
                    longer.push_back((begun + ' ' + choice.replace('_', ' ')).trimmed());
            }
            all = std::move(longer);
        }
        for (const auto& phrase : all) add(phrase);
    }
}

// Compares folded words only, so accents do not count here.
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

const Phrases::Phrase* Phrases::at(std::span<const Word> words) const {
    if (words.empty()) return nullptr;
    // Among phrases with the same first word the longer come first, so the first match has the
    // most words.
    for (const auto& phrase : std::ranges::equal_range(m_phrases, words.front().folded, {}, firstWord)) {
        auto size = phrase.words.size();
        if (size <= words.size() && std::ranges::equal(words.first(size), phrase.words, &Word::means))
            return &phrase;
    }
    return nullptr;
}

} // namespace orvane
