// Finds the screen positions of elements in GTK 4 apps, and in all apps of a Wayland session. Such an app does not know where
// its windows are, and reports positions relative to them; in a menu or another popup, relative to the window that opened it.
#pragma once

#include "platform/ElementTree.h"
#include "platform/linux/XServer.h"

namespace orvane {

class GtkPlaces {
public:
    // A window as the app reports it: its title, and its frame without the border that it may draw.
    GtkPlaces(const XServer& server, int pid, const QString& title, QRectF frame);

    // Converts the app's positions to pixels of the screen. `around` are the frames around the element, the outermost first,
    // and its own at the end.
    QRectF toPixels(const std::vector<QRectF>& around) const;

private:
    // The corner is in pixels, the size in the app's units.
    struct Popup {
        QPointF corner;
        QSizeF size;
    };
    QPointF m_corner;
    std::vector<Popup> m_popups;
    double m_scale = 1;
};

} // namespace orvane
