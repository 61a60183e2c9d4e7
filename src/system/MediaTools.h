// Music on the person's chosen site, and automations that they made themselves.
#pragma once

#include "base/Settings.h"
#include "platform/Processes.h"
#include "tools/Tool.h"

#include <QUrl>

namespace orvane::MediaTools {

// Opens a web page for the person, with all the usual rules.
using OpenUrl = std::function<Task<ToolResult>(QUrl url, RequestScope scope)>;

// Only useful while a music site is configured.
Tool playMusic(const Settings& settings, OpenUrl openUrl);
Tool runShortcut(Processes& processes);

std::vector<Tool> all(const Settings& settings, OpenUrl openUrl, Processes& processes);

// The shortcut that the words mean: by its whole name, or by a part that fits no other.
std::optional<QString> match(const QString& wanted, const std::vector<QString>& names);

} // namespace orvane::MediaTools
