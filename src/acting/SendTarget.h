// Which control sends, and what kind of sending it starts.
#pragma once

#include "screen/ComposeReader.h"

namespace orvane::SendTarget {

// The Send or Call control where the model names none: the one of the written e-mail, of what was typed, or the only one.
std::optional<int> inferred(const ScreenSnapshot& look, std::optional<SendKind> kind, const ScreenTask& task);
SendKind kindOf(int control, const ScreenSnapshot& look, const ScreenTask& task);
// What the model says and what the control does, as one; nothing when one of them alone is a call.
std::optional<SendKind> agreed(std::optional<SendKind> stated, SendKind inferred);
// The field with the message that the control sends.
const ScreenSnapshot::Element* messageField(int control, const ScreenSnapshot& look);

} // namespace orvane::SendTarget
