// The windows of a Wayland session as the apps themselves tell them, on the accessibility bus. They do not know where they
// are; GNOME's shell does, and calls them all the same: so each is found by its size.
#pragma once

#include "base/Worker.h"
#include "platform/linux/wayland/WaylandWindows.h"

#include <QDeadlineTimer>

#include <atomic>

namespace orvane {

class AccessibleWindows : public WaylandWindows {
    Q_OBJECT

public:
    AccessibleWindows();
    ~AccessibleWindows() override;

    // Nobody tells when a window moves. The main thread gets what was known last; others wait for what is now.
    std::vector<XWindow> all() const override;
    // Brings forward by the keys that people use for it. Where the desktop brings none, only apps that let themselves be called come forward.
    void request(const QString& what, xcb_window_t window) override;

private Q_SLOTS:
    void somethingChanged();

private:
    Task<> listen();
    Task<> lookAgain();
    void close(const QString& name);
    Task<> bringWanted();
    Task<> bringForward(xcb_window_t window, int pid);
    Task<bool> goTo(xcb_window_t window);
    // How many windows back it was in front.
    int stepsTo(xcb_window_t window) const;
    void noteFront(const std::vector<XWindow>& windows) const;
    Task<bool> comesForward(xcb_window_t window, std::chrono::milliseconds limit);

    const XServer m_server;
    bool m_isLooking = false, m_hasChanged = false;
    // What is to come to the front next.
    xcb_window_t m_wanted = 0;
    mutable std::mutex m_looking;
    mutable std::atomic<bool> m_hasNews = true;
    mutable QDeadlineTimer m_lastLook{0};
    // Those of old apps too. The one in front, the one before it, and so on.
    mutable std::vector<xcb_window_t> m_recent;
    mutable int m_reachable = 1;
    mutable std::mutex m_order;
    Worker m_worker{"windows"};
};

} // namespace orvane
