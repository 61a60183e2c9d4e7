// What the model is given to read of a window: its numbered elements with what can be written and sent there, or its
// plain text. Always marked as data.
//
//     co_return co_await WindowText::after("Pressed tab.", screen, clock, scope);
#pragma once

#include "screen/ScreenSession.h"
#include "tools/ToolCall.h"

namespace orvane::WindowText {

// The numbered elements. What they are called here is what the next call means: this look becomes the shown one.
QString render(SnapshotPointer look, const RequestScope& scope);
// For every look of which the model learns something: what a window holds is private to other sites.
void noteSeen(const ScreenSnapshot& look, const RequestScope& scope);
// Where something can be written, and with what it is sent; nothing where nothing is.
std::optional<QString> composeHint(const ScreenSnapshot& look, const ScreenTask& task);

enum class Scope { visible, full };
QString text(const ScreenSnapshot& look, Scope scope);
// The whole page only where the person's own words ask for it.
Scope readScope(const QString& requested, const QString& request);

// What was done, and the window as it is after a moment: one look less for the model to ask for.
Task<ToolResult> after(ToolResult done, ScreenSession& screen, Clock& clock, RequestScope scope);

} // namespace orvane::WindowText
