// What can be told of a text that was said or is about to be said.
#pragma once

#include <QString>

namespace orvane::SpokenText {

// Whether an answer ends by asking the person something.
bool asksBack(const QString& answer);

} // namespace orvane::SpokenText
