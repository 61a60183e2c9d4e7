/*
 * Watches the root window for new windows and marks those of the meant processes as unasked before
 * they are shown. Until then it also watches their properties, to renew a mark that the app
 * overwrites. Once a window is shown, it is forgotten and the signal is sent.
 */
#include "platform/linux/UnaskedWindows.h"

#include <algorithm>

namespace orvane {

static void select(const XServer& server, xcb_window_t window, uint32_t events) {
    xcb_change_window_attributes(server.connection(), window, XCB_CW_EVENT_MASK, &events);
    xcb_flush(server.connection());
}

UnaskedWindows::UnaskedWindows(std::function<bool(int pid)> isMeant) : m_isMeant(std::move(isMeant)) {
    const auto& server = m_events.server;
    if (!server.isConnected()) return;
    select(server, server.root(), XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY);
    m_arriving = m_events.arrived.connect([this](const xcb_generic_event_t& event) { look(event); });
}

void UnaskedWindows::follow(xcb_window_t window, xcb_window_t shown) {
    const auto& server = m_events.server;
    m_coming.emplace_back(window, shown);
    select(server, window, XCB_EVENT_MASK_PROPERTY_CHANGE);
    server.markUnasked(window);
}

void UnaskedWindows::look(const xcb_generic_event_t& event) {
    const auto& server = m_events.server;
    auto isShown = [&](xcb_window_t window) {
        // A window may be reparented and then mapped. The first event removes its entries, so the
        // second sends nothing.
        if (std::erase_if(m_coming, [&](const auto& one) { return one.second == window; })) appearing.send();
    };
    // The highest bit tells that another client sent the event.
    switch (event.response_type & 0x7F) {
    case XCB_CREATE_NOTIFY: {
        const auto& created = reinterpret_cast<const xcb_create_notify_event_t&>(event);
        // The window manager does not manage such windows, for example menus, so a mark would have
        // no use.
        if (created.override_redirect) return;
        auto windows = server.describe({created.window});
        if (windows.empty() || !m_isMeant(windows.front().pid)) return;
        follow(created.window, created.window);
        break;
    }
    // A window that gets a frame is no longer a child of the root, which then does not report its
    // mapping.
    case XCB_REPARENT_NOTIFY:
        isShown(reinterpret_cast<const xcb_reparent_notify_event_t&>(event).window);
        break;
    case XCB_MAP_NOTIFY:
        isShown(reinterpret_cast<const xcb_map_notify_event_t&>(event).window);
        break;
    case XCB_PROPERTY_NOTIFY: {
        // Toolkits overwrite our mark with their own time.
        const auto& changed = reinterpret_cast<const xcb_property_notify_event_t&>(event);
        auto found =
            std::ranges::find(m_coming, changed.window, &std::pair<xcb_window_t, xcb_window_t>::first);
        if (found == m_coming.end()) return;
        auto number = [&](const char* property) {
            auto numbers = server.numbers(changed.window, property, 1);
            return numbers.empty() ? 0 : numbers.front();
        };
        // A time of 0 asks for no keyboard, so it needs no new mark. Answering it too could go on
        // forever.
        if (changed.atom == server.atom("_NET_WM_USER_TIME") && number("_NET_WM_USER_TIME") != 0)
            server.markUnasked(changed.window);
        if (changed.atom != server.atom("_NET_WM_USER_TIME_WINDOW")) return;
        // The app may name another window to hold its time. That one is followed on behalf of the
        // same shown window.
        if (auto speaker = number("_NET_WM_USER_TIME_WINDOW")) follow(speaker, found->second);
        break;
    }
    default:
        break;
    }
}

} // namespace orvane
