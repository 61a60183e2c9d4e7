#include "platform/linux/LinuxDisplays.h"

#include "platform/DisplayAt.h"

#include <QCursor>
#include <QGuiApplication>
#include <QScreen>

namespace orvane {

using namespace std::chrono_literals;

LinuxDisplays::LinuxDisplays(const XServer& server, XEvents& events) : m_server(server), m_events(events) {
    if (!qGuiApp) return;
    m_panels = events.whenChanged("_NET_WORKAREA", [this] { update(); });
    QObject::connect(qGuiApp, &QGuiApplication::screenAdded, &m_watching, [this](QScreen* screen) {
        watch(screen);
        update();
    });
    QObject::connect(qGuiApp, &QGuiApplication::screenRemoved, &m_watching, [this] { update(); });
    QObject::connect(qGuiApp, &QGuiApplication::primaryScreenChanged, &m_watching, [this] { update(); });
    QObject::connect(&m_following, &QTimer::timeout, &m_watching, [this] { followPointer(); });
    for (auto* screen : QGuiApplication::screens()) watch(screen);
    update();
}

void LinuxDisplays::watch(QScreen* screen) {
    QObject::connect(screen, &QScreen::geometryChanged, &m_watching, [this] { update(); });
}

// Qt forgets the panels when there are several screens.
QRectF LinuxDisplays::withoutPanels(const QRectF& bounds, double scale) const {
    const auto& server = m_events.server;
    auto area = server.numbers(server.root(), "_NET_WORKAREA", 4);
    m_events.deliverSoon();
    if (area.size() < 4) return bounds;
    auto free = QRectF(area[0], area[1], area[2], area[3]) & QRectF(bounds.topLeft(), bounds.size() * scale);
    if (free.isEmpty()) return bounds;
    return {bounds.topLeft() + (free.topLeft() - bounds.topLeft()) / scale, free.size() / scale};
}

void LinuxDisplays::update() {
    std::vector<Display> displays;
    for (auto* screen : QGuiApplication::screens()) {
        // Qt keeps one of no size and no name for its own use while nothing is connected.
        if (screen->name().isEmpty() || screen->geometry().isEmpty()) continue;
        displays.push_back({.id = screen->name(),
                            .bounds = screen->geometry(),
                            .visible = withoutPanels(screen->geometry(), screen->devicePixelRatio()),
                            .scale = screen->devicePixelRatio(),
                            .main = screen == QGuiApplication::primaryScreen()});
    }
    if (displays.size() < 2) {
        m_following.stop();
    } else if (!m_following.isActive()) {
        m_following.start(200ms);
    }
    {
        std::lock_guard lock(m_mutex);
        if (displays == m_displays) return;
        m_displays = std::move(displays);
    }
    changed.send();
}

void LinuxDisplays::followPointer() {
    auto now = pointer();
    if (now == m_pointer) return;
    m_pointer = now;
    pointerMoved.send(now);
}

std::vector<Display> LinuxDisplays::all() const {
    std::lock_guard lock(m_mutex);
    return m_displays;
}

QPointF LinuxDisplays::pointer() const {
    // Qt answers on the main thread alone.
    if (!m_server.isConnected()) return QCursor::pos();
    return toPoints(QRect(m_server.person(), QSize(1, 1))).topLeft();
}

QRectF LinuxDisplays::toPoints(const QRect& pixels) const {
    // A screen begins at the same numbers in both, and only what lies on it is scaled.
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
    // What lies beside all of them is counted on from the nearest.
    auto* here = displayAt(displays, nearestOnScreen(displays, area.center()));
    auto pixel = [here](QPointF point) {
        if (!here) return point.toPoint();
        auto origin = here->bounds.topLeft();
        return (origin + (point - origin) * here->scale).toPoint();
    };
    return {pixel(area.topLeft()), pixel(area.bottomRight()) - QPoint(1, 1)};
}

} // namespace orvane
