// Where the elements of GTK 4 apps stand, and those of all apps in a Wayland session. Such an app does not know where its
// windows are, and tells places relative to them; in a menu or another popup it takes the one from which that opened for its
// corner. The desktop knows better.
#pragma once

#include "platform/ElementTree.h"
#include "platform/linux/XServer.h"

namespace orvane {

class GtkPlaces {
public:
    // A window of the app as it tells it: its title, and its frame without the border that it may draw.
    GtkPlaces(const XServer& server, int pid, const QString& title, QRectF frame);

    // From what the app tells to pixels of the screen. `around` are the frames in which the element stands, the outermost
    // first, its own at the end.
    QRectF toPixels(const std::vector<QRectF>& around) const;

private:
    // In pixels, and as the app counts them.
    struct Popup {
        QPointF corner;
        QSizeF size;
    };
    QPointF m_corner;
    std::vector<Popup> m_popups;
    double m_scale = 1;
};

} // namespace orvane
