/*
 * Splits names into folded words for comparison, or only strips a phrase of its titles. Leading
 * titles go from a spoken name, all before the last word from a running text, none from a
 * displayed name. The titles are listed with their accents, so they must be dropped before
 * folding.
 */
#include "request/PersonNames.h"

#include "base/Text.h"

#include <QStringList>

#include <set>

namespace orvane::PersonNames {

static bool isTitle(const QString& word) {
    // "The school" is School in their contacts, so "the" counts as a title.
    static const std::set<QString> titles{"anh",  "chị", "em", "cô",   "chú",   "bác",  "ông",  "bà",
                                          "cậu",  "dì",  "mợ", "thím", "dượng", "bạn",  "thầy", "sếp",
                                          "cháu", "bé",  "mr", "mrs",  "ms",    "miss", "dr",   "the"};
    return titles.contains(Text::lower(word));
}

// One word stays in any case: "anh Minh" gives "Minh", but "Chị" alone is kept.
template <class Words>
static void dropTitles(Words& words) {
    while (words.size() > 1 && isTitle(words.front())) words.erase(words.begin());
}

static std::vector<QString> folded(std::vector<QString> words) {
    for (auto& word : words) word = Text::fold(word);
    // Single letters such as initials go too, so the result may be empty.
    std::erase_if(words, [](const QString& word) { return Text::length(word) < 2; });
    return words;
}

std::vector<QString> personWords(const QString& phrase) {
    auto words = Text::words(Text::lower(phrase));
    dropTitles(words);
    return folded(std::move(words));
}

std::vector<QString> sourceWords(const QString& text) {
    auto words = Text::words(Text::lower(text));
    if (words.empty()) return words;
    // The last word is the name itself, even if it looks like a title.
    auto last = std::exchange(words.back(), QString());
    // The emptied last place is no title and survives, so `back()` stays valid.
    std::erase_if(words, isTitle);
    words.back() = last;
    return folded(std::move(words));
}

std::vector<QString> nameWords(const QString& text) {
    auto words = Text::words(Text::fold(text));
    std::erase_if(words, [](const QString& word) { return Text::length(word) < 2; });
    return words;
}

QString normalizeRecipientPhrase(const QString& phrase) {
    auto text = phrase.simplified();
    if (text.contains('@')) return phrase.trimmed();
    auto words = text.split(' ', Qt::SkipEmptyParts);
    dropTitles(words);
    return words.join(' ');
}

} // namespace orvane::PersonNames
