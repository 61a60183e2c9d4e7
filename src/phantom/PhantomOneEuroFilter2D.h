// Smooths a trembling point: strongly at rest, hardly when it moves fast.
#pragma once

#include <QPointF>

namespace orvane {

class PhantomOneEuroFilter2D {
public:
    struct Result {
        QPointF position;
        QPointF velocity;
    };

    // The smoothing at rest, and how much speed reduces it.
    double minCutoff = 1.0;
    double beta = 20.0;
    double dCutoff = 1.0;
    double speedDeadband = 0.05;

    // `dt` in seconds. After a gap the filter restarts at the point, as with the first one. Invalid numbers are ignored.
    Result filter(QPointF point, double dt);
    void reseed(QPointF at);
    // Forgets the point but keeps the settings.
    void reset();
    // The change of the speed. Negative while the hand slows down.
    double fastSpeedDelta() const { return m_fastSpeedDelta; }

    // Sets how far the filtered point may trail a fast one, in points of the screen. One unit has `pointsPerUnit` of them.
    void setLag(double points, double pointsPerUnit);

private:
    QPointF m_position, m_velocity, m_previous;
    bool m_isInitialized = false;
    double m_fastSpeed = 0;
    double m_fastSpeedDelta = 0;
};

} // namespace orvane
