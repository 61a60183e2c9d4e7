// Opening and closing apps.
#pragma once

#include "platform/Platform.h"
#include "screen/FocusMemory.h"
#include "tools/Tool.h"

namespace orvane::AppTools {

// Opens an app behind the one in front, or goes on with the one that runs. Either way the screen tools of this
// request work in it from then on.
Tool openApplication(Platform computer, Clock& clock);

// Asks apps to quit, as their own menus do. Only one that shows no window any more is ended by force, so that
// nothing unsaved is lost.
Tool closeApplication(Platform computer, Clock& clock, const FocusMemory& focus);

} // namespace orvane::AppTools
