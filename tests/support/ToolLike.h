// A tool that has only its nature, for what reads no more of it.
#pragma once

#include "tools/Tool.h"

namespace orvane {

inline ToolPointer toolLike(ToolNature nature) {
    return std::make_shared<const Tool>(Tool{.nature = std::move(nature)});
}

} // namespace orvane
