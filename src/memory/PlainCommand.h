// Recognises commands that are complete in themselves: "open firefox", "vặn nhỏ tiếng lại". Old conversations do not
// help with them, even if they hold the same command.
#pragma once

#include <QString>

namespace orvane {

// False for a command that leans on the past: "open the report from yesterday", "play what I liked".
bool isPlainCommand(const QString& request);

// "Please run morning report", "chạy giúp anh quy trình báo cáo sáng"; not "what does my routine morning report do?".
bool asksToRun(const QString& request, const QString& routine);
// True when the request says nothing else, unlike "run morning report tomorrow at eight".
bool asksOnlyToRun(const QString& request, const QString& routine);

} // namespace orvane
