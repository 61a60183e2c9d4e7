// Runs one command that looks at the computer: every option and every file that it names is checked, and it runs
// in the sandbox or not at all.
#pragma once

#include "base/Worker.h"
#include "foundation/NetworkGate.h"
#include "system/ShellPolicy.h"
#include "tools/ToolCall.h"

namespace orvane {

class InspectionShell {
public:
    InspectionShell(const PathPolicy& paths, QString home, NetworkGate gate, Sandbox& sandbox)
        : m_paths(paths), m_home(std::move(home)), m_gate(std::move(gate)), m_sandbox(sandbox) {}

    // The words of a command that only looks; any other is refused, before a person is asked to approve it.
    static std::vector<QString> words(const ShellPolicy& policy, const QString& line);
    // Throws a ShellPolicy::Refusal before anything was started, and an Error when the sandbox does not work.
    Task<ToolResult> run(ShellPolicy policy, QString line, std::stop_token stop);

private:
    std::optional<QString> check(QString& argument, const QString& scratch) const;

    const PathPolicy& m_paths;
    QString m_home;
    NetworkGate m_gate;
    Sandbox& m_sandbox;
    Worker m_worker{"shell"};
};

} // namespace orvane
