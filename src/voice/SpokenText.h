// What can be told of a text that was said or is about to be said.
#pragma once

#include <QString>

namespace orvane::SpokenText {

// Lower case, without punctuation and blanks at the ends.
QString normalized(const QString& text);
// Whether the text asks Orvane to stop, and nothing else: "stop", "ok dừng lại đi".
bool isBareStop(const QString& text);
// The same for what was heard, where a phrase among other words is enough: "could you stop talking about it".
bool isStop(const QString& text);
// Whether an answer ends by asking the person something.
bool asksBack(const QString& answer);

} // namespace orvane::SpokenText
