// Every tool that the model may be offered, and the services of their families that live as long as the kernel: a new
// family is built here, and its tools get their place in `tools`. Main thread.
#pragma once

#include "documents/Documents.h"
#include "kernel/JobQueue.h"
#include "kernel/KernelServices.h"
#include "memory/MemoryStore.h"
#include "memory/RoutineBook.h"
#include "safety/AirGap.h"
#include "safety/PathPolicy.h"

namespace orvane {

class Toolbox {
public:
    // What the kernel itself needs too.
    struct Shared {
        const KernelServices& kernel;
        const PathPolicy& paths;
        AirGap& airGap;
        const LanguageMode& language;
        Documents& documents;
        MemoryStore& memory;
        RoutineBook& routines;
        JobQueue& jobs;
        // The steps of the last plan, for a routine.
        std::function<std::vector<QString>()> lastPlan;
    };

    explicit Toolbox(Shared shared) : m_shared(std::move(shared)) {}

    // In the order in which the model reads them.
    std::vector<Tool> tools();

private:
    const Shared m_shared;
};

} // namespace orvane
