// A command that says all there is to say: "open firefox", "vặn nhỏ tiếng lại". What was talked about weeks ago does not
// bear on it, though it may well have been the same command.
#pragma once

#include <QString>

namespace orvane {

// False for a command that leans on the past: "open the report from yesterday", "play what I liked".
bool isPlainCommand(const QString& request);

// "Please run morning report", "chạy giúp anh quy trình báo cáo sáng"; not "what does my routine morning report do?".
bool asksToRun(const QString& request, const QString& routine);
// The same where the request says no more than that; "run morning report tomorrow at eight" does.
bool asksOnlyToRun(const QString& request, const QString& routine);

} // namespace orvane
