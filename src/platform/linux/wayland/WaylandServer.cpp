/*
 * Joins two sources of windows into one: the X server through the base class, and m_others for
 * windows that the X server does not list. An id tells which source a window belongs to, so
 * lookups try m_others first and fall back to the X server. A change of the active window in
 * m_others is passed on as this object's own signal.
 */
#include "platform/linux/wayland/WaylandServer.h"

#include <algorithm>

namespace orvane {

WaylandServer::WaylandServer() {
    m_watching = m_others->activeChanged.connect([this] { activeChanged.send(); });
}

std::vector<XWindow> WaylandServer::windows() const {
    auto old = XServer::windows(), others = m_others->all();
    // Both lists contain the windows of X11 apps.
    std::erase_if(others, [&](const XWindow& window) {
        // Compared by process, because the two sources give the same window different ids.
        return std::ranges::any_of(old, [&](const XWindow& one) { return one.pid == window.pid; });
    });
    bool isOldInFront =
        std::ranges::any_of(old, [id = activeWindow()](const XWindow& one) { return one.id == id; });
    // The list that holds the active window goes first, so that window's group leads the result;
    // each list keeps its own order. With no active X window, `others` leads.
    auto& front = isOldInFront ? old : others;
    auto& back = isOldInFront ? others : old;
    std::ranges::move(back, std::back_inserter(front));
    return std::move(front);
}

// While a Wayland window has the keyboard, the X server reports no window, or one of the desktop itself.
xcb_window_t WaylandServer::activeWindow() const {
    auto old = XServer::activeWindow();
    auto known = numbers(root(), "_NET_CLIENT_LIST");
    return std::ranges::count(known, old) > 0 ? old : m_others->active();
}

// The X server does not see the pointer over Wayland windows.
QPoint WaylandServer::person() const {
    auto others = m_others->all();
    auto front = std::ranges::find(others, activeWindow(), &XWindow::id);
    // The middle of the front window stands in for the pointer. An X11 window is not found here by
    // its X id, so the real pointer counts for it, as for a window without a known area.
    return front == others.end() || front->pixels.isEmpty() ? pointer() : front->pixels.center();
}

std::vector<XWindow> WaylandServer::describe(const std::vector<xcb_window_t>& ids) const {
    auto others = m_others->all();
    std::vector<XWindow> windows;
    for (auto id : ids) {
        auto found = std::ranges::find(others, id, &XWindow::id);
        if (found != others.end()) {
            windows.push_back(*found);
        } else {
            // Asked one id at a time, so that the result follows the order of `ids` across both
            // sources.
            std::ranges::move(XServer::describe({id}), std::back_inserter(windows));
        }
    }
    return windows;
}

void WaylandServer::request(const char* what, xcb_window_t window) const {
    auto others = m_others->all();
    if (std::ranges::count(others, window, &XWindow::id) == 0) return XServer::request(what, window);
    // Runs in the thread of m_others, perhaps after this call has returned; so `what` is copied
    // into a QString.
    QMetaObject::invokeMethod(m_others.get(), [others = m_others.get(), what = QString(what), window] {
        others->request(what, window);
    });
}

} // namespace orvane
