// Converts a hand's position in the picture to a point of the screen.
#pragma once

#include "phantom/PhantomConfig.h"

#include <optional>

namespace orvane::PhantomScreenMapper {

// Outside the active zone, the point stays at the screen's edge. Absent for an empty screen.
std::optional<QPointF> mapToScreen(QPointF hand, const PhantomConfig& config, const QRectF& screen);

// The points of the screen in one unit of the picture.
double pointsPerUnit(const PhantomConfig& config, const QRectF& screen);

} // namespace orvane::PhantomScreenMapper
