// What can be told of a text that was said or is about to be said.
#pragma once

#include "inference/SpeechRecogniser.h"

#include <deque>

namespace orvane::SpokenText {

// Lower case, without punctuation and blanks at the ends.
QString normalized(const QString& text);
// Whether the text asks Orvane to stop, and nothing else: "stop", "ok dừng lại đi".
bool isBareStop(const QString& text);
// The same for what was heard, where a phrase among other words is enough: "could you stop talking about it".
bool isStop(const QString& text);
// What a recogniser makes of noise: "[Music]", "Thanks for watching".
bool isHallucination(const QString& text);
// Whether it is written in Latin letters, as both of our languages are.
bool hasEnoughWords(const QString& text);
bool isPlausibleRequest(const SpeechModel::Heard& heard);
// Whether it is one of these replies, heard back through the microphone.
bool isEcho(const QString& heard, const std::deque<QString>& said);
// The same for a few words out of what is being said.
bool isPartOfWhatIsSaid(const QString& heard, const std::vector<QString>& sentences);
// Whether an answer ends by asking the person something.
bool asksBack(const QString& answer);

} // namespace orvane::SpokenText
