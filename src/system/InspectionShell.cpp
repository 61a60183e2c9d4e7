#include "system/InspectionShell.h"

#include "base/Files.h"
#include "base/Text.h"
#include "foundation/PathCanonicalizer.h"
#include "safety/PrivateFiles.h"
#include "system/ShellOptions.h"

#include <QDir>
#include <QFile>
#include <QUuid>

#include <algorithm>

namespace orvane {

namespace {

const std::set<QString> nonFileExecutables{"echo", "date", "uname", "whoami", "pwd", "basename", "dirname"};

// Where an argument may name a file: at its start, after "--option=" or after "-o". Absent for a plain option.
std::optional<qsizetype> fileStart(const QString& argument) {
    if (!argument.startsWith('-')) return 0;
    if (auto equals = argument.indexOf('='); equals >= 0) return equals + 1;
    if (argument.startsWith("--") || argument.size() < 3) return {};
    auto value = argument.mid(2);
    return QString("/~.").contains(value.front()) || value.contains('/') ? std::optional<qsizetype>(2)
                                                                         : std::nullopt;
}

bool looksLikePath(const QString& text) {
    return text.startsWith('/') || text.startsWith('~') || text.contains('/');
}

// Commands that open the files in a folder without naming them.
bool readsFolders(const QString& executable) {
    return executable == "grep" || executable == "diff"
           || ShellPolicy::developerExecutables().contains(executable);
}

QString scratchPath() {
    return PathCanonicalizer::canonical(QDir::tempPath()) + "/orvane-shell-"
           + QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
}

// A command complains about files that the sandbox hides, and fails although it has read the rest. Removes these complaints
// and returns their number. Returns 0 if there are others too.
qsizetype takeHidden(QString& output, const QString& name, const std::vector<QString>& blocked) {
    auto lines = output.split('\n');
    // Some versions put their folder before their name.
    auto isComplaint = [&](const QString& line) {
        return line.section(": ", 0, 0).section('/', -1) == name && line.contains(": ");
    };
    auto isHidden = [&](const QString& line) {
        return isComplaint(line)
               && std::ranges::any_of(blocked, [&](const QString& path) { return line.contains(path); });
    };
    auto hidden = std::ranges::count_if(lines, isHidden);
    if (hidden == 0 || hidden < std::ranges::count_if(lines, isComplaint)) return 0;
    lines.removeIf(isHidden);
    output = lines.join('\n');
    return hidden;
}

// The command's own folder. It is empty here: what the command writes stays in the sandbox's memory.
struct ScratchFolder {
    QString path = scratchPath();
    ScratchFolder() { Files::makeFolder(path); }
    ScratchFolder(const ScratchFolder&) = delete;
    ~ScratchFolder() { Files::remove(path); }
};

} // namespace

// Replaces a path in the argument by the checked one, and returns it. Relative paths start in the command's own folder,
// where nothing needs protection.
std::optional<QString> InspectionShell::checkFile(QString& argument, const QString& scratch) const {
    auto start = fileStart(argument);
    auto path = start ? argument.mid(*start) : QString();
    if (!looksLikePath(path)) return {};
    if (!path.startsWith('/') && !path.startsWith('~')) {
        path = QDir::cleanPath(scratch + "/" + path);
        if (PathCanonicalizer::isInside(path, scratch)) return {};
    }
    try {
        auto canonical = m_paths.check(path, PathPolicy::Operation::read);
        argument = argument.first(*start) + canonical;
        return canonical;
    } catch (const PathPolicy::Refusal& refusal) {
        throw ShellPolicy::Refusal(refusal.description);
    }
}

InspectionShell::Checked InspectionShell::checked(const ShellPolicy& policy, const QString& line,
                                                  const QString& scratch) const {
    Checked command{.arguments = ShellPolicy::split(line)};
    auto& [name, arguments, named] = command;
    if (arguments.empty()) throw ShellPolicy::Refusal("The command was empty.");
    name = arguments.front();
    arguments.erase(arguments.begin());

    if (!policy.allowedExecutables.contains(name)) {
        std::vector<QString> allowed(policy.allowedExecutables.begin(), policy.allowedExecutables.end());
        throw ShellPolicy::Refusal(
            name + " is not on the list of permitted commands: " + Text::joined(allowed, ", "));
    }
    if (auto refusal = ShellOptions::refusal(name, arguments))
        throw ShellPolicy::Refusal(*refusal + ", and this tool only looks.");
    if (nonFileExecutables.contains(name)) return command;
    for (size_t i = 0; i < arguments.size(); ++i) {
        if (ShellOptions::isText(name, arguments, i)) continue;
        if (auto path = checkFile(arguments[i], scratch)) named.push_back(*path);
    }
    return command;
}

void InspectionShell::check(const ShellPolicy& policy, const QString& line) const {
    checked(policy, line, scratchPath());
}

Task<ToolResult> InspectionShell::run(ShellPolicy policy, QString line, std::stop_token stop) {
    ScratchFolder scratch;
    auto [name, arguments, named] = checked(policy, line, scratch.path);
    bool isDeveloperTool = ShellPolicy::developerExecutables().contains(name);
    if (isDeveloperTool) {
        bool permitted = co_await m_gate.permits("run_shell (" + name + ")");
        if (!permitted) throw ShellPolicy::Refusal(AirGapError("developer command " + name).description);
    }
    auto program = ShellPolicy::locate(name);
    if (!program) throw ShellPolicy::Refusal(name + " is not installed.");

    auto rules = ShellPolicy::sandboxRules(m_paths, scratch.path, isDeveloperTool);
    // A command that only looks may read only what it names.
    if (!isDeveloperTool) rules.readable = named;
    if (name == "df") {
        // df opens no file and only reports the disks that it sees. The sandbox's own disks are left out.
        rules.readable = {"/"};
        rules.blocked.clear();
        if (named.empty()) arguments.insert(arguments.begin(), {"-xtmpfs", "-xdevtmpfs"});
    }
    if (readsFolders(name)) {
        auto search = [folders = rules.readable, stop] { return PrivateFiles::below(folders, stop); };
        auto found = co_await m_worker.run(search, stop);
        rules.blocked.insert(rules.blocked.end(), found.secrets.begin(), found.secrets.end());
        if (!isDeveloperTool) rules.blocked.insert(rules.blocked.end(), found.git.begin(), found.git.end());
        rules.replaced = found.gitSettings;
    }

    Command command{.program = *program,
                    .arguments = arguments,
                    .environment = plainEnvironment(scratch.path),
                    .folder = scratch.path,
                    .timeLimit = policy.timeout,
                    .outputLimit = std::max<qint64>(4 * policy.outputLimit + 4096, 131'072)};
    auto ended = co_await m_sandbox.run(command, rules, stop);

    auto output = QString::fromUtf8(ended.output);
    auto hidden = isDeveloperTool ? 0 : takeHidden(output, name, rules.blocked);
    if (Text::isLongerThan(output, policy.outputLimit)) {
        output = Text::first(output, policy.outputLimit) + "\n… truncated at "
                 + QString::number(policy.outputLimit) + " characters";
    }
    if (output.isEmpty()) output = "(no output)";
    if (hidden > 0) output += "\n(Left out, for Orvane may not look there: " + QString::number(hidden) + ".)";
    if (ended.succeeded() || (hidden > 0 && !ended.timedOut)) {
        auto result = ToolResult::ok(output);
        if (!isDeveloperTool) result.deeds = {Deed::looking};
        co_return result;
    }
    co_return ToolResult::failed("Exited with status " + QString::number(ended.status) + ":\n" + output);
}

} // namespace orvane
