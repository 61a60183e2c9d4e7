#include "ui/window/WindowServer.h"

#include <QGuiApplication>

#include <cstdlib>
#include <cstring>

namespace orvane::WindowServer {

xcb_connection_t* connection() {
    auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

xcb_atom_t atom(const char* name) {
    auto cookie = xcb_intern_atom(connection(), false, uint16_t(std::strlen(name)), name);
    auto* reply = xcb_intern_atom_reply(connection(), cookie, nullptr);
    xcb_atom_t atom = reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
    std::free(reply);
    return atom;
}

xcb_window_t root() { return xcb_setup_roots_iterator(xcb_get_setup(connection())).data->root; }

void setNumbers(WId window, const char* property, const std::vector<quint32>& numbers, xcb_atom_t type) {
    xcb_change_property(connection(), XCB_PROP_MODE_REPLACE, xcb_window_t(window), atom(property), type, 32,
                        uint32_t(numbers.size()), numbers.data());
}

bool isComposited() {
    auto cookie = xcb_get_selection_owner(connection(), atom("_NET_WM_CM_S0"));
    auto* reply = xcb_get_selection_owner_reply(connection(), cookie, nullptr);
    bool composited = reply && reply->owner != XCB_NONE;
    std::free(reply);
    return composited;
}

} // namespace orvane::WindowServer
