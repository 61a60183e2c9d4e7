// Runs commands in bubblewrap: separate kernel namespaces, no way to gain rights, nothing left afterwards.
#pragma once

#include "platform/Sandbox.h"

namespace orvane {

class BubblewrapSandbox : public Sandbox {
public:
    explicit BubblewrapSandbox(Processes& processes) : m_processes(processes) {}

    Task<Ended> run(Command command, SandboxRules rules, std::stop_token stop) override;

private:
    Processes& m_processes;
};

} // namespace orvane
