// Words that say nothing about what a text is about: "the", "của", and "cua" as people type it in a hurry.
#pragma once

#include "base/Phrases.h"

namespace orvane {

// Which they are depends on the text in which they stand: "me" is nothing in an English one, and in a Vietnamese one
// without accents "mẹ", the mother. With accents "cửa", a door, is not "của".
class StopWords {
public:
    explicit StopWords(const QString& text);
    bool contains(const Phrases::Word& word) const;

private:
    enum class Writing { english, vietnamese, withoutAccents };
    Writing m_writing;
};

} // namespace orvane
