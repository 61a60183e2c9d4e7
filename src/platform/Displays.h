// The screens and the pointer. Points are global, with the origin at the top left. Any thread may read.
#pragma once

#include "base/Signal.h"

#include <QRectF>
#include <QString>

#include <optional>
#include <vector>

namespace orvane {

struct Display {
    QString id;
    QRectF bounds;
    // Without the panels of the desktop.
    QRectF visible;
    // Pixels per point.
    double scale = 1;
    // The camera housing at the top edge.
    std::optional<QRectF> notch;
    bool main = false;
    bool operator==(const Display&) const = default;
};

class Displays {
public:
    virtual ~Displays() = default;

    // Empty while no screen is connected.
    virtual std::vector<Display> all() const = 0;
    virtual QPointF pointer() const = 0;

    // A screen was connected, removed, moved, resized or rescaled; windows may have moved or kept their old size. Main
    // thread.
    Signal<> changed;
    // The new position, a few times a second at most, and only while there are several screens. Main thread.
    Signal<QPointF> pointerMoved;
};

} // namespace orvane
