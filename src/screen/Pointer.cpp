/*
 * Sends clicks, keys and scrolls by one of two routes: to a single window by its id, or globally
 * to whatever is in front. Each sending method first throws if the request was stopped, then uses
 * backgroundApp to help choose the route. On the window route, a window that cannot be told for
 * certain means that nothing is sent and the result is false. The global route needs the
 * arbitrator's leave.
 */
#include "screen/Pointer.h"

#include "foundation/OrvaneLog.h"
#include "screen/ScreenTask.h"

#include <algorithm>

namespace orvane {

std::optional<App> Pointer::backgroundApp(const RequestScope& scope) const {
    auto app = WorkingApp::of(scope, m_computer.apps, m_focus);
    // Without a working app the result is nullopt too, so click and scroll treat that case like an
    // app in front and use global input.
    bool isInFront = app && app == m_computer.apps.frontmost() && m_arbitrator.showsLooked(*app, scope);
    return isInFront ? std::nullopt : app;
}

std::optional<quint64> Pointer::windowBehind(const App& app, QPointF at, const RequestScope& scope) const {
    const auto& task = scope->part<ScreenTask>();
    bool isLooked = task.last && task.last->appId == app.id;
    // With no looked-at window, or several, there is no telling which is meant. After this line,
    // front() below has exactly one entry to read whenever the app was looked at.
    if (isLooked && task.windows.size() != 1) return {};
    auto there = m_computer.windows.all();
    std::erase_if(there, [&](const Window& one) {
        bool isMeant = !isLooked || one.id == task.windows.front();
        return one.pid != app.pid || !one.bounds.contains(at) || !isMeant;
    });
    return there.size() == 1 ? std::optional(there.front().id) : std::nullopt;
}

bool Pointer::click(QPointF at, const RequestScope& scope) {
    throwIfStopped(scope.stop);
    Input::Target target;
    if (auto app = backgroundApp(scope)) {
        target = windowBehind(*app, at, scope);
        if (!target) {
            OrvaneLog::automation.info(
                "[Pointer] Not clicked: no single window of the working app is certainly the one at ("
                + QString::number(at.x()) + ", " + QString::number(at.y()) + ").");
            return false;
        }
    } else if (!m_arbitrator.canPostGlobalInput()) {
        OrvaneLog::automation.info("[Pointer] Yielded global click while user is active.");
        return false;
    }
    if (!target) reaching.send(at);
    auto& input = m_computer.input;
    bool down = input.button(true, at, target);
    // The release goes out even when the press failed, so that no button stays held. Testing
    // `down` first would skip it.
    return input.button(false, at, target) && down;
}

bool Pointer::key(QKeyCombination key, const RequestScope& scope, const std::optional<App>& to) {
    throwIfStopped(scope.stop);
    bool mayPost = m_arbitrator.canPostGlobalInput();
    auto behind = backgroundApp(scope);
    auto app = to ? to : behind;
    // In front, an ordinary key reaches every app. A key sent to a window does not.
    if (app && (!mayPost || app != m_computer.apps.frontmost() || app == behind)) {
        // A browser gives the key to the page that was used last, whichever window it was sent to.
        auto windows = m_computer.windows.all();
        std::erase_if(windows, [&](const Window& one) { return one.pid != app->pid; });
        return windows.size() == 1 && m_arbitrator.showsLooked(*app, scope)
               && m_computer.input.press(key, windows.front().id);
    }
    if (!mayPost) {
        OrvaneLog::automation.info("[Pointer] Yielded global key event while user is active.");
        return false;
    }
    return m_computer.input.press(key);
}

bool Pointer::scroll(int lines, std::optional<QPointF> at, const RequestScope& scope) {
    throwIfStopped(scope.stop);
    auto app = at ? backgroundApp(scope) : std::nullopt;
    if (app) {
        auto target = windowBehind(*app, *at, scope);
        return target && m_computer.input.scroll(lines, at, target);
    }
    if (!m_arbitrator.canPostGlobalInput()) {
        OrvaneLog::automation.info("[Pointer] Yielded global scroll event while user is active.");
        return false;
    }
    if (at) reaching.send(*at);
    return m_computer.input.scroll(lines, at);
}

} // namespace orvane
