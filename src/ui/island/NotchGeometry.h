// Where the island lives: on which screen, around which notch. Screens without a camera housing get one made
// up, so that the island looks and moves alike everywhere. Points are global, y down.
#pragma once

#include "platform/Displays.h"

namespace orvane {

struct NotchGeometry {
    Display display;
    // Its top edge is the screen's.
    QRectF notch;
    bool hasNotch = false;

    explicit NotchGeometry(Display display);

    // On the screen under the pointer; without one where the housing is, then where the person works. Nothing
    // when there is no screen.
    static std::optional<NotchGeometry> current(const std::vector<Display>& displays,
                                                std::optional<QPointF> pointer);

    // The window for an island of at most this size: around the notch, or a little below the panel at the top
    // of the screen. Never beyond the screen.
    QRectF windowFrame(QSizeF maxSize) const;
    // Around the notch, where the pointer calls the island.
    QRectF callingArea() const { return notch.adjusted(-24, -4, 24, 4); }

    bool operator==(const NotchGeometry& other) const {
        return notch == other.notch && hasNotch == other.hasNotch && display.bounds == other.display.bounds
               && display.visible == other.display.visible;
    }

private:
    double panelHeight() const { return std::max(display.visible.top() - display.bounds.top(), 0.0); }
};

} // namespace orvane
