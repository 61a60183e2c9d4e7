/*
 * Assembles the tools that look at this computer: time, clipboard, front app, open windows,
 * battery, system figures, files, apps and the inspection shell. Each tool made here pairs a
 * description with a closure that calls a helper from the top and returns its task. The helpers
 * read the state when the tool runs, not when it is built. Several closures keep references to
 * services such as the clock, so these must outlive the tools. The shell differs in having two
 * stages: a check in prepare, then the run.
 */
#include "system/SystemTools.h"

#include "base/Text.h"
#include "platform/Apps.h"
#include "platform/Clipboard.h"
#include "platform/Memory.h"
#include "platform/Power.h"
#include "platform/SystemInfo.h"
#include "screen/WorkingApp.h"
#include "screen/Workspace.h"
#include "system/AppTools.h"
#include "system/InspectionShell.h"
#include "tools/Leaving.h"
#include "tools/TaskPlan.h"

#include <QLocale>

namespace orvane {

namespace {

// Turns a text that is already known into a task, so that simple closures need not be coroutines
// themselves. The text is taken by value and lives in the coroutine.
Task<ToolResult> answer(QString text) { co_return ToolResult::ok(text); }

Task<ToolResult> readText(Clipboard& clipboard) {
    auto text = co_await clipboard.text();
    // An empty result could look to the model like a failure, so an empty clipboard is put into
    // words.
    co_return ToolResult::ok(text.isEmpty() ? "The clipboard is empty." : text);
}

Task<ToolResult> listOpen(Platform computer, const FocusMemory& focus,
                          std::function<Task<std::vector<QString>>(RequestScope)> browserTabs,
                          RequestScope scope) {
    std::vector<QString> tabs;
    // Calling an empty std::function throws, so without a source of tabs the list stays empty and
    // the windows are still described.
    if (browserTabs) tabs = co_await browserTabs(scope);
    auto text = Workspace::describe(computer, WorkingApp::of(scope, computer.apps, focus), tabs);
    auto place = L10n::text(L10n::Key::openTitles, scope->part<TaskPlan>().language);
    // Hands the titles to Leaving together with their source, named in the language of the
    // request's plan. It gets the description itself, not the sentence that replaces an empty one.
    Leaving::note({place, Leaving::Source::Kind::titles}, text, scope);
    co_return ToolResult::ok(text.isEmpty() ? "No open windows or tabs could be inspected." : text);
}

QString describe(const std::optional<Battery>& battery) {
    if (!battery) return "This computer has no battery.";
    // Multiplying first matters for whole numbers: a charge of 45 out of 60 gives 4500 / 60 = 75,
    // while 45 / 60 would be 0. A full capacity of 0 gives 0% and no division by zero.
    int percent = battery->full > 0 ? int(battery->charge * 100 / battery->full) : 0;
    return QString::number(percent) + "%, " + (battery->charging ? "charging" : "on battery");
}

QString stats(const Platform& computer, const QString& home) {
    // Counts 2^30 bytes to the gigabyte and rounds to a whole number, so 17,179,869,184 bytes read
    // "16 GB".
    auto gigabytes = [](qint64 bytes) { return QString::number(double(bytes) / (1 << 30), 'f', 0) + " GB"; };
    // In the order of SystemInfo::ThermalState.
    static const char* const states[] = {"nominal", "fair", "serious", "critical", "unknown"};
    // The thermal state is used as an index without a range check, so a value added to that enum
    // needs its word in the table above. Uptime is rounded down: 119 minutes are 1 hour.
    std::vector<QString> lines{
        "Memory: " + gigabytes(computer.memory.physicalBytes()),
        QString("Thermal state: ") + states[size_t(computer.system.thermalState())],
        "Uptime: " + QString::number(std::chrono::floor<std::chrono::hours>(computer.system.uptime()).count())
            + " hours"};
    // The line is left out when the free space is unknown, rather than showing a false 0.
    if (auto free = computer.system.freeSpace(home)) lines.push_back("Free disk: " + gigabytes(*free));
    return Text::joined(lines, "\n");
}

Task<ToolResult> runCommand(std::shared_ptr<InspectionShell> shell, ShellPolicy policy,
                            std::optional<QString> line, std::stop_token stop) {
    // A missing command is reported here, because prepareCommand lets it pass.
    if (!line) co_return ToolResult::failed("command is required");
    try {
        // Awaiting inside the try block is what lets the handlers below catch errors from the run.
        // Returning the task unawaited would let them escape.
        co_return co_await shell->run(policy, *line, stop);
    } catch (const ShellPolicy::Refusal& refusal) {
        co_return ToolResult::failed(refusal.description);
    } catch (const Error& error) {
        co_return ToolResult::failed("Command failed: " + error.description);
    }
}

// Many requests need the time or the app in front. Asking for them finishes no step of a plan.
ToolNature checking() {
    return {.alwaysShown = true, .changesSomething = false, .isAction = false, .title = L10n::Key::stepCheck};
}

// For figures about the machine. Unlike checking, it names a need and does not ask to be always
// shown.
ToolNature measuring() {
    return {.needs = {Need::system}, .changesSomething = false, .title = L10n::Key::stepCheck};
}

// Checks the command before it is run, so a refused line is turned down at this stage with its
// reason. The arguments go on unchanged. Errors other than a Refusal are not caught here.
Task<Tool::Preparation> prepareCommand(std::shared_ptr<InspectionShell> shell, ShellPolicy policy,
                                       JsonObject arguments) {
    try {
        if (auto line = arguments["command"].stringValue()) shell->check(policy, *line);
    } catch (const ShellPolicy::Refusal& refusal) {
        co_return Tool::Preparation::refused(refusal.description);
    }
    co_return Tool::Preparation::ready(arguments);
}

// The desktop's format, if Orvane speaks its language. Answers are compared with tool results, so both must write digits
// alike.
QLocale languageOfAnswers() {
    auto desktop = QLocale::system();
    bool isSpoken = desktop.language() == QLocale::English || desktop.language() == QLocale::Vietnamese
                    || desktop.language() == QLocale::C;
    return isSpoken ? desktop : QLocale(QLocale::English);
}

} // namespace

std::vector<Tool> SystemTools::all(const SystemServices& services) {
    const auto& computer = services.computer;
    std::vector<Tool> tools{currentTime(services.clock),
                            readClipboard(computer),
                            frontmostApplication(services.focus),
                            listOpenWindows(computer, services.focus, services.browserTabs),
                            batteryStatus(computer),
                            systemStats(computer, services.folders.home)};
    // The file tools share this one object, and the shared pointer lets them hold it after this
    // function returns.
    auto files = std::make_shared<FileTools>(services.paths, services.folders, services.reading);
    for (auto& tool : FileTools::all(files)) tools.push_back(std::move(tool));
    tools.push_back(AppTools::openApplication(computer, services.clock));
    tools.push_back(AppTools::closeApplication(computer, services.clock, services.focus));
    // Without a function that supplies a policy there is no shell tool at all.
    if (services.shellPolicy) tools.push_back(runShell(services));
    return tools;
}

// The clock is captured by reference and asked again at each call, so the tool itself holds no
// time.
Tool SystemTools::currentTime(const Clock& clock) {
    return {.name = "get_time",
            .description = "The current local date and time",
            .run =
                [&clock](JsonObject, RequestScope) {
                    // Some desktops write a narrow space before "AM", which small models do not know.
                    auto now = languageOfAnswers().toString(clock.localNow(), QLocale::LongFormat);
                    return answer(now.replace(QChar(0x202f), ' '));
                },
            .nature = checking()};
}

// Marked as private and sensitive, since a clipboard can hold anything the person last copied,
// passwords included.
Tool SystemTools::readClipboard(Platform computer) {
    return {
        .name = "read_clipboard",
        .description = "The text currently on the clipboard",
        .tier = SecurityTier::sensitive,
        .run = [&clipboard = computer.clipboard](JsonObject, RequestScope) { return readText(clipboard); },
        .nature = {.alwaysShown = true,
                   .changesSomething = false,
                   .isAction = false,
                   .readsForAnswer = true,
                   .taints = true,
                   .readsOwnWords = true,
                   .isPrivate = true,
                   .title = L10n::Key::stepCheck,
                   .asks = L10n::Key::stepClipboard}};
}

Tool SystemTools::frontmostApplication(const FocusMemory& focus) {
    return {.name = "get_active_app",
            .description = "The name of the application currently in front",
            .run =
                [&focus](JsonObject, RequestScope) {
                    // The person asks in our own window, and means the app that was in front before.
                    auto name = focus.target().value_or(App()).name;
                    return answer(name.isEmpty() ? "Nothing appears to be frontmost." : name);
                },
            .nature = checking()};
}

// The function for tabs is copied into the closure and may be empty; listOpen checks that.
Tool SystemTools::listOpenWindows(Platform computer, const FocusMemory& focus,
                                  std::function<Task<std::vector<QString>>(RequestScope)> browserTabs) {
    return {
        .name = "list_open_windows",
        .description =
            "Lists open apps, their active window titles, and open browser tabs marked as [ACTIVE], "
            "[SHOWN], [BG], or [BUSY] so you can reuse existing pages instead of opening duplicates.",
        .run = [computer, &focus, browserTabs](
                   JsonObject, RequestScope scope) { return listOpen(computer, focus, browserTabs, scope); },
        .nature = {
            .alwaysShown = true, .changesSomething = false, .taints = true, .title = L10n::Key::stepCheck}};
}

// The battery is read inside the closure, so each call reports its present state.
Tool SystemTools::batteryStatus(Platform computer) {
    return {.name = "get_battery",
            .description = "Battery percentage and whether it is charging",
            .run = [&power = computer.power](JsonObject,
                                             RequestScope) { return answer(describe(power.battery())); },
            .nature = measuring()};
}

Tool SystemTools::systemStats(Platform computer, QString home) {
    return {.name = "get_system_stats",
            .description = "Memory, thermal state, uptime and free disk space",
            .run = [computer, home](JsonObject, RequestScope) { return answer(stats(computer, home)); },
            .nature = measuring()};
}

// Both closures share one InspectionShell and copy the function that supplies the policy. They
// keep nothing of the services object itself, which may be gone when the tool runs.
Tool SystemTools::runShell(const SystemServices& services) {
    auto shell = std::make_shared<InspectionShell>(services.paths, services.gate, services.computer.sandbox);
    // The timeout below is built on the developer policy because its limit is the longer one: 120
    // + 10 = 130 seconds also covers the standard 30.
    return {
        .name = "run_shell",
        .description =
            "Runs one inspection command (ls, cat, grep, find, wc, …) without a shell and returns its "
            "output",
        .parameters = {{"command", JsonSchema::string("The command line")}},
        .tier = SecurityTier::dangerous,
        // Each command has its policy's time limit, and returns its output so far. This limit is only for the rest.
        .timeout = ShellPolicy::developer().timeout + 10s,
        .prepare =
            [shell, policy = services.shellPolicy](JsonObject arguments, RequestScope) {
                // Asks for the policy at this moment, so a changed setting applies to the next
                // command without building the tool again.
                return prepareCommand(shell, policy(), std::move(arguments));
            },
        .run =
            [shell, policy = services.shellPolicy](JsonObject arguments, RequestScope scope) {
                // Asks for the policy once more and does not reuse the one from prepare, so a
                // setting changed while the person was deciding already counts.
                return runCommand(shell, policy(), arguments["command"].stringValue(), scope.stop);
            },
        .nature = {.needs = {Need::system, Need::code},
                   .taints = true,
                   .isPrivate = true,
                   .title = L10n::Key::stepShell,
                   .asks = L10n::Key::uiWillRunCommand,
                   .carriesOutInstructions = true,
                   .runsCommand = true}};
}

} // namespace orvane
