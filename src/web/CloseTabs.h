// The tool that closes tabs for the person: the visible one, those of a site, or all. The person approves a list of
// tabs, and only these are closed.
#pragma once

#include "tools/Tool.h"
#include "web/TabDesk.h"

namespace orvane::CloseTabs {

Tool tool(Platform computer, const FocusMemory& focus, TabDesk& desk);

} // namespace orvane::CloseTabs
