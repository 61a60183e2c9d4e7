// What the tools of a request did. The answer is checked against it, and the turn is stored with it. Part of its request:
//
//     auto& deeds = scope->part<Deeds>();
#pragma once

#include "agent/HonestyFilter.h"

namespace orvane {

struct Deeds {
    // Every call with its result, including refused and declined calls.
    std::vector<ToolRun> runs;
    HonestyFilter::Ledger ledger;
    // At least one tool started to work.
    bool began = false;

    void note(const ToolRun& run) {
        runs.push_back(run);
        ledger.note(run);
    }
};

} // namespace orvane
