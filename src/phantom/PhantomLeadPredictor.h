// Puts the pointer a little ahead of a hand that moves fast and evenly, to make up for the way from the camera.
#pragma once

#include <QPointF>

namespace orvane {

struct PhantomLeadPredictor {
    double leadSeconds = 0.045;
    // Below the first speed there is no lead, from the second on all of it.
    double speedOn = 0.1;
    double speedFull = 0.4;
    double maxLeadNorm = 0.0127;

    struct Movement {
        QPointF velocity;
        // Below zero while the hand slows down.
        double speedDelta = 0;
        QPointF rawMinusFiltered;
        // 1 when all of the palm was measured just now, 0 when none of it.
        double freshness = 1;
    };
    QPointF lead(QPointF filtered, const Movement& movement) const;
};

} // namespace orvane
