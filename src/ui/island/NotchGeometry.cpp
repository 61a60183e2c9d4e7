/*
 * Picks the screen for the island and derives the notch, real or imaginary, from which the
 * island's window is placed. `current` chooses a display and the constructor computes the notch
 * from it once. `windowFrame` only reads these values, so a change of screens needs a new object.
 */
#include "ui/island/NotchGeometry.h"

#include "platform/DisplayAt.h"

#include <algorithm>

namespace orvane {

NotchGeometry::NotchGeometry(Display where) : display(std::move(where)), hasNotch(display.notch.has_value()) {
    const QRectF& screen = display.bounds;
    if (hasNotch) {
        notch = QRectF(display.notch->left(), screen.top(), std::max(display.notch->width(), 120.0),
                       display.notch->height());
    } else {
        // A screen 400 wide gets 140, one 1440 wide the upper limit of 190.
        double width = std::clamp(screen.width() * 0.35, 120.0, 190.0);
        notch = QRectF(screen.center().x() - width / 2, screen.top(), width, std::max(panelHeight(), 24.0));
    }
}

std::optional<NotchGeometry> NotchGeometry::current(const std::vector<Display>& displays,
                                                    std::optional<QPointF> pointer) {
    if (displays.empty()) return std::nullopt;
    auto first = [&](auto condition) { return std::find_if(displays.begin(), displays.end(), condition); };
    auto found = displays.end();
    // The offset from the first element turns the pointer into an iterator, so `displayAt` has to
    // point into this same vector.
    if (auto* under = pointer ? displayAt(displays, *pointer) : nullptr)
        found = displays.begin() + (under - displays.data());
    if (found == displays.end())
        found = first([](const Display& display) { return display.notch.has_value(); });
    if (found == displays.end()) found = first([](const Display& display) { return display.main; });
    return NotchGeometry(found == displays.end() ? displays.front() : *found);
}

QRectF NotchGeometry::windowFrame(QSizeF maxSize) const {
    const QRectF& screen = display.bounds;
    double gap = hasNotch ? 0 : panelHeight() + 8;
    double width = std::min(screen.width(), maxSize.width());
    double height = std::min(std::max(screen.height() - gap, 1.0), maxSize.height());
    // `width` is at most that of the screen, so the lower limit never exceeds the upper one, as
    // `std::clamp` requires.
    double left = std::clamp(notch.center().x() - width / 2, screen.left(), screen.right() - width);
    return QRectF(left, screen.top() + gap, width, height);
}

} // namespace orvane
