#include "ui/window/KeyablePanel.h"

#include "platform/DisplayAt.h"
#include "ui/QmlModule.h"
#include "ui/theme/OrvaneTheme.h"
#include "ui/window/WindowServer.h"

#include <QEasingCurve>
#include <QGuiApplication>
#include <QPainterPath>
#include <QPlatformSurfaceEvent>
#include <QQmlEngine>
#include <QScreen>
#include <QTimer>
#include <QVariantAnimation>

#include <algorithm>

#include <xcb/shape.h>

namespace orvane {

using WindowServer::atom;
using WindowServer::setNumbers;

static constexpr quint32 everyWorkspace = 0xffffffff;

KeyablePanel::KeyablePanel(QQmlEngine& engine, const Displays& displays, const View& view, Movable movable)
    : ViewWindow(engine, displays, view), m_movable(movable) {
    setFlags(Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint | Qt::Window | Qt::NoDropShadowWindowHint
             | Qt::WindowDoesNotAcceptFocus);
    setColor(Qt::transparent);
    // The window must not take the keyboard when it appears.
    setProperty("_q_showWithoutActivating", true);
    QSurfaceFormat format = requestedFormat();
    format.setAlphaBufferSize(8);
    setFormat(format);
    m_compositor = WindowServer::compositorChanged().connect([this] { applySolidArea(); });
    m_windows = WindowServer::windowsChanged().connect([this] { stayInSight(); });
}

std::unique_ptr<KeyablePanel> KeyablePanel::floatingModal(QQmlEngine& engine, const Displays& displays,
                                                          const View& view, Movable movable) {
    auto panel = std::make_unique<KeyablePanel>(engine, displays, view, movable);
    panel->setAllowsKey(true);
    panel->view().setProperty("blursBehind", blursBehind());
    panel->view().setProperty("movable", movable == Movable::yes);
    auto fill = [panel = panel.get()] {
        // These are properties of a FloatingPanel.
        double margin = panel->view().property("margin").toDouble();
        panel->setSolidArea(QRectF({}, panel->size()).adjusted(margin, margin, -margin, -margin),
                            panel->view().property("corner").toDouble());
    };
    for (auto changed : {&QWindow::widthChanged, &QWindow::heightChanged})
        connect(panel.get(), changed, panel.get(), fill);
    fill();
    // Not every window manager brings windows back from a screen that has gone.
    panel->m_screens = displays.changed.connect([panel = panel.get(), &displays] {
        if (panel->isVisible() && !displayAt(displays.all(), panel->geometry().center())) panel->place();
    });
    return panel;
}

bool KeyablePanel::isInFrontOfPerson() const {
    if (!isVisible() || !isExposed()) return false;
    if (!WindowServer::connection()) return true;
    QRectF pixels(m_solid.topLeft() * devicePixelRatio(), m_solid.size() * devicePixelRatio());
    return !WindowServer::isCovered(winId(), pixels.toAlignedRect());
}

void KeyablePanel::setAllowsKey(bool allows) {
    setFlag(Qt::WindowDoesNotAcceptFocus, !allows);
    tellWhatItMayDo();
}

void KeyablePanel::makeWay() {
    auto* typing = qobject_cast<KeyablePanel*>(QGuiApplication::focusWindow());
    if (!typing || typing == this) return;
    auto taken = typing->m_solid.translated(typing->position()), own = m_solid.translated(position());
    if (!taken.intersects(own)) return;
    QRectF free = typing->screen()->availableGeometry();
    constexpr double gap = 12;
    for (QPointF corner : {QPointF(taken.right() + gap, own.top()), QPointF(own.left(), taken.bottom() + gap),
                           QPointF(taken.left() - gap - own.width(), own.top())}) {
        if (free.contains(QRectF(corner, own.size())))
            return setPosition((corner - m_solid.topLeft()).toPoint());
    }
}

void KeyablePanel::place() {
    center();
    makeWay();
}

void KeyablePanel::present(Entrance entrance) {
    place();
    auto& theme = QmlModule::theme(*qmlEngine(&view()));
    // Without transparency, the panel would fade in from a black rectangle.
    bool moves = !theme.reduceMotion() && WindowServer::connection() && WindowServer::isComposited();
    if (entrance != Entrance::none && moves) {
        auto* coming = new QVariantAnimation(&view());
        QEasingCurve curve(QEasingCurve::BezierSpline);
        curve.addCubicBezierSegment({0.2, 0.9}, {0.25, 1}, {1, 1});
        coming->setEasingCurve(curve);
        coming->setDuration(280);
        coming->setStartValue(1.0);
        coming->setEndValue(0.0);
        double way = entrance == Entrance::rise ? 14 : 0;
        connect(coming, &QVariantAnimation::valueChanged, &view(), [this, way](const QVariant& away) {
            view().setOpacity(1 - away.toDouble());
            view().setY(way * away.toDouble());
        });
        view().setOpacity(0);
        coming->start(QAbstractAnimation::DeleteWhenStopped);
    }
    setVisible(true);
    raise();
}

void KeyablePanel::setSolidArea(const QRectF& area, double radius) {
    if (m_solid == area && m_radius == radius) return;
    m_solid = area;
    m_radius = radius;
    applySolidArea();
}

void KeyablePanel::keepSize() {
    ViewWindow::keepSize();
    // The solid area is counted in pixels, which may have changed.
    applySolidArea();
}

void KeyablePanel::setBadge(const QRectF& badge) {
    if (std::exchange(m_badge, badge) != badge) applySolidArea();
}

bool KeyablePanel::event(QEvent* event) {
    bool created = event->type() == QEvent::PlatformSurface
                   && static_cast<QPlatformSurfaceEvent*>(event)->surfaceEventType()
                          == QPlatformSurfaceEvent::SurfaceCreated;
    if (created && WindowServer::connection()) {
        tellWhatItMayDo();
        applySolidArea();
    }
    if (event->type() == QEvent::Show && WindowServer::connection()) {
        // Qt has forgotten the owner.
        m_owner = 0;
        // Keeps the window out of the task switcher. Qt adds its own states to these.
        setNumbers(winId(), "_NET_WM_STATE",
                   {atom("_NET_WM_STATE_STICKY"), atom("_NET_WM_STATE_SKIP_TASKBAR"),
                    atom("_NET_WM_STATE_SKIP_PAGER")},
                   XCB_ATOM_ATOM);
        setNumbers(winId(), "_NET_WM_DESKTOP", {everyWorkspace});
        QMetaObject::invokeMethod(this, &KeyablePanel::tellWhereItStands, Qt::QueuedConnection);
    }
    // Minimised along with its full-screen app, the panel comes back, and passes on the keyboard that it then gets.
    if (event->type() == QEvent::WindowStateChange && windowStates() & Qt::WindowMinimized && m_fullScreen
        && (m_fullScreen == m_owner || WindowServer::isMinimised(m_fullScreen))) {
        belongTo(0);
        setWindowStates(Qt::WindowNoState);
        if (auto other = WindowServer::otherInFront()) WindowServer::activate(other);
    }
    // Some window managers give a new window a frame that takes every click, until the window sets its area again.
    if (event->type() == QEvent::Expose && isExposed() && WindowServer::connection())
        takeClicks(solidPixels());
    return ViewWindow::event(event);
}

// Window managers let people drag any window while a key is held, but this one must stay in its place. Qt overwrites these
// hints whenever a flag changes.
void KeyablePanel::tellWhatItMayDo() {
    if (!WindowServer::connection() || !handle()) return;
    constexpr quint32 namesFunctions = 1, namesDecorations = 2, move = 4, close = 32, noDecorations = 0;
    setNumbers(winId(), "_MOTIF_WM_HINTS",
               {namesFunctions | namesDecorations, m_movable == Movable::yes ? move | close : close,
                noDecorations, 0, 0},
               atom("_MOTIF_WM_HINTS"));
    // KDE hides the tool windows of inactive apps, but shows this type even above full-screen apps. Other window managers
    // take the first type that they know.
    setNumbers(winId(), "_NET_WM_WINDOW_TYPE",
               {atom("_KDE_NET_WM_WINDOW_TYPE_CRITICAL_NOTIFICATION"),
                atom("_NET_WM_WINDOW_TYPE_NOTIFICATION"), atom("_NET_WM_WINDOW_TYPE_UTILITY")},
               XCB_ATOM_ATOM);
}

// Window managers forget the state of a hidden window, sometimes only after it is shown again. So this repeats it.
void KeyablePanel::tellWhereItStands() {
    if (!isVisible()) return;
    belongToTyping();
    constexpr quint32 add = 1, askedByPerson = 2;
    auto window = xcb_window_t(winId());
    WindowServer::ask(window, "_NET_WM_DESKTOP", {everyWorkspace, askedByPerson});
    WindowServer::ask(window, "_NET_WM_STATE",
                      {add, atom("_NET_WM_STATE_ABOVE"), atom("_NET_WM_STATE_STICKY"), askedByPerson});
    WindowServer::ask(
        window, "_NET_WM_STATE",
        {add, atom("_NET_WM_STATE_SKIP_TASKBAR"), atom("_NET_WM_STATE_SKIP_PAGER"), askedByPerson});
}

// Above a full-screen window, some window managers show only windows that belong to it.
void KeyablePanel::stayInSight() {
    if (!isVisible() || !handle()) return;
    if (m_owner && WindowServer::isStillInFront(m_owner)) return;
    // If the panel belonged to an inactive full-screen window on another screen, it would come and go without end.
    auto above = WindowServer::fullScreenAbove(winId());
    if (above && !WindowServer::isStillInFront(above)) above = 0;
    if (above) m_fullScreen = above;
    belongTo(above);
}

// A panel that appears without the keyboard would otherwise lie beneath the one that has it.
void KeyablePanel::belongToTyping() {
    auto* typing = qobject_cast<KeyablePanel*>(QGuiApplication::focusWindow());
    if (!typing || typing == this) return;
    if (typing->m_owner == xcb_window_t(winId())) typing->belongTo(0);
    belongTo(xcb_window_t(typing->winId()));
    raise();
}

void KeyablePanel::belongTo(xcb_window_t window) {
    if (std::exchange(m_owner, window) == window) return;
    if (window) {
        setNumbers(winId(), "WM_TRANSIENT_FOR", {window}, XCB_ATOM_WINDOW);
    } else {
        xcb_delete_property(WindowServer::connection(), xcb_window_t(winId()), XCB_ATOM_WM_TRANSIENT_FOR);
    }
    xcb_flush(WindowServer::connection());
}

static QRegion rounded(const QRectF& area, double radius) {
    QPainterPath outline;
    outline.addRoundedRect(area, radius, radius);
    return area.isEmpty() ? QRegion() : QRegion(outline.toFillPolygon().toPolygon());
}

void KeyablePanel::setGhost(const QRectF& area, double radius, int frame) {
    auto ghost = rounded(area, radius);
    if (frame > 0) ghost -= area.toRect().adjusted(frame, frame, -frame, -frame);
    if (std::exchange(m_ghost, ghost) != ghost) applySolidArea();
}

QRegion KeyablePanel::solidPixels() const {
    double scale = devicePixelRatio();
    return rounded({m_solid.topLeft() * scale, m_solid.size() * scale}, m_radius * scale);
}

void KeyablePanel::takeClicks(const QRegion& pixels) {
    std::vector<xcb_rectangle_t> parts;
    for (const QRect& part : pixels)
        parts.push_back({qint16(part.x()), qint16(part.y()), quint16(part.width()), quint16(part.height())});
    xcb_shape_rectangles(WindowServer::connection(), XCB_SHAPE_SO_SET, XCB_SHAPE_SK_INPUT,
                         XCB_CLIP_ORDERING_UNSORTED, xcb_window_t(winId()), 0, 0, quint32(parts.size()),
                         parts.data());
    xcb_flush(WindowServer::connection());
}

void KeyablePanel::letPass(QPointF at) {
    if (!WindowServer::connection()) return;
    for (auto* window : QGuiApplication::topLevelWindows()) {
        auto* panel = qobject_cast<KeyablePanel*>(window);
        if (!panel || !panel->isVisible() || !panel->geometry().contains(at.toPoint())) continue;
        panel->takeClicks({});
        QTimer::singleShot(200, panel, &KeyablePanel::applySolidArea);
    }
    // The click takes another connection and must not arrive first. Any reply shows that the server knows the new area.
    WindowServer::isComposited();
}

void KeyablePanel::applySolidArea() {
    auto* server = WindowServer::connection();
    if (!server || !handle()) return;
    auto solid = solidPixels();
    takeClicks(solid);
    if (!WindowServer::isComposited()) {
        // Without transparency, a mask must hide everything but the panel itself.
        QRegion seen = rounded(m_solid, m_radius) + rounded(m_badge, m_badge.height() / 2) + m_ghost;
        setMask(seen.isEmpty() ? QRegion(0, 0, 1, 1) : seen);
        xcb_flush(server);
        return;
    }
    setMask({});
    if (solid.isEmpty()) {
        // An empty list would blur what lies behind all of the window.
        xcb_delete_property(server, xcb_window_t(winId()), atom("_KDE_NET_WM_BLUR_BEHIND_REGION"));
    } else if (blursBehind()) {
        std::vector<quint32> numbers;
        for (const QRect& part : solid) {
            for (int number : {part.x(), part.y(), part.width(), part.height()})
                numbers.push_back(quint32(number));
        }
        setNumbers(winId(), "_KDE_NET_WM_BLUR_BEHIND_REGION", numbers);
    }
    xcb_flush(server);
}

bool KeyablePanel::blursBehind() {
    auto* server = WindowServer::connection();
    if (!server) return false;
    // A window manager that can blur says so on the root window.
    xcb_atom_t blur = atom("_KDE_NET_WM_BLUR_BEHIND_REGION");
    auto* reply =
        xcb_list_properties_reply(server, xcb_list_properties(server, WindowServer::root()), nullptr);
    if (!reply) return false;
    auto* atoms = xcb_list_properties_atoms(reply);
    bool found = std::find(atoms, atoms + reply->atoms_len, blur) != atoms + reply->atoms_len;
    std::free(reply);
    return found;
}

} // namespace orvane
