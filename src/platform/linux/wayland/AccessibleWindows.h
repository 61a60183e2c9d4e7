// The windows of a Wayland session, as the apps describe them on the accessibility bus. Apps do not know the positions;
// GNOME's shell does, but without saying whose they are: so each window is matched by its size.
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

    // No event reports that a window moved. The main thread gets the last known windows; other threads wait for a new look.
    std::vector<XWindow> all() const override;
    // Presses the desktop's keys for switching windows. Without those, only apps with a D-Bus name come forward.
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
    xcb_window_t lastInFront() const;
    // How many steps back the keys must go to reach it.
    int stepsTo(xcb_window_t window) const;
    std::vector<xcb_window_t> oldWindows() const;
    // 0 while the desktop has the keyboard.
    xcb_window_t inFront() const;
    void noteFront(const std::vector<XWindow>& windows) const;
    Task<bool> isLeft(xcb_window_t window);
    Task<bool> comesForward(xcb_window_t window, std::chrono::milliseconds limit);

    const XServer m_server;
    bool m_isLooking = false, m_hasChanged = false;
    // The window to bring to the front next.
    xcb_window_t m_wanted = 0;
    mutable std::mutex m_looking;
    mutable std::atomic<bool> m_hasNews = true;
    mutable QDeadlineTimer m_lastLook{0};
    // The windows by when they were last in front, the latest first. Includes those of X11 apps.
    mutable std::vector<xcb_window_t> m_recent;
    // The processes for which a dialog is shown, by the dialog's name. To find them takes long.
    mutable std::map<QString, std::set<int>> m_askers;
    mutable int m_reachable = 1;
    mutable std::mutex m_order;
    Worker m_worker{"windows"};
};

} // namespace orvane
