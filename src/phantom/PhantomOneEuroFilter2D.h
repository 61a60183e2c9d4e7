// Smooths a trembling point: much while it rests, hardly while it moves fast.
#pragma once

#include <QPointF>

namespace orvane {

class PhantomOneEuroFilter2D {
public:
    struct Result {
        QPointF position;
        QPointF velocity;
    };

    // The smoothing at rest, and how much it gives way to speed.
    double minCutoff = 1.0;
    double beta = 20.0;
    double dCutoff = 1.0;
    double speedDeadband = 0.05;

    // `dt` in seconds. A gap, like the first point, starts anew there; what is no number changes nothing.
    Result filter(QPointF point, double dt);
    void reseed(QPointF at);
    // Forgets the point, not how to smooth.
    void reset();
    // How the speed changes: below zero while the hand slows down.
    double fastSpeedDelta() const { return m_fastSpeedDelta; }

    // Lets the filtered point trail a fast one by so many points of the screen, of which a unit is `pointsPerUnit`.
    void setLag(double points, double pointsPerUnit);

private:
    QPointF m_position, m_velocity, m_previous;
    bool m_isInitialized = false;
    double m_fastSpeed = 0;
    double m_fastSpeedDelta = 0;
};

} // namespace orvane
