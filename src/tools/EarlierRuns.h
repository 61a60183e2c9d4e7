// What the tools did for the requests before this one, in the same conversation: "no, at eight" and "did you close it?" are
// about that. Part of its request:
//
//     const auto* alarm = scope->part<EarlierRuns>().latest("set_alarm");
#pragma once

#include "tools/Tool.h"

namespace orvane {

struct EarlierRuns {
    // Of each request that called a tool, the latest last. Refused and declined calls too.
    std::vector<std::vector<ToolRun>> requests;
    // Nothing is left out: what does not stand here was not done.
    bool isWhole = true;

    void add(std::vector<ToolRun> runs);
    // The last call of this tool that succeeded.
    const ToolRun* latest(const QString& tool) const;
    // For the model, a line for each of the latest that changed something, or was to.
    QString told(size_t most = 12) const;
};

} // namespace orvane
