// Phrases that are looked up in texts by whole words: "send" is in "Send now" and not in "Sender".
//
//     static const Phrases undo{"undo", "hoàn tác"};
//     if (undo.isIn(request)) …
#pragma once

#include <QString>

#include <initializer_list>
#include <span>
#include <vector>

namespace orvane {

class Phrases {
public:
    // A word with its accents. "Gói" (a parcel) does not mean "gọi" (to call), while "goi" may.
    struct Word {
        QString folded;
        QString accents;

        bool means(const Word& other) const {
            return folded == other.folded && (accents.isEmpty() || accents == other.accents);
        }
    };
    static std::vector<Word> wordsOf(const QString& text);

    Phrases(std::initializer_list<QString> phrases);
    // A long list, written as one text: "open, clear history/chat". Words with a "/" between give two phrases; "_" is a blank
    // within such a word.
    explicit Phrases(const QString& list);

    // Whether the words of a phrase stand next to each other in the text. Neither case nor accents count.
    bool isIn(const QString& text) const;
    // Whether the text is one of the phrases and nothing else, compared in the same way.
    bool contains(const QString& text) const;
    // The same, but punctuation does not count: "Undo!".
    bool containsWordsOf(const QString& text) const;

    // Like `isIn`, but a word with accents must have those of the phrase. The next two compare in the same way.
    bool isWrittenIn(const QString& text) const;
    bool begins(const QString& text) const { return lengthAt(wordsOf(text)) > 0; }
    struct Phrase {
        QString text, folded;
        std::vector<Word> words;
    };
    // The longest phrase with which these words begin; null without one.
    const Phrase* at(std::span<const Word> words) const;
    // The number of its words.
    size_t lengthAt(std::span<const Word> words) const {
        const auto* phrase = at(words);
        return phrase ? phrase->words.size() : 0;
    }

private:
    void add(const QString& text);

    // By the first word, the longest first.
    std::vector<Phrase> m_phrases;
};

} // namespace orvane
