// While this lives, an app's new windows get no keyboard: the window manager is told that nobody asked for them. Main thread.
#pragma once

#include "platform/linux/XServer.h"

namespace orvane {

class UnaskedWindows {
public:
    // `isMeant` tells by its process whether a new window is one of these.
    explicit UnaskedWindows(std::function<bool(int pid)> isMeant);
    // Some windows still take the keyboard, at the moment in which they are shown.
    Signal<> appearing;

private:
    void look(const xcb_generic_event_t& event);
    // Watches the time of the last use, which `window` holds for the window `shown`. They may be the same.
    void follow(xcb_window_t window, xcb_window_t shown);

    // A connection of its own keeps these events apart from others.
    XEvents m_events;
    std::function<bool(int pid)> m_isMeant;
    // The windows that are not shown yet (second), each with the one that holds its time of last use (first).
    std::vector<std::pair<xcb_window_t, xcb_window_t>> m_coming;
    Subscription m_arriving;
};

} // namespace orvane
