// The model's number for an element: the argument "element" of a tool.
#pragma once

#include "acting/ScreenAgentTools.h"

#include <limits>

namespace orvane {

// Nothing without a number; -1, which no element has, for one out of range.
inline std::optional<int> elementNumber(const JsonObject& arguments) {
    auto number = arguments["element"].intValue();
    if (!number) return {};
    return *number >= 0 && *number <= std::numeric_limits<int>::max() ? int(*number) : -1;
}

inline QString isGreyedOut(int number) {
    return "[" + QString::number(number)
           + "] is greyed out and takes nothing now. Something else in the window comes first, such as a "
             "choice to make or a field to fill.";
}

inline QString noElement(int number) {
    return "There is no element " + QString::number(number) + " on the last look. Call look_at_screen first.";
}

// If the model has not looked yet, the result shows the window, so that it can call again at once.
Task<ToolResult> noElement(int number, ScreenAgentTools::Services services, RequestScope scope);

} // namespace orvane
