// Where the orb may be, and where it takes the pointer. Global points, y down.
#pragma once

#include <QRectF>

namespace orvane::NimbetGeometry {

inline constexpr double orbRadius = 60.5;
// The radius in which the orb takes the pointer.
inline constexpr double interactiveRadius = orbRadius + 1;
// The side of the orb's window.
inline constexpr int side = 124;

bool isOnOrb(QPointF point, QPointF centre);
QRect frame(QPointF centre);
// Keeps the whole orb inside the area, with a little room around it. In an area that is too small, the middle.
QPointF clamped(QPointF centre, const QRectF& area);
// Near the upper right corner.
QPointF defaultCentre(const QRectF& area);

} // namespace orvane::NimbetGeometry
