/*
 * Runs the orb's animation and paints its pictures. A change in the model calls `wake`, which
 * starts the timer. Each tick advances the renderer, asks for a repaint and sets the next pause,
 * until the renderer is at rest and the timer stops. `paint` then draws from the renderer's
 * present state.
 */
#include "ui/orb/SentientEntityView.h"

#include "inference/GPUGate.h"
#include "ui/QmlModule.h"
#include "ui/theme/OrvaneTheme.h"
#include "ui/window/WindowServer.h"

#include <QPainter>
#include <QQmlEngine>
#include <QtQuick/QQuickWindow>

#include <algorithm>

namespace orvane {

static constexpr int second = 1000;

void SentientEntityView::setOrb(OrbModel* orb) {
    if (m_orb == orb) return;
    // Otherwise the former model would go on waking this view.
    if (m_orb) m_orb->disconnect(this);
    m_orb = orb;
    if (orb) connect(orb, &OrbModel::changed, this, &SentientEntityView::wake);
    Q_EMIT orbChanged();
}

void SentientEntityView::wake() {
    if (!isVisible() || !window()) return;
    m_renderer.wake();
    if (m_timer.isActive()) return;
    // The clock starts anew, so the first tick does not count the time spent at rest.
    m_sinceLast.start();
    move(second / m_renderer.framesPerSecond());
}

void SentientEntityView::move(int pause) {
    // Starting a running timer again would begin its pause afresh, so an unchanged pause is left
    // alone.
    if (m_timer.isActive() && m_pause == pause) return;
    m_pause = pause;
    m_timer.start(pause, Qt::PreciseTimer, this);
}

void SentientEntityView::itemChange(ItemChange change, const ItemChangeData& data) {
    QQuickPaintedItem::itemChange(change, data);
    if (change != ItemVisibleHasChanged && change != ItemSceneChange) return;
    // Everything starts over when the item is shown, hidden or moved to another window. `wake`
    // restarts the timer only if the item is visible and has a window, which is why `isSeen` can
    // use `window()` without a test.
    m_timer.stop();
    m_sinceSeen.invalidate();
    m_renderer = {};
    wake();
}

bool SentientEntityView::isSeen() const {
    if (!window()->isExposed()) return false;
    if (!WindowServer::connection()) return true;
    double scale = window()->effectiveDevicePixelRatio();
    QRectF place = mapRectToScene(boundingRect());
    // The place is scaled to device pixels: at a scale of 1.5, a side of 124 becomes 186.
    return !WindowServer::isCovered(window()->winId(),
                                    QRectF(place.topLeft() * scale, place.size() * scale).toAlignedRect());
}

void SentientEntityView::timerEvent(QTimerEvent*) {
    auto* engine = qmlEngine(this);
    m_renderer.advance(double(m_sinceLast.restart()) / second,
                       {.loudness = m_orb ? m_orb->loudness() : 0,
                        .isThinking = m_orb && m_orb->isThinking(),
                        .isSpeaking = m_orb && m_orb->isSpeaking(),
                        .isModelBusy = GPUGate::isAnyBusy(),
                        .reducesMotion = engine && QmlModule::theme(*engine).reduceMotion()});
    // The last picture stays on the screen until `wake` starts the timer again.
    if (m_renderer.isAtRest()) return m_timer.stop();
    // While the orb is seen, this is checked about once a second rather than for each picture.
    // While it is not, `m_sinceSeen` is not renewed, so each slow tick checks again.
    if (!m_sinceSeen.isValid() || m_sinceSeen.hasExpired(second)) {
        // No event tells when another window covers the orb or uncovers it.
        if (!isSeen()) return move(second);
        m_sinceSeen.start();
    }
    update();
    move(second / m_renderer.framesPerSecond());
}

void SentientEntityView::paint(QPainter* painter) {
    double scale = painter->device()->devicePixelRatioF();
    int side = int(std::min(width(), height()) * scale);
    // The renderer divides by half the side less 1, which would be 0 for a side of 2.
    if (side < 4) return;
    // Dividing by the scale maps one pixel of the picture to one of the device. At 1.25, a side of
    // 61 gives 76 pixels and a place 60.8 wide.
    QRectF place(QPointF(), QSizeF(side, side) / scale);
    place.moveCenter(boundingRect().center());
    painter->drawImage(place, m_renderer.draw(side));
}

} // namespace orvane
