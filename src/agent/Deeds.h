// What the tools of a request did: its answer is held against it, and its turn kept with it. Part of its request:
//
//     auto& deeds = scope->part<Deeds>();
#pragma once

#include "agent/HonestyFilter.h"

namespace orvane {

struct Deeds {
    // Every call that was made, with its result; those that were refused or declined too.
    std::vector<ToolRun> runs;
    HonestyFilter::Ledger ledger;
    // A tool began its work.
    bool began = false;

    void note(const ToolRun& run) {
        runs.push_back(run);
        ledger.note(run);
    }
};

} // namespace orvane
