// How well a memory fits a question, word by word: each word of the question looks for itself in the memory or, in
// English, for the word that comes nearest in meaning. Slower than an index, so it is for the few that one has found.
#pragma once

#include "memory/StopWords.h"
#include "memory/WordVectors.h"

#include <functional>

namespace orvane {

class Relevance {
public:
    // How much a word tells, given without its accents; the most when it is empty.
    using Weight = std::function<double(const QString& word)>;

    Relevance(const QString& question, const Weight& weight);

    // Whether the question holds more than "what is it?"; no memory bears on less.
    bool canTell() const { return m_weight > 0; }
    // 0 when they have nothing in common. A word that the subject names counts more.
    double of(const QString& subject, const QString& content) const;

private:
    struct Word : Phrases::Word {
        WordVectors::Meaning meaning;
        double weight = 0;
    };
    struct Words {
        std::vector<Word> words;
        bool hasAccents = false;
    };
    static Words wordsOf(const QString& text);
    // From 0 to 1: how near the word comes to one of the text's.
    static double nearness(const Word& word, const Words& text, bool accentsCount);

    Words m_question;
    double m_weight = 0;
};

} // namespace orvane
