/*
 * Copies the id and bounds of the display that was found, so the result does not depend on the
 * local list.
 */
#include "phantom/PhantomContextTarget.h"

#include "platform/DisplayAt.h"

#include <algorithm>

namespace orvane {

std::optional<PhantomContextTarget> PhantomContextTarget::at(QPointF point, const Displays& displays) {
    auto all = displays.all();
    if (all.empty()) return {};
    auto* found = displayAt(all, point);
    if (!found) {
        auto main = std::ranges::find_if(all, &Display::main);
        // If no display is marked as main, the first one serves.
        found = main == all.end() ? &all.front() : &*main;
    }
    return PhantomContextTarget{.displayID = found->id, .displayBounds = found->bounds, .cursorPoint = point};
}

} // namespace orvane
