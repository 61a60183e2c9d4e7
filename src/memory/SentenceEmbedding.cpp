#include "memory/SentenceEmbedding.h"

#include "base/Text.h"
#include "memory/WordVectors.h"

#include <QRegularExpression>

namespace orvane {

bool looksVietnamese(const QString& text) {
    static const QRegularExpression letter(
        "[ăắằẳẵặâấầẩẫậđêếềểễệôốồổỗộơớờởỡợưứừửữựáàảãạéèẻẽẹíìỉĩịóòỏõọúùủũụýỳỷỹỵ]",
        QRegularExpression::CaseInsensitiveOption);
    if (Text::composed(text).contains(letter)) return true;

    // Typed without accents, nearly every word still has the shape of a Vietnamese syllable. Few English ones
    // do, and those mostly say little ("can", "the").
    static const QRegularExpression syllable(
        "^(ngh?|gh|gi|kh|nh|ph|qu|th|tr|ch|[bcdghklmnprstvx])?[aeiouy]{1,3}(ch|ng|nh|[cmnpt])?$");
    static const QRegularExpression englishOnly(
        "^(i|my|me|we|he|she|it|in|on|is|am|be|by|at|get|not|can|the)$");
    int syllables = 0, others = 0;
    for (const auto& word : Text::words(Text::lower(text))) {
        bool fits = word.contains(syllable) && !word.contains(englishOnly);
        ++(fits ? syllables : others);
    }
    return syllables >= 3 && syllables > 2 * others;
}

std::vector<float> sentenceEmbedding(const QString& text) {
    if (looksVietnamese(text)) return {};
    std::vector<float> sum(WordVectors::dimensions);
    bool any = false;
    for (const auto& word : Text::words(Text::fold(text))) {
        any |= WordVectors::english().add(word.toUtf8(), sum);
    }
    return any ? sum : std::vector<float>();
}

} // namespace orvane
