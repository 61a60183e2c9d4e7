/*
 * Lists the windows of other programs and passes requests about them to the X server. Focus within
 * this program comes from Qt instead, and the screen lock from the session bus.
 */
#include "platform/linux/LinuxWindows.h"

#include "platform/linux/Bus.h"
#include "platform/linux/ProcessTable.h"

#include <QGuiApplication>
#include <QWindow>

#include <algorithm>

namespace orvane {

std::vector<Window> LinuxWindows::all() const {
    std::vector<Window> windows;
    auto all = m_server.windows();
    // Moves the active window to the front and keeps the order of the rest: A, B, C with B active
    // becomes B, A, C.
    std::ranges::stable_partition(
        all, [inFront = m_server.activeWindow()](const XWindow& one) { return one.id == inFront; });
    for (const auto& window : all) {
        bool isApps = window.kind != XWindow::Kind::panel && window.kind != XWindow::Kind::splash;
        // Leaves out panels, splash screens and Orvane's own windows.
        if (!isApps || ProcessTable::isOrvane(window.pid)) continue;
        windows.push_back({.id = window.id,
                           .pid = window.pid,
                           .title = window.title,
                           .bounds = m_displays.toPoints(window.pixels),
                           .onScreen = window.onScreen,
                           .minimised = window.minimised,
                           .owner = window.owner});
    }
    return windows;
}

void LinuxWindows::activate(quint64 window) { m_server.request("_NET_ACTIVE_WINDOW", xcb_window_t(window)); }

void LinuxWindows::minimise(quint64 window) { m_server.request("WM_CHANGE_STATE", xcb_window_t(window)); }

void LinuxWindows::restore(quint64 window) { m_server.restore(xcb_window_t(window)); }

std::optional<QString> LinuxWindows::ownWithKeyboard() const {
    // Nothing means that no window of ours has the keyboard. A window without a title gives an
    // empty string instead.
    auto* window = qGuiApp ? QGuiApplication::focusWindow() : nullptr;
    return window ? std::optional(window->title()) : std::nullopt;
}

// Screen lockers answer on the session bus, under one of two names.
Task<bool> LinuxWindows::screenLocked() {
    static const QString names[] = {"org.freedesktop.ScreenSaver", "org.gnome.ScreenSaver"};
    auto bus = QDBusConnection::sessionBus();
    for (const auto& name : names) {
        // The path follows from the name: "org.gnome.ScreenSaver" becomes
        // "/org/gnome/ScreenSaver".
        Bus::Object saver{name, "/" + QString(name).replace('.', '/'), name};
        auto answer = co_await Bus::call(bus, saver, "GetActive", {});
        // The first locker that answers decides, even if it says no. Without an answer the screen
        // counts as unlocked.
        if (answer) co_return answer->value(0).toBool();
    }
    co_return false;
}

} // namespace orvane
