#include "memory/Relevance.h"

#include <algorithm>

namespace orvane {

// Words whose meanings are less alike than this have nothing to do with each other.
static constexpr double leastAlike = 0.4;
// The length of the vector of an English word that is rare enough to count in full.
static constexpr double fullLength = 5;
// Of two memories with the same words, the shorter one is more about them.
static constexpr double costOfAWord = 0.02;
static constexpr double subjectCounts = 0.5;

Relevance::Words Relevance::wordsOf(const QString& text) {
    StopWords stopWords(text);
    Words all;
    for (auto& written : Phrases::wordsOf(text)) {
        all.hasAccents |= !written.accents.isEmpty();
        if (stopWords.contains(written)) continue;
        Word word{std::move(written)};
        if (stopWords.areEnglish()) word.meaning = WordVectors::english().meaning(word.folded.toUtf8());
        word.weight = word.meaning.isKnown() ? std::min(1.0, word.meaning.length() / fullLength) : 1;
        all.words.push_back(std::move(word));
    }
    return all;
}

Relevance::Relevance(const QString& question, const Weight& weight) : m_question(wordsOf(question)) {
    for (auto& word : m_question.words) {
        // How many memories hold "cửa" is not known, since "của" is counted with it.
        bool isCounted = word.accents.isEmpty() || !StopWords::looksLikeOne(word);
        m_weight += word.weight *= weight(isCounted ? word.folded : QString());
    }
}

double Relevance::nearness(const Word& word, const Words& text, bool accentsCount) {
    double best = 0;
    for (const auto& other : text.words) {
        if (word.folded == other.folded && (!accentsCount || word.accents == other.accents)) return 1;
        if (!word.meaning.isKnown() || !other.meaning.isKnown()) continue;
        best = std::max(best, (word.meaning.likeness(other.meaning) - leastAlike) / (1 - leastAlike));
    }
    return best;
}

double Relevance::of(const QString& subject, const QString& content) const {
    if (!canTell()) return 0;
    auto label = wordsOf(subject), text = wordsOf(content);
    // Who types without accents means every word that it could be.
    bool accentsCount = m_question.hasAccents && (label.hasAccents || text.hasAccents);
    double anywhere = 0, inSubject = 0;
    for (const auto& word : m_question.words) {
        double near = nearness(word, label, accentsCount);
        inSubject += word.weight * near;
        anywhere += word.weight * std::max(near, nearness(word, text, accentsCount));
    }
    double length = 1 + costOfAWord * double(label.words.size() + text.words.size());
    return (anywhere / length + subjectCounts * inSubject) / m_weight;
}

} // namespace orvane
