// What an app opens while this lives comes without the keyboard: the window manager hears that nobody asked for it.
// Main thread.
#pragma once

#include "platform/linux/XServer.h"

namespace orvane {

class UnaskedWindows {
public:
    // Tells by its process whether a new window is one of these.
    explicit UnaskedWindows(std::function<bool(int pid)> isMeant);
    // Some take the keyboard all the same, in the moment in which they are shown.
    Signal<> made, appearing;

private:
    void look(const xcb_generic_event_t& event);
    // Where the window or the one that speaks for it tells when the person used it last.
    void follow(xcb_window_t window, xcb_window_t shown);

    // Events come to whoever has asked for them: a connection of its own keeps them apart.
    XEvents m_events;
    std::function<bool(int pid)> m_isMeant;
    // Those that are not shown yet, with the windows that speak for them.
    std::vector<std::pair<xcb_window_t, xcb_window_t>> m_coming;
    Subscription m_arriving;
};

} // namespace orvane
