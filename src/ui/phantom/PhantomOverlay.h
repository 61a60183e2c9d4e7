// Draws a small view of what the camera sees and how the hand is understood: the picture, the joints over it, and a sign of
// the gesture. Draws nothing while nothing moves.
#pragma once

#include "phantom/PhantomSight.h"
#include "phantom/PhantomTelemetry.h"

#include <QElapsedTimer>
#include <QImage>
#include <QtQuick/QQuickPaintedItem>

namespace orvane {

class PhantomOverlay : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT

public:
    explicit PhantomOverlay(QQuickItem* parent = nullptr);

    void look(PhantomSight sight);
    // Forgets the person's picture too.
    void clear();
    // Records how long the drawing takes.
    PhantomTelemetry* telemetry = nullptr;

    void paint(QPainter* painter) override;

private:
    void paintHand(QPainter& painter, const PhantomHandFrame& hand) const;
    void paintGesture(QPainter& painter) const;
    void fade();

    PhantomSight m_sight;
    // The last hand, which is still drawn while it fades out.
    std::optional<PhantomHandFrame> m_hand;
    double m_fade = 0;
    QElapsedTimer m_lastDraw;
    QElapsedTimer m_sinceGesture;
};

} // namespace orvane
