// What the tools did for the requests before this one, in the same conversation: "no, at eight" and "did you close it?" are
// about that. Part of its request: `scope->part<EarlierRuns>()`.
#pragma once

#include "tools/Tool.h"

namespace orvane {

struct EarlierRuns {
    // Of each request that called a tool, the latest last. Refused and declined calls too.
    std::vector<std::vector<ToolRun>> requests;

    void add(std::vector<ToolRun> runs);
    // For the model, a line for each of the latest that changed something, or was to.
    QString told(size_t most = 12) const;
};

} // namespace orvane
