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
    // Brings forward those apps that let themselves be called by the desktop.
    void request(const QString& what, xcb_window_t window) override;

private Q_SLOTS:
    void somethingChanged();

private:
    Task<> listen();
    Task<> lookAgain();
    Task<> bringForward(int pid);

    const XServer m_server;
    bool m_isLooking = false, m_hasChanged = false;
    mutable std::mutex m_looking;
    mutable std::atomic<bool> m_hasNews = true;
    mutable QDeadlineTimer m_lastLook{0};
    Worker m_worker{"windows"};
};

} // namespace orvane
