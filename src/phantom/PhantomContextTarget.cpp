#include "phantom/PhantomContextTarget.h"

#include <algorithm>

namespace orvane {

std::optional<PhantomContextTarget> PhantomContextTarget::at(QPointF point, const Displays& displays) {
    auto all = displays.all();
    auto found = std::find_if(all.begin(), all.end(),
                              [&](const Display& display) { return display.bounds.contains(point); });
    if (found == all.end())
        found = std::find_if(all.begin(), all.end(), [](auto& display) { return display.main; });
    if (found == all.end()) found = all.begin();
    if (found == all.end()) return {};
    return PhantomContextTarget{.displayID = found->id, .displayBounds = found->bounds, .cursorPoint = point};
}

} // namespace orvane
