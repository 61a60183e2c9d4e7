// The windows of a Wayland session that no X server knows. Somebody on the desktop tells of them: KDE's window manager, or
// the apps themselves on the accessibility bus. Any thread asks.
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
    // Whoever knows best here.
    static std::unique_ptr<WaylandWindows> ofThisDesktop();

    // Front to back, with numbers that no window of an X server has.
    virtual std::vector<XWindow> all() const;
    // 0 when the keyboard is elsewhere.
    xcb_window_t active() const;
    // Another one has the keyboard. Main thread.
    Signal<> activeChanged;

    // As XServer::request names it. What the desktop does not let anybody do is not done.
    virtual void request(const QString& what, xcb_window_t window) = 0;

    // What a person presses to get from window to window: back to the one that was in front before, or so many further, and out
    // of a menu. Both say whether the desktop brings keys. Main thread.
    struct Keys {
        std::function<Task<bool>(int windows)> goBack;
        std::function<bool()> leaveMenu;
    };
    Keys keys;

protected:
    // Each with the name that it has for whoever tells of it; `active` is one of these.
    struct Known {
        std::vector<std::pair<QString, XWindow>> windows;
        QString active;
    };
    void set(Known known) const;
    QString nameOf(xcb_window_t window) const;
    // Orvane brings a window forward, perhaps past others: nobody has gone to those. Main thread.
    bool m_isBringing = false;

private:
    mutable std::mutex m_mutex;
    mutable std::vector<XWindow> m_windows;
    mutable xcb_window_t m_active = 0;
    mutable std::map<QString, xcb_window_t> m_numbers;
};

} // namespace orvane
