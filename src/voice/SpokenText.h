// Tests for texts that were heard or will be spoken.
#pragma once

#include "inference/SpeechRecogniser.h"

#include <deque>

namespace orvane::SpokenText {

// Lower case, without punctuation and blanks at the ends.
QString normalized(const QString& text);
// Whether the text only asks Orvane to stop: "stop", "ok dừng lại đi".
bool isBareStop(const QString& text);
// For heard text. A stop phrase among other words is enough: "could you stop talking about it".
bool isStop(const QString& text);
// Whether a recogniser typically makes this of noise: "[Music]", "Thanks for watching".
bool isHallucination(const QString& text);
// Whether the text is in Latin letters, as both of our languages are.
bool hasEnoughWords(const QString& text);
bool isPlausibleRequest(const SpeechModel::Heard& heard);
// Whether the microphone picked up one of Orvane's own replies.
bool isEcho(const QString& heard, const std::deque<QString>& said);
// The same for a few words of the sentences being spoken.
bool isPartOfWhatIsSaid(const QString& heard, const std::vector<QString>& sentences);
// Whether an answer ends by asking the person something.
bool asksBack(const QString& answer);

} // namespace orvane::SpokenText
