// Runs each command in a process group of its own, without a shell, input or open files of Orvane's.
#pragma once

#include "platform/Processes.h"

#include <set>

namespace orvane {

class ProcessRunner : public Processes {
public:
    explicit ProcessRunner(Clock& clock) : m_clock(clock) {}
    // Kills all commands that still run.
    ~ProcessRunner() override;

    Task<Ended> run(Command command, std::stop_token stop) override;

private:
    Clock& m_clock;
    // Survives the runner for as long as one of its commands is still being read.
    std::shared_ptr<std::set<int>> m_groups = std::make_shared<std::set<int>>();
};

} // namespace orvane
