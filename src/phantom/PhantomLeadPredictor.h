// Puts the pointer a little ahead of a hand that moves fast and evenly, to make up for the camera's delay.
#pragma once

#include <QPointF>

namespace orvane {

struct PhantomLeadPredictor {
    double leadSeconds = 0.045;
    // The lead starts at the first speed and is complete at the second.
    double speedOn = 0.1;
    double speedFull = 0.4;
    double maxLeadNorm = 0.0127;

    struct Movement {
        QPointF velocity;
        // Negative while the hand slows down.
        double speedDelta = 0;
        QPointF rawMinusFiltered;
        // 1 when the whole palm was measured just now, 0 when no part of it was.
        double freshness = 1;
    };
    QPointF lead(QPointF filtered, const Movement& movement) const;
};

} // namespace orvane
