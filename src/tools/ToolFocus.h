// Which of the registered tools the model is shown for a request. Fewer tools make a small model's choice
// easier; it can ask for more.
#pragma once

#include "tools/Tool.h"

namespace orvane::ToolFocus {

// Nothing stands for every tool.
using Shown = std::optional<std::set<QString>>;

// For the needs of a request, where they are known.
Shown shownFor(const std::optional<std::set<Need>>& needs, const std::vector<ToolPointer>& tools);
// With one more category; "all" and an unknown one show every tool.
Shown expanded(const Shown& shown, const QString& category, const std::vector<ToolPointer>& tools);

// With this tool the model asks for a category. The agent loop widens what it shows when it sees the call.
inline constexpr auto expandToolName = "expand_tools";
Tool expandTool();

} // namespace orvane::ToolFocus
