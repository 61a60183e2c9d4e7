// Words that say nothing about what a text is about: "the", "của", and "cua" as people type it in a hurry.
#pragma once

#include <QString>

namespace orvane {

// Looks for exactly this form: pass words in lower case.
bool isStopWord(const QString& word);

} // namespace orvane
