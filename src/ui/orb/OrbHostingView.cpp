/*
 * Turns raw mouse events into taps, double taps and drags. A press counts the clicks, a move may
 * turn it into a drag, and the release reports the double tap or starts the timer for a single
 * one.
 */
#include "ui/orb/OrbHostingView.h"

#include "ui/orb/NimbetGeometry.h"

#include <QGuiApplication>
#include <QMouseEvent>
#include <QStyleHints>

#include <algorithm>

namespace orvane {

static int doubleClickInterval() { return QGuiApplication::styleHints()->mouseDoubleClickInterval(); }

OrbHostingView::OrbHostingView(QQuickItem* parent) : QQuickItem(parent) {
    setAcceptedMouseButtons(Qt::LeftButton);
    setAcceptHoverEvents(true);
}

void OrbHostingView::mousePressEvent(QMouseEvent* event) {
    if (!NimbetGeometry::isOnOrb(event->position(), boundingRect().center())) return event->ignore();
    // Three presses, each within the interval of the one before, count 1, 2, 3, and the last two
    // releases both report a double tap.
    bool follows = m_clicks > 0 && event->timestamp() - m_pressedAt < quint64(doubleClickInterval());
    m_clicks = follows ? m_clicks + 1 : 1;
    m_pressedAt = event->timestamp();
    m_from = event->globalPosition();
    m_isDragging = false;
}

void OrbHostingView::mouseMoveEvent(QMouseEvent* event) {
    constexpr double shaking = 3;
    QPointF way = event->globalPosition() - m_from;
    // A way of (2, 2) gives 8, below 9, and is ignored. `m_from` stays put until then, so the
    // first drag step includes the whole way.
    if (!m_isDragging && QPointF::dotProduct(way, way) < shaking * shaking) return;
    m_isDragging = true;
    m_pendingTap.stop();
    m_from = event->globalPosition();
    if (onDrag) onDrag(way);
}

void OrbHostingView::mouseReleaseEvent(QMouseEvent*) {
    if (m_isDragging) return endDrag();
    m_pendingTap.stop();
    if (m_clicks > 1) {
        if (onDoubleTap) onDoubleTap();
        return;
    }
    m_pendingTap.start(std::min(doubleClickInterval(), 300), this);
}

void OrbHostingView::timerEvent(QTimerEvent*) {
    // A `QBasicTimer` repeats until it is stopped.
    m_pendingTap.stop();
    tap();
}

void OrbHostingView::mouseUngrabEvent() {
    // A lost grab brings no release, so the drag ends here. After a normal release the flag is
    // already false, and `onDragEnded` is not called twice.
    if (m_isDragging) endDrag();
}

void OrbHostingView::endDrag() {
    m_isDragging = false;
    m_clicks = 0;
    if (onDragEnded) onDragEnded();
}

} // namespace orvane
