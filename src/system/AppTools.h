// Opening and closing apps.
#pragma once

#include "platform/Platform.h"
#include "screen/FocusMemory.h"
#include "tools/Tool.h"

namespace orvane::AppTools {

// Opens an app behind the one in front, or uses the one that already runs. The screen tools of this request then work in
// it.
Tool openApplication(Platform computer, Clock& clock);

// Asks apps to quit, as their own menus do. Only an app without any windows left is ended by force, so that nothing unsaved
// is lost.
Tool closeApplication(Platform computer, Clock& clock, const FocusMemory& focus);

} // namespace orvane::AppTools
