// Takes the pointer for the orb: a click, two of them, or a drag.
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

    // A click that no second one follows, and two of them.
    std::function<void()> onTap, onDoubleTap;
    // How far the pointer went since the last time.
    std::function<void(QPointF way)> onDrag;
    std::function<void()> onDragEnded;
    std::function<void(bool inside)> onHover;

    // As a screen reader presses it.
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

    // On the screen: the window moves along.
    QPointF m_from;
    bool m_isDragging = false;
    int m_clicks = 0;
    quint64 m_pressedAt = 0;
    QBasicTimer m_pendingTap;
};

} // namespace orvane
