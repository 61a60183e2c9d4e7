// Which control sends, and what kind of sending it starts.
#pragma once

#include "screen/ComposeReader.h"

namespace orvane::SendTarget {

// The Send or Call control where the model names none: the one of the written e-mail, of what was typed, or the only one.
std::optional<int> inferred(const ScreenSnapshot& look, std::optional<SendGuard::Kind> kind,
                            const ScreenTask& task);
SendGuard::Kind kindOf(int control, const ScreenSnapshot& look, const ScreenTask& task);
// What the model says and what the control does, as one; nothing when one of them alone is a call.
std::optional<SendGuard::Kind> agreed(std::optional<SendGuard::Kind> stated, SendGuard::Kind inferred);
// The field with the message that the control sends.
const ScreenSnapshot::Element* messageField(int control, const ScreenSnapshot& look);

} // namespace orvane::SendTarget
