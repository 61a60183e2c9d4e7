// Which control sends, and what kind of sending it starts.
#pragma once

#include "screen/ComposeReader.h"

namespace orvane::SendTarget {

// The Send or Call control if the model names none: that of the written e-mail, of the typed text, or the only one.
std::optional<int> inferred(const ScreenSnapshot& look, std::optional<SendKind> kind, const ScreenTask& task);
SendKind kindOf(int control, const ScreenSnapshot& look, const ScreenTask& task);
// Combines the model's kind with the control's; nothing when only one of them is a call.
std::optional<SendKind> agreed(std::optional<SendKind> stated, SendKind inferred);
const ScreenSnapshot::Element* messageField(int control, const ScreenSnapshot& look);

} // namespace orvane::SendTarget
