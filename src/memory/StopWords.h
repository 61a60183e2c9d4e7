// Words that say nothing about what a text is about: "the", "của", and "cua" as people type it in a hurry.
#pragma once

#include "base/Phrases.h"

namespace orvane {

// They depend on the text: "me" is a stop word in English, but stands for "mẹ" (mother) in Vietnamese without accents.
// With accents, "cửa" (door) is not "của".
class StopWords {
public:
    explicit StopWords(const QString& text);
    bool contains(const Phrases::Word& word) const;

private:
    enum class Writing { english, vietnamese, withoutAccents };
    Writing m_writing;
};

} // namespace orvane
