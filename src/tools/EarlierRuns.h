// The tool runs of the earlier requests in the same conversation, for "no, at eight" and "did you close it?". Part of its
// request: `scope->part<EarlierRuns>()`.
#pragma once

#include "tools/Tool.h"

namespace orvane {

struct EarlierRuns {
    // One list for each request that called a tool, the latest last. Refused and declined calls too.
    std::vector<std::vector<ToolRun>> requests;

    void add(std::vector<ToolRun> runs);
    // For the model: one line for each of the latest runs that changed something, or should have.
    QString told(size_t most = 12) const;
};

} // namespace orvane
