/*
 * Derives the orb's window, its round pointer area and its permitted places from the centre alone.
 */
#include "ui/orb/NimbetGeometry.h"

#include <algorithm>

namespace orvane::NimbetGeometry {

bool isOnOrb(QPointF point, QPointF centre) {
    QPointF off = point - centre;
    return QPointF::dotProduct(off, off) <= interactiveRadius * interactiveRadius;
}

QRect frame(QPointF centre) { return QRect((centre - QPointF(side, side) / 2).toPoint(), QSize(side, side)); }

QPointF clamped(QPointF centre, const QRectF& area) {
    constexpr double margin = orbRadius + 8;
    // The margin is 68.5, so a side of 137 or less leaves no room to move, and below that the
    // limits of `std::clamp` would cross.
    if (area.width() <= 2 * margin || area.height() <= 2 * margin) return area.center();
    return {std::clamp(centre.x(), area.left() + margin, area.right() - margin),
            std::clamp(centre.y(), area.top() + margin, area.bottom() - margin)};
}

QPointF defaultCentre(const QRectF& area) {
    // 40 + 121 puts the centre 161 from the top and right edges.
    constexpr double away = 40 + 2 * orbRadius;
    return area.topRight() + QPointF(-away, away);
}

} // namespace orvane::NimbetGeometry
