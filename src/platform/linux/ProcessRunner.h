// Starts commands by themselves: no shell, no input, no open file of ours, a process group each.
#pragma once

#include "platform/Processes.h"

#include <set>

namespace orvane {

class ProcessRunner : public Processes {
public:
    explicit ProcessRunner(Clock& clock) : m_clock(clock) {}
    // Ends what still runs.
    ~ProcessRunner() override;

    Task<Ended> run(Command command, std::stop_token stop) override;

private:
    Clock& m_clock;
    // Survives the runner for as long as one of its commands is still being read.
    std::shared_ptr<std::set<int>> m_groups = std::make_shared<std::set<int>>();
};

} // namespace orvane
