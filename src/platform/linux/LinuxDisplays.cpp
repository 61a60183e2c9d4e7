#include "platform/linux/LinuxDisplays.h"

#include "platform/DisplayAt.h"
#include "platform/linux/wayland/Session.h"

#include <QCursor>
#include <QGuiApplication>
#include <QScreen>

#include <xcb/xinput.h>

namespace orvane {

using namespace std::chrono_literals;

LinuxDisplays::LinuxDisplays(const XServer& server, XEvents& events) : m_server(server), m_events(events) {
    if (!qGuiApp) return;
    m_panels = events.whenChanged("_NET_WORKAREA", [this] { m_settling.start(); });
    QObject::connect(qGuiApp, &QGuiApplication::screenAdded, &m_watching, [this](QScreen* screen) {
        watch(screen);
        m_settling.start();
    });
    for (auto changed : {&QGuiApplication::screenRemoved, &QGuiApplication::primaryScreenChanged})
        QObject::connect(qGuiApp, changed, &m_settling, qOverload<>(&QTimer::start));
    // A new scale changes the screens, then every window's size, then Qt's pixels. Windows placed in between would not stay.
    m_settling.setSingleShot(true);
    m_settling.setInterval(300ms);
    QObject::connect(&m_settling, &QTimer::timeout, &m_watching, [this] {
        update();
        changed.send();
    });
    QObject::connect(&m_following, &QTimer::timeout, &m_watching, [this] { followPointer(); });
    m_moves = events.arrived.connect([this](const xcb_generic_event_t& event) {
        const auto& one = reinterpret_cast<const xcb_ge_generic_event_t&>(event);
        bool moves = (event.response_type & 0x7F) == XCB_GE_GENERIC && one.event_type == XCB_INPUT_RAW_MOTION;
        if (moves && m_hearsMoves) follow();
    });
    for (auto* screen : QGuiApplication::screens()) watch(screen);
    update();
}

void LinuxDisplays::watch(QScreen* screen) {
    QObject::connect(screen, &QScreen::geometryChanged, &m_settling, qOverload<>(&QTimer::start));
}

// With several screens, Qt ignores the panels.
QRectF LinuxDisplays::withoutPanels(const QRectF& bounds, double scale) const {
    const auto& server = m_events.server;
    auto area = server.numbers(server.root(), "_NET_WORKAREA", 4);
    auto desktop = server.numbers(server.root(), "_NET_DESKTOP_GEOMETRY", 2);
    m_events.deliverSoon();
    if (area.size() < 4) return bounds;
    // KDE may report both in pixels of a different size than the server's.
    bool isOther = Session::isWayland() && desktop.size() == 2 && desktop[0] > 0;
    double larger = isOther ? server.size().width() / double(desktop[0]) : 1;
    QRectF all(area[0] * larger, area[1] * larger, area[2] * larger, area[3] * larger);
    auto free = all & QRectF(bounds.topLeft(), bounds.size() * scale);
    if (free.isEmpty()) return bounds;
    return {bounds.topLeft() + (free.topLeft() - bounds.topLeft()) / scale, free.size() / scale};
}

void LinuxDisplays::update() {
    std::vector<Display> displays;
    for (auto* screen : QGuiApplication::screens()) {
        // While no screen is connected, Qt keeps a placeholder without a size and a name.
        if (screen->name().isEmpty() || screen->geometry().isEmpty()) continue;
        displays.push_back({.id = screen->name(),
                            .bounds = screen->geometry(),
                            .visible = withoutPanels(screen->geometry(), screen->devicePixelRatio()),
                            .scale = screen->devicePixelRatio(),
                            .main = screen == QGuiApplication::primaryScreen()});
    }
    if (displays.size() > 1) {
        follow();
    } else {
        m_following.stop();
        hearMoves(false);
    }
    std::lock_guard lock(m_mutex);
    m_displays = std::move(displays);
}

void LinuxDisplays::follow() {
    hearMoves(false);
    m_following.start(200ms);
}

// Reports every move of the pointer, whichever window lies beneath.
void LinuxDisplays::hearMoves(bool hears) {
    const auto& server = m_events.server;
    if (hears == m_hearsMoves || !server.has(xcb_input_id)) return;
    m_hearsMoves = hears;
    auto* connection = server.connection();
    struct {
        xcb_input_event_mask_t head{XCB_INPUT_DEVICE_ALL_MASTER, 1};
        uint32_t events = 0;
    } wanted;
    if (hears) {
        // Until we name our version, the server assumes that we don't know these events.
        XReply<xcb_input_xi_query_version_reply_t> version(xcb_input_xi_query_version_reply(
            connection, xcb_input_xi_query_version(connection, 2, 2), nullptr));
        wanted.events = XCB_INPUT_XI_EVENT_MASK_RAW_MOTION;
    }
    xcb_input_xi_select_events(connection, server.root(), 1, &wanted.head);
    xcb_flush(connection);
    m_events.deliverSoon();
}

void LinuxDisplays::followPointer() {
    auto now = pointer();
    if (now == m_pointer) {
        // The timer stops only at the second look: the pointer may have moved before the server began to report moves.
        if (m_hearsMoves) m_following.stop();
        return hearMoves(true);
    }
    m_pointer = now;
    pointerMoved.send(now);
}

std::vector<Display> LinuxDisplays::all() const {
    std::lock_guard lock(m_mutex);
    return m_displays;
}

QPointF LinuxDisplays::pointer() const {
    // Qt answers only on the main thread.
    if (!m_server.isConnected()) return QCursor::pos();
    return toPoints(QRect(m_server.person(), QSize(1, 1))).topLeft();
}

QRectF LinuxDisplays::toPoints(const QRect& pixels) const {
    // A screen's origin is the same in pixels and in points. Only distances from it are scaled.
    for (const auto& display : all()) {
        auto origin = display.bounds.topLeft();
        if (!QRectF(origin, display.bounds.size() * display.scale).contains(pixels.center())) continue;
        return {origin + (pixels.topLeft() - origin) / display.scale, QSizeF(pixels.size()) / display.scale};
    }
    return pixels;
}

std::vector<QRectF> LinuxDisplays::pixels() const {
    std::vector<QRectF> displays;
    for (const auto& display : all())
        displays.emplace_back(display.bounds.topLeft(), display.bounds.size() * display.scale);
    return displays;
}

QPoint LinuxDisplays::toPixels(QPointF point) const {
    return toPixels(QRectF(point, QSizeF(0, 0))).topLeft();
}

QRect LinuxDisplays::toPixels(const QRectF& area) const {
    auto displays = all();
    // An area outside all screens is scaled like the nearest one.
    auto* here = displayAt(displays, nearestOnScreen(displays, area.center()));
    auto pixel = [here](QPointF point) {
        if (!here) return point.toPoint();
        auto origin = here->bounds.topLeft();
        return (origin + (point - origin) * here->scale).toPoint();
    };
    return {pixel(area.topLeft()), pixel(area.bottomRight()) - QPoint(1, 1)};
}

} // namespace orvane
