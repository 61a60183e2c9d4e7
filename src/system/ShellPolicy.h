// What the inspection shell may run: a few commands that change nothing. The command line is split into words here and
// never reaches a shell.
#pragma once

#include "base/Settings.h"
#include "platform/Sandbox.h"
#include "safety/PathPolicy.h"

#include <set>

namespace orvane {

struct ShellPolicy {
    // The description is for the model.
    class Refusal : public Error {
    public:
        explicit Refusal(const QString& reason) : Error("shell", 0, reason) {}
    };

    static constexpr auto developerSetting = "orvane.shell.developer";

    std::set<QString> allowedExecutables;
    Duration timeout;
    // The longest output that is returned, in characters.
    qsizetype outputLimit;

    static const ShellPolicy& standard();
    // Also allows git, python3 and the like, for people who switched it on.
    static const ShellPolicy& developer();
    static const std::set<QString>& developerExecutables();
    // Follows the settings, but is the standard policy in sealed mode.
    static ShellPolicy configured(const Settings& settings);

    // The words of a command line. Quotation marks hold words together. All other shell syntax is refused.
    static std::vector<QString> split(const QString& line);
    // Searches only the system's folders, not the person's PATH.
    static std::optional<QString> locate(const QString& executable);

    // What a command may access. `scratch` is the canonical path of its own folder. Developers' tools may also write to the
    // folder for temporary files.
    static SandboxRules sandboxRules(const PathPolicy& paths, const QString& scratch, bool allowTempWrites);
    // The same rules, for a system whose sandbox reads them as text.
    static QString sandboxProfile(SandboxRules rules, const QString& home);

    bool operator==(const ShellPolicy&) const = default;
};

} // namespace orvane
