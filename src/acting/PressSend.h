// Presses the Send, Call or Submit control of an approved draft: once, and only while the window shows that draft. Then
// watches for a sign that it went.
#pragma once

#include "acting/ScreenAgentTools.h"

namespace orvane {

// Takes the approved arguments. The result says whether the draft went.
Task<ToolResult> pressSend(ScreenAgentTools::Services services, JsonObject arguments, RequestScope scope);

} // namespace orvane
