// Which screen a point is on. The shared edge of two screens belongs to the second one only.
#pragma once

#include "platform/Displays.h"

#include <algorithm>
#include <cmath>

namespace orvane {

// Null when the point is on no screen.
inline const Display* displayAt(const std::vector<Display>& displays, QPointF point) {
    auto found = std::ranges::find_if(displays, [&](const Display& display) {
        const auto& bounds = display.bounds;
        return point.x() >= bounds.left() && point.x() < bounds.right() && point.y() >= bounds.top()
               && point.y() < bounds.bottom();
    });
    return found == displays.end() ? nullptr : &*found;
}

// The same point, or the nearest one that is on a screen.
inline QPointF nearestOnScreen(const std::vector<Display>& displays, QPointF point) {
    if (displayAt(displays, point)) return point;
    QPointF nearest = point;
    double least = INFINITY;
    for (const Display& display : displays) {
        const auto& bounds = display.bounds;
        // The bounds exclude the right and bottom edge.
        QPointF there(std::clamp(point.x(), bounds.left(), std::max(bounds.right() - 1, bounds.left())),
                      std::clamp(point.y(), bounds.top(), std::max(bounds.bottom() - 1, bounds.top())));
        double way = std::hypot(there.x() - point.x(), there.y() - point.y());
        if (way < least) least = way, nearest = there;
    }
    return nearest;
}

} // namespace orvane
