// Handles the pointer on the orb: clicks, double clicks and drags.
#pragma once

#include <QBasicTimer>
#include <QtQuick/QQuickItem>

#include <functional>

namespace orvane {

class OrbHostingView : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT

public:
    explicit OrbHostingView(QQuickItem* parent = nullptr);

    // `onTap` comes only once no second click can follow.
    std::function<void()> onTap, onDoubleTap;
    // How far the pointer has moved since the last call.
    std::function<void(QPointF way)> onDrag;
    std::function<void()> onDragEnded;
    std::function<void(bool inside)> onHover;

    // Screen readers call this.
    Q_INVOKABLE void tap() const {
        if (onTap) onTap();
    }

Q_SIGNALS:
    void entered();

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent*) override {}
    void mouseUngrabEvent() override;
    void timerEvent(QTimerEvent*) override;
    void hoverEnterEvent(QHoverEvent*) override {
        hover(true);
        Q_EMIT entered();
    }
    void hoverLeaveEvent(QHoverEvent*) override { hover(false); }

private:
    void hover(bool inside) const {
        if (onHover) onHover(inside);
    }
    void endDrag();

    // In coordinates of the screen, because the window moves along.
    QPointF m_from;
    bool m_isDragging = false;
    int m_clicks = 0;
    quint64 m_pressedAt = 0;
    QBasicTimer m_pendingTap;
};

} // namespace orvane
