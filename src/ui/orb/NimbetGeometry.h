// Where the orb may be, and where it takes the pointer. Global points, y down.
#pragma once

#include <QRectF>

namespace orvane::NimbetGeometry {

inline constexpr double orbRadius = 60.5;
// Of the pointer that is on it.
inline constexpr double interactiveRadius = orbRadius + 1;
// Its window, which nothing else is drawn in.
inline constexpr int side = 124;

bool isOnOrb(QPointF point, QPointF centre);
QRect frame(QPointF centre);
// The whole orb and a little room inside the area; its middle where the area is too small for that.
QPointF clamped(QPointF centre, const QRectF& area);
// Near the upper right corner.
QPointF defaultCentre(const QRectF& area);

} // namespace orvane::NimbetGeometry
