#include "screen/Pointer.h"

#include "foundation/OrvaneLog.h"
#include "screen/ScreenTask.h"

#include <algorithm>
#include <cmath>

namespace orvane {

std::optional<App> Pointer::backgroundApp(const RequestScope& scope) const {
    auto app = WorkingApp::of(scope, m_computer.apps, m_focus);
    bool isInFront = app && app == m_computer.apps.frontmost() && m_arbitrator.showsLooked(*app, scope);
    return isInFront ? std::nullopt : app;
}

static bool isNear(const QRectF& one, const QRectF& other) {
    auto near = [](double a, double b) { return std::abs(a - b) <= 4; };
    return near(one.x(), other.x()) && near(one.y(), other.y()) && near(one.width(), other.width())
           && near(one.height(), other.height());
}

std::optional<quint64> Pointer::window(const std::vector<Window>& all, int pid, QPointF at,
                                       const QString& title, const std::optional<QRectF>& frame) {
    auto there = all;
    std::erase_if(there, [&](const Window& one) { return one.pid != pid || !one.bounds.contains(at); });
    // An app's title for its only window may differ from the window manager's.
    if (there.size() == 1) return there.front().id;
    bool haveTitles = std::ranges::any_of(there, [](const Window& one) { return !one.title.isEmpty(); });
    std::erase_if(there, [&](const Window& one) {
        return haveTitles ? one.title != title : !frame || !isNear(one.bounds, *frame);
    });
    return there.size() == 1 ? std::optional(there.front().id) : std::nullopt;
}

std::optional<quint64> Pointer::windowBehind(const App& app, QPointF at, const RequestScope& scope) const {
    const auto& look = scope->part<ScreenTask>().last;
    auto frame = look && !look->elements.empty() ? look->elements.front().frame : std::nullopt;
    return window(m_computer.windows.all(), app.pid, at, look ? look->windowTitle : "", frame);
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
        return windows.size() == 1 && m_computer.input.press(key, windows.front().id);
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
