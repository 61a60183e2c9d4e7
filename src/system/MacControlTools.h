// Sound, media keys, screenshots and Wi-Fi. What can be read back is read back, so that nothing is called done
// that the computer did not do.
#pragma once

#include "platform/PersonFolders.h"
#include "platform/Platform.h"
#include "tools/Tool.h"

namespace orvane::MacControlTools {

Tool volume(Platform computer);
Tool media(Platform computer);
// Saved on the Desktop.
Tool screenshot(Platform computer, const Clock& clock, PersonFolders folders);
Tool wifi(Platform computer);

std::vector<Tool> all(Platform computer, const Clock& clock, const PersonFolders& folders);

} // namespace orvane::MacControlTools
