// The text of a window for the model: its numbered elements with what can be written and sent there, or its plain text.
// Always marked as data.
//
//     co_return co_await WindowText::after("Pressed tab.", screen, clock, scope);
#pragma once

#include "screen/ScreenSession.h"
#include "tools/ToolCall.h"

namespace orvane::WindowText {

// The numbered elements. This look becomes the shown one, so the next call's numbers refer to it.
QString render(SnapshotPointer look, const RequestScope& scope);
// Call for every look that the model learns from: a window's contents are private towards other sites.
void noteSeen(const ScreenSnapshot& look, const RequestScope& scope);
// Where something can be written and how it is sent; nothing if there is no such field.
std::optional<QString> composeHint(const ScreenSnapshot& look, const ScreenTask& task);

// The status line, empty if there is none. Nothing while a menu is open, because the line then explains the menu's entries.
std::optional<QString> status(const ScreenSnapshot& look);

enum class Scope { visible, full };
QString text(const ScreenSnapshot& look, Scope scope);
// The whole page only if the person's own words ask for it.
Scope readScope(const QString& requested, const QString& request);

// Adds the window as it is after a moment, which saves the model a look.
Task<ToolResult> after(ToolResult done, ScreenSession& screen, Clock& clock, RequestScope scope);

} // namespace orvane::WindowText
