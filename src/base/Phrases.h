// Phrases that are looked up in texts by whole words: "send" is in "Send now" and not in "Sender".
//
//     static const Phrases undo{"undo", "hoàn tác"};
//     if (undo.isIn(request)) …
#pragma once

#include <QString>

#include <initializer_list>
#include <optional>
#include <vector>

namespace orvane {

class Phrases {
public:
    Phrases(std::initializer_list<QString> phrases);

    // The first phrase of the list, as it is written there, whose words stand next to each other in the text.
    // Neither case nor accents count.
    std::optional<QString> firstIn(const QString& text) const;
    bool isIn(const QString& text) const { return firstIn(text).has_value(); }

    // The same for a short label: where it writes accents, they must be the phrase's own. "Gói" (a parcel) is
    // not "gọi" (to call), while "Goi" is.
    std::optional<QString> firstInLabel(const QString& label) const;

    // Whether the text is one of the phrases and nothing else.
    bool contains(const QString& text) const;

private:
    struct Word {
        QString folded;
        QString accents;
    };
    static std::vector<Word> wordsOf(const QString& label);
    // `same` compares a word of the text with one of a phrase.
    template <class Words, class Same>
    std::optional<QString> first(const Words& words, Same same) const;

    struct Phrase {
        QString text;
        QString folded;
        std::vector<Word> words;
    };
    std::vector<Phrase> m_phrases;
};

} // namespace orvane
