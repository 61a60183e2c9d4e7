// Clicks, presses keys and scrolls in the app of a request. In an app behind others the events go to its window; in
// front they go out as if the person did it, and only while the person rests or the focus is borrowed. Main thread.
//
//     if (!pointer.click(frame.center(), scope)) co_return ToolResult::failed("Could not click …");
//
// Each call says whether the event went out. After a stop of the request they throw Cancelled.
#pragma once

#include "platform/Input.h"
#include "platform/Windows.h"
#include "screen/FocusArbitrator.h"
#include "screen/WorkingApp.h"

namespace orvane {

class Pointer {
public:
    Pointer(Platform computer, const FocusMemory& focus, FocusArbitrator& arbitrator)
        : m_computer(computer), m_focus(focus), m_arbitrator(arbitrator) {}

    // The request's app, if another app is in front, or another window of the same app, which is the person's.
    std::optional<App> backgroundApp(const RequestScope& scope) const;

    // The app's window at a point, if it is certainly the one that the request looked at, or before a look the only one there.
    std::optional<quint64> windowBehind(const App& app, QPointF at, const RequestScope& scope) const;

    bool click(QPointF at, const RequestScope& scope);
    // Sent before a click or scroll hits the topmost window, which must not be one of our panels.
    Signal<QPointF> reaching;
    // `to` gets the key wherever it is. Without `to`, the request's app gets it.
    bool key(QKeyCombination key, const RequestScope& scope, const std::optional<App>& to = {});
    // Up when positive.
    bool scroll(int lines, std::optional<QPointF> at, const RequestScope& scope);

private:
    Platform m_computer;
    const FocusMemory& m_focus;
    FocusArbitrator& m_arbitrator;
};

} // namespace orvane
