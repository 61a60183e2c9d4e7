#include "ui/window/WindowServer.h"

#include <QGuiApplication>

#include <QRegion>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <set>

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

// In pixels of the screen; empty when the window is not on it.
static QRect placeOf(xcb_window_t window) {
    auto* server = connection();
    auto attributesCookie = xcb_get_window_attributes(server, window);
    auto sizeCookie = xcb_get_geometry(server, window);
    auto originCookie = xcb_translate_coordinates(server, window, root(), 0, 0);
    auto* attributes = xcb_get_window_attributes_reply(server, attributesCookie, nullptr);
    auto* size = xcb_get_geometry_reply(server, sizeCookie, nullptr);
    auto* origin = xcb_translate_coordinates_reply(server, originCookie, nullptr);
    QRect place;
    if (attributes && attributes->map_state == XCB_MAP_STATE_VIEWABLE && size && origin)
        place = QRect(origin->dst_x, origin->dst_y, size->width, size->height);
    std::free(attributes);
    std::free(size);
    std::free(origin);
    return place;
}

bool isCovered(WId window, const QRect& part) {
    QRegion seen = part.translated(placeOf(xcb_window_t(window)).topLeft());
    constexpr uint32_t most = 4096;
    auto cookie = xcb_get_property(connection(), false, root(), atom("_NET_CLIENT_LIST_STACKING"),
                                   XCB_ATOM_WINDOW, 0, most);
    auto* reply = xcb_get_property_reply(connection(), cookie, nullptr);
    if (!reply) return false;
    std::set<WId> ours;
    for (auto* one : QGuiApplication::allWindows()) {
        if (one->handle()) ours.insert(one->winId());
    }
    // From the lowest to the highest.
    auto* all = static_cast<xcb_window_t*>(xcb_get_property_value(reply));
    auto* end = all + xcb_get_property_value_length(reply) / int(sizeof(xcb_window_t));
    for (auto* above = std::find(all, end, xcb_window_t(window)); above != end; ++above) {
        if (!ours.contains(*above)) seen -= placeOf(*above);
    }
    std::free(reply);
    return seen.isEmpty();
}

} // namespace orvane::WindowServer
