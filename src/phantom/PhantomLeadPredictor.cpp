/*
 * Moves the filtered point ahead along its velocity to make up for delay. The lead grows with
 * speed and freshness, shrinks when the hand brakes, and is limited in length.
 */
#include "phantom/PhantomLeadPredictor.h"

#include <algorithm>
#include <cmath>

namespace orvane {

QPointF PhantomLeadPredictor::lead(QPointF filtered, const Movement& movement) const {
    auto velocity = movement.velocity;
    double speed = std::hypot(velocity.x(), velocity.y());
    double strength = std::clamp(movement.freshness, 0.0, 1.0);
    bool isFinite = std::isfinite(filtered.x()) && std::isfinite(filtered.y()) && std::isfinite(speed)
                    && std::isfinite(movement.speedDelta) && std::isfinite(strength);
    if (!isFinite || speed <= speedOn || leadSeconds <= 0 || strength <= 0) return filtered;

    double part = std::clamp((speed - speedOn) / (speedFull - speedOn), 0.0, 1.0);
    // Eases in without a jump at either end: a quarter of the way gives about 0.16, half gives
    // 0.5.
    strength *= part * part * (3 - 2 * part);
    // Do not overtake a hand that will stop within the lead time.
    if (movement.speedDelta < 0) {
        // With 20 ms until the stop and a lead of 40 ms, a quarter of the strength remains.
        double untilStop = speed / -movement.speedDelta;
        if (untilStop < leadSeconds) strength *= untilStop * 0.5 / leadSeconds;
    }
    // The raw point lies behind the filtered one, against the movement, so a lead would increase
    // the error.
    if (QPointF::dotProduct(velocity, movement.rawMinusFiltered) < 0) return filtered;

    auto ahead = velocity * leadSeconds * strength;
    double length = std::hypot(ahead.x(), ahead.y());
    if (length > maxLeadNorm) ahead *= maxLeadNorm / length;
    return filtered + ahead;
}

} // namespace orvane
