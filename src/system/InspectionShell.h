// Runs one command that looks at the computer. Every option and file in it is checked. It runs in the sandbox or not at
// all.
#pragma once

#include "base/Worker.h"
#include "foundation/NetworkGate.h"
#include "system/ShellPolicy.h"
#include "tools/ToolCall.h"

namespace orvane {

class InspectionShell {
public:
    InspectionShell(const PathPolicy& paths, NetworkGate gate, Sandbox& sandbox)
        : m_paths(paths), m_gate(std::move(gate)), m_sandbox(sandbox) {}

    // Throws a ShellPolicy::Refusal for a command that would not run, so that nobody is asked to approve it.
    void check(const ShellPolicy& policy, const QString& line) const;
    // Throws a ShellPolicy::Refusal before anything starts, and an Error when the sandbox does not work.
    Task<ToolResult> run(ShellPolicy policy, QString line, std::stop_token stop);

private:
    struct Checked {
        QString name;
        std::vector<QString> arguments;
        // The files and folders among the arguments.
        std::vector<QString> named;
    };
    Checked checked(const ShellPolicy& policy, const QString& line, const QString& scratch) const;
    std::optional<QString> checkFile(QString& argument, const QString& scratch) const;

    const PathPolicy& m_paths;
    NetworkGate m_gate;
    Sandbox& m_sandbox;
    Worker m_worker{"shell"};
};

} // namespace orvane
