// The screens, and where the pointer is. Points are global, origin top left, y down. Any thread reads.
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
    // Without the panels that the desktop keeps free.
    QRectF visible;
    // Pixels for each point.
    double scale = 1;
    // The camera housing at its top edge.
    std::optional<QRectF> notch;
    // The one that the desktop prefers.
    bool main = false;
    bool operator==(const Display&) const = default;
};

class Displays {
public:
    virtual ~Displays() = default;

    // Empty while no screen is connected.
    virtual std::vector<Display> all() const = 0;
    virtual QPointF pointer() const = 0;

    // A screen came, went, moved or changed its size or scale, and windows may stand elsewhere or be as large as before. Main
    // thread.
    Signal<> changed;
    // Where it is now. Told a few times a second at most, and only where it can go to another screen. Main
    // thread.
    Signal<QPointF> pointerMoved;
};

} // namespace orvane
