#include "ui/window/KeyablePanel.h"

#include <QGuiApplication>
#include <QPainterPath>
#include <QPlatformSurfaceEvent>

#include <algorithm>
#include <cstring>

#include <xcb/shape.h>

namespace orvane {

namespace {

// The connection of the windows themselves, so that what is said about them arrives in order.
xcb_connection_t* server() {
    auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

xcb_atom_t atom(const char* name) {
    auto cookie = xcb_intern_atom(server(), false, uint16_t(std::strlen(name)), name);
    auto* reply = xcb_intern_atom_reply(server(), cookie, nullptr);
    xcb_atom_t atom = reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
    std::free(reply);
    return atom;
}

xcb_window_t root() { return xcb_setup_roots_iterator(xcb_get_setup(server())).data->root; }

bool isComposited() {
    auto cookie = xcb_get_selection_owner(server(), atom("_NET_WM_CM_S0"));
    auto* reply = xcb_get_selection_owner_reply(server(), cookie, nullptr);
    bool composited = reply && reply->owner != XCB_NONE;
    std::free(reply);
    return composited;
}

void setNumbers(WId window, const char* property, const std::vector<quint32>& numbers,
                xcb_atom_t type = XCB_ATOM_CARDINAL) {
    xcb_change_property(server(), XCB_PROP_MODE_REPLACE, xcb_window_t(window), atom(property), type, 32,
                        uint32_t(numbers.size()), numbers.data());
}

} // namespace

KeyablePanel::KeyablePanel() {
    setFlags(Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint | Qt::Tool | Qt::NoDropShadowWindowHint
             | Qt::WindowDoesNotAcceptFocus);
    setColor(Qt::transparent);
    // Being shown is no reason to take the keyboard.
    setProperty("_q_showWithoutActivating", true);
    QSurfaceFormat format = requestedFormat();
    format.setAlphaBufferSize(8);
    setFormat(format);
}

void KeyablePanel::setAllowsKey(bool allows) { setFlag(Qt::WindowDoesNotAcceptFocus, !allows); }

void KeyablePanel::takeKeyboard() {
    raise();
    if (!server()) return requestActivate();
    // The person has asked for it, perhaps with a key that this window never saw: the window manager must not
    // take it for a window that pushes itself forward.
    constexpr quint32 askedByPerson = 2;
    xcb_client_message_event_t message{};
    message.response_type = XCB_CLIENT_MESSAGE;
    message.format = 32;
    message.window = xcb_window_t(winId());
    message.type = atom("_NET_ACTIVE_WINDOW");
    message.data.data32[0] = askedByPerson;
    xcb_send_event(server(), false, root(),
                   XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
                   reinterpret_cast<const char*>(&message));
    xcb_flush(server());
}

void KeyablePanel::setSolidArea(const QRectF& area, double radius) {
    if (m_solid == area && m_radius == radius) return;
    m_solid = area;
    m_radius = radius;
    applySolidArea();
}

void KeyablePanel::setBadge(const QRectF& badge) {
    if (std::exchange(m_badge, badge) != badge) applySolidArea();
}

bool KeyablePanel::event(QEvent* event) {
    bool created = event->type() == QEvent::PlatformSurface
                   && static_cast<QPlatformSurfaceEvent*>(event)->surfaceEventType()
                          == QPlatformSurfaceEvent::SurfaceCreated;
    if (created && server()) {
        constexpr quint32 everyWorkspace = 0xffffffff;
        setNumbers(winId(), "_NET_WM_DESKTOP", {everyWorkspace});
        applySolidArea();
    }
    if (event->type() == QEvent::Show && server()) {
        // Not among the windows to switch to. Qt adds to these what else it wants.
        setNumbers(winId(), "_NET_WM_STATE",
                   {atom("_NET_WM_STATE_SKIP_TASKBAR"), atom("_NET_WM_STATE_SKIP_PAGER")}, XCB_ATOM_ATOM);
    }
    return QQuickWindow::event(event);
}

static QRegion rounded(const QRectF& area, double radius) {
    QPainterPath outline;
    outline.addRoundedRect(area, radius, radius);
    return area.isEmpty() ? QRegion() : QRegion(outline.toFillPolygon().toPolygon());
}

void KeyablePanel::applySolidArea() {
    if (!server() || !handle()) return;
    double scale = devicePixelRatio();
    QRectF pixels(m_solid.topLeft() * scale, m_solid.size() * scale);
    QRect area = pixels.toAlignedRect();
    xcb_rectangle_t clicks{qint16(area.x()), qint16(area.y()), quint16(area.width()), quint16(area.height())};
    xcb_shape_rectangles(server(), XCB_SHAPE_SO_SET, XCB_SHAPE_SK_INPUT, XCB_CLIP_ORDERING_UNSORTED,
                         xcb_window_t(winId()), 0, 0, area.isEmpty() ? 0 : 1, &clicks);
    if (!isComposited()) {
        // Nothing is transparent on this desktop: only the panel itself may be seen.
        QRegion seen = rounded(m_solid, m_radius) + rounded(m_badge, m_badge.height() / 2);
        setMask(seen.isEmpty() ? QRegion(0, 0, 1, 1) : seen);
    } else if (blursBehind()) {
        std::vector<quint32> numbers;
        for (const QRect& part : rounded(pixels, m_radius * scale)) {
            for (int number : {part.x(), part.y(), part.width(), part.height()})
                numbers.push_back(quint32(number));
        }
        setNumbers(winId(), "_KDE_NET_WM_BLUR_BEHIND_REGION", numbers);
    }
    xcb_flush(server());
}

bool KeyablePanel::blursBehind() {
    if (!server()) return false;
    // The window manager that can do it says so on the root window.
    xcb_atom_t blur = atom("_KDE_NET_WM_BLUR_BEHIND_REGION");
    auto* reply = xcb_list_properties_reply(server(), xcb_list_properties(server(), root()), nullptr);
    if (!reply) return false;
    auto* atoms = xcb_list_properties_atoms(reply);
    bool found = std::find(atoms, atoms + reply->atoms_len, blur) != atoms + reply->atoms_len;
    std::free(reply);
    return found;
}

const Display* KeyablePanel::activeScreen(const std::vector<Display>& displays, QPointF pointer,
                                          std::optional<QPointF> point) {
    auto at = [&](QPointF place) -> const Display* {
        for (const Display& display : displays) {
            if (display.bounds.contains(place)) return &display;
        }
        return nullptr;
    };
    if (auto* display = point ? at(*point) : nullptr) return display;
    if (auto* display = at(pointer)) return display;
    for (const Display& display : displays) {
        if (display.main) return &display;
    }
    return displays.empty() ? nullptr : &displays.front();
}

QPointF KeyablePanel::centeredOrigin(QSizeF panel, const QRectF& frame) {
    return {frame.left() + std::max(frame.width() - panel.width(), 0.0) / 2,
            frame.top() + std::max(frame.height() - panel.height(), 0.0) / 2};
}

void KeyablePanel::center(const std::vector<Display>& displays, QPointF pointer,
                          std::optional<QPointF> point) {
    if (auto* display = activeScreen(displays, pointer, point))
        setPosition(centeredOrigin(size(), display->visible).toPoint());
}

} // namespace orvane
