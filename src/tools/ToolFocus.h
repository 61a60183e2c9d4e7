// Chooses which registered tools the model sees for a request. Fewer tools make a small model's choice easier, and it can
// ask for more.
#pragma once

#include "tools/Tool.h"

namespace orvane::ToolFocus {

// Absent: every tool.
using Shown = std::optional<std::set<QString>>;

// Absent needs are unknown.
Shown shownFor(const std::optional<std::set<Need>>& needs, const std::vector<ToolPointer>& tools);
// Adds a category. "all" and an unknown category show every tool.
Shown expanded(const Shown& shown, const QString& category, const std::vector<ToolPointer>& tools);

// The model asks for a category with this tool. The agent loop then shows more tools.
inline constexpr auto expandToolName = "expand_tools";
Tool expandTool();

} // namespace orvane::ToolFocus
