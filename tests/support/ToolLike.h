// A tool with only a nature, for code that reads nothing else.
#pragma once

#include "tools/Tool.h"

namespace orvane {

inline ToolPointer toolLike(ToolNature nature) {
    return std::make_shared<const Tool>(Tool{.nature = std::move(nature)});
}

} // namespace orvane
