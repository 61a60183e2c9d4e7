// Buttons that attach a file to a message: a paperclip, "Add files", "Send photo".
#pragma once

#include "screen/ScreenSnapshot.h"

namespace orvane::AttachControl {

bool is(const ScreenSnapshot::Element& element);
// One for pictures alone.
bool isForPhotos(const ScreenSnapshot::Element& element);

} // namespace orvane::AttachControl
