// What the inspection shell may run: a few commands that look and change nothing. A command line is split into
// words here and never sees a shell.
#pragma once

#include "base/Settings.h"
#include "platform/Sandbox.h"
#include "safety/PathPolicy.h"

#include <set>

namespace orvane {

struct ShellPolicy {
    // Its description is for the model.
    class Refusal : public Error {
    public:
        explicit Refusal(const QString& reason) : Error("shell", 0, reason) {}
    };

    static constexpr auto developerSetting = "orvane.shell.developer";

    std::set<QString> allowedExecutables;
    Duration timeout;
    // Characters of output that are given back.
    qsizetype outputLimit;

    static const ShellPolicy& standard();
    // With git, python3 and the like, for people who switched it on.
    static const ShellPolicy& developer();
    static const std::set<QString>& developerExecutables();
    // As the settings say; the standard one in sealed mode.
    static ShellPolicy configured(const Settings& settings);

    // The words of a command line. Quotation marks hold words together; there is no other syntax, and what would
    // mean something to a shell is refused.
    static std::vector<QString> split(const QString& line);
    // In the folders of the system; the person's own PATH does not count.
    static std::optional<QString> locate(const QString& executable);

    // What a command may reach; `scratch` is the canonical path of its own folder. Developers' tools may also
    // write where programs keep temporary files.
    static SandboxRules sandboxRules(const PathPolicy& paths, const QString& scratch, bool allowTempWrites);
    // The same rules, for a system whose sandbox reads them as text.
    static QString sandboxProfile(SandboxRules rules, const QString& home);

    bool operator==(const ShellPolicy&) const = default;
};

} // namespace orvane
