// The display that a framed region belongs to.
#pragma once

#include "platform/Displays.h"

namespace orvane {

struct PhantomContextTarget {
    QString displayID;
    QRectF displayBounds;
    QPointF cursorPoint;

    // The display with this point, else the main one. Absent while no screen is connected.
    static std::optional<PhantomContextTarget> at(QPointF point, const Displays& displays);
};

} // namespace orvane
