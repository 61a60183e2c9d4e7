#include "ui/window/WindowServer.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QRegion>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <set>

#include <xcb/xfixes.h>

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

// Who puts the windows together owns this.
static constexpr auto compositor = "_NET_WM_CM_S0";

bool isComposited() {
    auto cookie = xcb_get_selection_owner(connection(), atom(compositor));
    auto* reply = xcb_get_selection_owner_reply(connection(), cookie, nullptr);
    bool composited = reply && reply->owner != XCB_NONE;
    std::free(reply);
    return composited;
}

namespace {

class CompositorWatch : public QAbstractNativeEventFilter {
public:
    Signal<> changed;

    CompositorWatch() {
        auto* server = connection();
        auto* extension = server ? xcb_get_extension_data(server, &xcb_xfixes_id) : nullptr;
        if (!extension || !extension->present) return;
        m_event = extension->first_event + XCB_XFIXES_SELECTION_NOTIFY;
        xcb_xfixes_select_selection_input(server, root(), atom(compositor),
                                          XCB_XFIXES_SELECTION_EVENT_MASK_SET_SELECTION_OWNER
                                              | XCB_XFIXES_SELECTION_EVENT_MASK_SELECTION_WINDOW_DESTROY
                                              | XCB_XFIXES_SELECTION_EVENT_MASK_SELECTION_CLIENT_CLOSE);
        qGuiApp->installNativeEventFilter(this);
    }

    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override {
        const auto& event = *static_cast<xcb_xfixes_selection_notify_event_t*>(message);
        // Qt hears of other selections, on a window of its own.
        if ((event.response_type & 0x7F) == m_event && event.window == root()) changed.send();
        return false;
    }

private:
    int m_event = 0;
};

} // namespace

Signal<>& compositorChanged() {
    static CompositorWatch watch;
    return watch.changed;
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
