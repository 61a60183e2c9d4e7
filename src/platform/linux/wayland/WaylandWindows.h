// The windows of a Wayland session that no X server knows. KDE's window manager reports them; on other desktops the apps do,
// on the accessibility bus. Any thread.
#pragma once

#include "base/Signal.h"
#include "base/Task.h"
#include "platform/linux/XServer.h"

#include <QObject>

#include <map>
#include <mutex>

namespace orvane {

class WaylandWindows : public QObject {
    Q_OBJECT

public:
    static std::unique_ptr<WaylandWindows> ofThisDesktop();

    // Front to back. The ids differ from those of X windows.
    virtual std::vector<XWindow> all() const;
    // 0 when none of these windows has the keyboard.
    xcb_window_t active() const;
    // Another window has the keyboard. Main thread.
    Signal<> activeChanged;

    // `what` is as for XServer::request. Ignored where the desktop allows it to nobody.
    virtual void request(const QString& what, xcb_window_t window) = 0;

    // The keys that a person uses to switch windows: `goBack` returns to the window that was in front so many steps before,
    // `leaveMenu` closes a menu. Both return whether the desktop takes keys. Main thread.
    struct Keys {
        std::function<Task<bool>(int windows)> goBack;
        std::function<bool()> leaveMenu;
    };
    Keys keys;

protected:
    // Each window with its name at the source that reports it; `active` is one of these names.
    struct Known {
        std::vector<std::pair<QString, XWindow>> windows;
        QString active;
        // The windows that services of the desktop show for others, each with the window that it belongs to.
        std::map<QString, QString> owners{};
    };
    void set(Known known) const;
    QString nameOf(xcb_window_t window) const;
    // Orvane brings a window forward, perhaps past others, which do not count as activated. Main thread.
    bool m_isBringing = false;

private:
    mutable std::mutex m_mutex;
    mutable std::vector<XWindow> m_windows;
    mutable xcb_window_t m_active = 0;
    mutable std::map<QString, xcb_window_t> m_numbers;
};

} // namespace orvane
