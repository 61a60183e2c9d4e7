// Where the island is: on which screen, around which notch. Screens without a camera housing get an imaginary notch, so
// that the island looks and moves alike everywhere. Only around a real one does the resting pointer bring it out. Points are
// global, y down.
#pragma once

#include "platform/Displays.h"

namespace orvane {

struct NotchGeometry {
    Display display;
    // Its top edge is that of the screen.
    QRectF notch;
    bool hasNotch = false;

    explicit NotchGeometry(Display display);

    // The screen under the pointer, else the one with a camera housing, else the main one. Nothing without a screen.
    static std::optional<NotchGeometry> current(const std::vector<Display>& displays,
                                                std::optional<QPointF> pointer);

    // The window for an island of at most this size: around the notch, or a little below the panel at the top
    // of the screen. Never beyond the screen.
    QRectF windowFrame(QSizeF maxSize) const;
    // The area around the notch in which the pointer brings out the island.
    QRectF callingArea() const { return notch.adjusted(-24, -4, 24, 4); }

    bool operator==(const NotchGeometry& other) const {
        return notch == other.notch && hasNotch == other.hasNotch && display.bounds == other.display.bounds
               && display.visible == other.display.visible;
    }

private:
    double panelHeight() const { return std::max(display.visible.top() - display.bounds.top(), 0.0); }
};

} // namespace orvane
