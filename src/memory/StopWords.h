// Words that say nothing about what a text is about: "the", "của", and "cua" as people type it in a hurry.
#pragma once

#include <QString>

namespace orvane {

// Both look for exactly this form: pass words in lower case.
bool isStopWord(const QString& word);
// "my", "is", "to": too short to tell them from Vietnamese words without accents ("Mỹ", "tô").
bool isEnglishParticle(const QString& word);

} // namespace orvane
