#include "platform/linux/GtkPlaces.h"

#include <algorithm>
#include <cmath>

namespace orvane {

GtkPlaces::GtkPlaces(const XServer& server, int pid, const QString& title, QRectF frame) {
    auto windows = server.windows();
    std::erase_if(windows, [&](const XWindow& window) { return window.pid != pid; });
    auto fits = [&](const XWindow& window) {
        // The window is no smaller than its contents. Prefers the same title, then the closest size.
        auto more = window.pixels.width() - frame.width() + window.pixels.height() - frame.height();
        return std::pair(window.title != title, more < 0 ? 1e9 : more);
    };
    auto window = std::ranges::min_element(windows, {}, fits);
    if (window == windows.end()) return;

    auto pixels = QRectF(window->pixels);
    // On a high-density screen the app counts in larger units.
    if (frame.width() > 0) m_scale = std::max(1.0, std::floor(pixels.width() / frame.width()));
    if (window->pixelsPerUnit > 0) m_scale = window->pixelsPerUnit;
    // Where the window manager draws no shadows, the app has a border for resizing, equally wide on all sides.
    auto border = (pixels.size() - frame.size() * m_scale) / 2;
    m_corner = pixels.topLeft() + QPointF(border.width(), border.height()) - frame.topLeft() * m_scale;
    for (const auto& popup : server.popups()) {
        if (popup.pid == pid)
            m_popups.push_back({QPointF(popup.pixels.topLeft()), QSizeF(popup.pixels.size()) / m_scale});
    }
}

QRectF GtkPlaces::toPixels(const std::vector<QRectF>& around) const {
    auto corner = m_corner;
    for (const auto& frame : around) {
        auto popup = std::ranges::find(m_popups, frame.size(), &Popup::size);
        if (popup == m_popups.end()) continue;
        corner = popup->corner - frame.topLeft() * m_scale;
        // An inner frame of the same size only fills this popup.
        break;
    }
    const auto& own = around.back();
    return {corner + own.topLeft() * m_scale, own.size() * m_scale};
}

} // namespace orvane
