// Sound, media keys, screenshots and Wi-Fi. The tools read the new state back where they can, and report only that.
#pragma once

#include "platform/PersonFolders.h"
#include "platform/Platform.h"
#include "tools/Tool.h"

namespace orvane::MacControlTools {

Tool volume(Platform computer);
Tool media(Platform computer);
// Saves on the Desktop.
Tool screenshot(Platform computer, const Clock& clock, PersonFolders folders);
Tool wifi(Platform computer);

std::vector<Tool> all(Platform computer, const Clock& clock, const PersonFolders& folders);

} // namespace orvane::MacControlTools
