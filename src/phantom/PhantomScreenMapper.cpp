/*
 * Scales the active zone linearly to the screen, with the sensitivity stretching it around the
 * zone's centre.
 */
#include "phantom/PhantomScreenMapper.h"

#include <algorithm>

namespace orvane {

std::optional<QPointF> PhantomScreenMapper::mapToScreen(QPointF hand, const PhantomConfig& config,
                                                        const QRectF& screen) {
    const auto& zone = config.activeZone;
    if (screen.isEmpty() || zone.isEmpty()) return {};
    auto part = [&](double place, double start, double length) {
        // With a start of 0.2, a length of 0.6 and a sensitivity of 1.5, a place of 0.65 gives
        // (0.75 - 0.5) * 1.5 + 0.5 = 0.875.
        return std::clamp(((place - start) / length - 0.5) * config.sensitivity + 0.5, 0.0, 1.0);
    };
    // The hand's position counts from below.
    double x = part(hand.x(), zone.left(), zone.width());
    double y = part(1 - hand.y(), zone.top(), zone.height());
    return QPointF(screen.left() + x * screen.width(), screen.top() + y * screen.height());
}

double PhantomScreenMapper::pointsPerUnit(const PhantomConfig& config, const QRectF& screen) {
    // The horizontal slope of mapToScreen: 1920 points, a sensitivity of 1 and a zone 0.6 wide
    // give 3200.
    return screen.width() * config.sensitivity / std::max(config.activeZone.width(), 0.01);
}

} // namespace orvane
