// From the place of a hand in the picture to a point of the screen.
#pragma once

#include "phantom/PhantomConfig.h"

#include <optional>

namespace orvane::PhantomScreenMapper {

// Beyond the zone that counts, the point stays at the screen's edge. Nothing on a screen without room.
std::optional<QPointF> mapToScreen(QPointF hand, const PhantomConfig& config, const QRectF& screen);

// How many points of the screen one unit of the picture makes.
double pointsPerUnit(const PhantomConfig& config, const QRectF& screen);

} // namespace orvane::PhantomScreenMapper
