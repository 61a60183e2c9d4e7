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

    // The same for a short label: where it writes accents, they must be the phrase's own.
    std::optional<QString> firstInLabel(const QString& label) const;

    // Whether the text is one of the phrases and nothing else.
    bool contains(const QString& text) const;

    // A word with its accents. "Gói" (a parcel) does not mean "gọi" (to call), while "goi" may.
    struct Word {
        QString folded;
        QString accents;

        bool means(const Word& other) const {
            return folded == other.folded && (accents.isEmpty() || accents == other.accents);
        }
    };
    static std::vector<Word> wordsOf(const QString& text);

private:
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
