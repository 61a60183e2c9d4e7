// The meaning of a text as a vector, similar for texts that say the same. English only; see `looksVietnamese`.
#pragma once

#include <QString>

#include <vector>

namespace orvane {

// Empty when the text is Vietnamese, or holds no English word.
std::vector<float> sentenceEmbedding(const QString& text);

// Also true without accents ("toi thich ca phe").
bool looksVietnamese(const QString& text);

} // namespace orvane
