#include "ui/window/ViewWindow.h"

#include "platform/DisplayAt.h"
#include "ui/window/WindowServer.h"

#include <QCloseEvent>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QPointer>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QTimer>

#include <algorithm>

namespace orvane {

static QQuickItem* build(QQmlEngine& engine, const ViewWindow::View& view) {
    QQmlComponent component(&engine, QUrl("qrc:/qt-project.org/imports/Orvane/" + view.file + ".qml"));
    auto* item = qobject_cast<QQuickItem*>(component.createWithInitialProperties(view.properties));
    if (!item) qFatal("%s cannot be drawn: %s", qPrintable(view.file), qPrintable(component.errorString()));
    return item;
}

static bool isWayland() { return qgetenv("XDG_SESSION_TYPE") == "wayland"; }

ViewWindow::ViewWindow(QQmlEngine& engine, const Displays& displays, const View& view)
    : m_displays(displays), m_view(build(engine, view)) {
    m_view->setParent(this);
    m_view->setParentItem(contentItem());
    for (auto changed : {&QWindow::widthChanged, &QWindow::heightChanged})
        connect(this, changed, m_view, [this] { m_view->setSize(size()); });
    fitView();
    // Queued, because width and height often change together.
    for (auto changed : {&QQuickItem::implicitWidthChanged, &QQuickItem::implicitHeightChanged})
        connect(m_view, changed, this, &ViewWindow::fitView, Qt::QueuedConnection);
    center();
    m_displayChanges = displays.changed.connect([this] {
        // Queued, because the window learns of the change later.
        QMetaObject::invokeMethod(this, &ViewWindow::keepSize, Qt::QueuedConnection);
    });
}

// When the person changes the scaling, Qt keeps the window's pixels and does not report that its size has changed.
void ViewWindow::keepSize() {
    // Wayland desktops enlarge the window themselves, before Qt changes its scale, which leaves the view a wrong size.
    bool isEnlarged = isWayland();
    auto wanted = isEnlarged ? size() : m_view->size().toSize();
    if (!handle() || (wanted == size() && !isEnlarged)) return;
    // The window gets new pixels only when its size changes, so this changes it for a moment. GNOME, too, would ignore a
    // size that it believes the window has already.
    resize(wanted.grownBy({0, 0, 1, 1}));
    grabWindow();
    resize(wanted);
    update();
}

void ViewWindow::fitView() {
    QSize wanted(int(std::ceil(m_view->implicitWidth())), int(std::ceil(m_view->implicitHeight())));
    if (wanted.isEmpty() || wanted == size()) return;
    // The window grows on all sides, wherever the person has moved it.
    QPoint middle = geometry().center();
    QRect grown(QPoint(), wanted);
    grown.moveCenter(middle);
    auto displays = m_displays.all();
    if (auto* display = activeScreen(displays, m_displays.pointer(), QPointF(middle))) {
        QRect frame = display->visible.toRect();
        grown.moveLeft(std::max(std::min(grown.left(), frame.right() + 1 - grown.width()), frame.left()));
        grown.moveTop(std::max(std::min(grown.top(), frame.bottom() + 1 - grown.height()), frame.top()));
    }
    // Widens the limits first, because a limit that the window breaks would resize it in its old place.
    setMinimumSize(wanted.boundedTo(size()));
    setMaximumSize(wanted.expandedTo(size()));
    setGeometry(grown);
    setMinimumSize(wanted);
    setMaximumSize(wanted);
}

void ViewWindow::closeEvent(QCloseEvent* event) {
    // Qt would close the window without telling its owner.
    event->ignore();
    QMetaObject::invokeMethod(
        qGuiApp,
        [window = QPointer(this)] {
            if (!window) return;
            // A copy, because the function may delete the window.
            if (auto close = window->onClose) return close();
            window->hide();
        },
        Qt::QueuedConnection);
}

void ViewWindow::keyPressEvent(QKeyEvent* event) {
    QQuickWindow::keyPressEvent(event);
    if (!event->isAccepted() && event->matches(QKeySequence::Close)) close();
}

void ViewWindow::setTitle(L10n::Key title, const LanguageMode& language) {
    auto write = [this, title](AppLanguage now) { setTitle(L10n::text(title, now)); };
    m_languageChanges = language.observe(write);
    write(language.language());
}

void ViewWindow::bringToFront() {
    // The window may be on a screen that has gone.
    if (!displayAt(m_displays.all(), geometry().center())) center();
    setVisible(true);
    raise();
    if (!WindowServer::connection()) return requestActivate();
    // The person has asked for the window, perhaps with a key that it never saw.
    WindowServer::activate(xcb_window_t(winId()));
    // A window manager may refuse this to every window. The person's typing must not go to the previous app.
    if (isWayland() || isActive()) return;
    QTimer::singleShot(300, this, [this, before = WindowServer::active()] {
        bool isRefused = isExposed() && !isActive() && WindowServer::active() == before;
        if (isRefused) WindowServer::takeKeyboard(xcb_window_t(winId()));
    });
}

const Display* ViewWindow::activeScreen(const std::vector<Display>& displays, QPointF pointer,
                                        std::optional<QPointF> point) {
    if (auto* display = point ? displayAt(displays, *point) : nullptr) return display;
    if (auto* display = displayAt(displays, pointer)) return display;
    for (const Display& display : displays) {
        if (display.main) return &display;
    }
    return displays.empty() ? nullptr : &displays.front();
}

QPointF ViewWindow::centeredOrigin(QSizeF window, const QRectF& frame) {
    return {frame.left() + std::max(frame.width() - window.width(), 0.0) / 2,
            frame.top() + std::max(frame.height() - window.height(), 0.0) / 2};
}

QSize ViewWindow::room() const {
    // An estimate, because the height is unknown until the window is shown.
    constexpr int titleBar = 40;
    auto displays = m_displays.all();
    auto* display = activeScreen(displays, m_displays.pointer());
    return display ? display->visible.size().toSize() - QSize(0, titleBar) : maximumSize();
}

void ViewWindow::center(std::optional<QPointF> point) {
    auto displays = m_displays.all();
    auto* display = activeScreen(displays, m_displays.pointer(), point);
    if (!display) return;
    m_view->setProperty("mostHeight", display->visible.height());
    setPosition(centeredOrigin(size(), display->visible).toPoint());
}

} // namespace orvane
