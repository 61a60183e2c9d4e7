// Presses the Send, Call or Submit control of a draft that the person approved: once, only while the window shows that very
// draft, and then watches for a sign that it went.
#pragma once

#include "acting/ScreenAgentTools.h"

namespace orvane {

// With the approved arguments. The result says whether it went.
Task<ToolResult> pressSend(ScreenAgentTools::Services services, JsonObject arguments, RequestScope scope);

} // namespace orvane
