// Turns an answer for the screen into sentences that a voice can read: without markup, links and code, with dates, money
// and units in words. The same text always gives the same sentences, and a longer version begins with them.
#pragma once

#include "foundation/AppLanguage.h"

#include <vector>

namespace orvane::SpeechScript {

// One line of at most 600 characters; empty when there is nothing to say.
QString normalize(const QString& text, AppLanguage language);
// Pieces to speak one after the other. Short sentences stay together.
std::vector<QString> split(const QString& text);
std::vector<QString> sentences(const QString& text, AppLanguage language);

} // namespace orvane::SpeechScript
