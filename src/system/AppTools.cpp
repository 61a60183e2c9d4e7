#include "system/AppTools.h"

#include "base/Phrases.h"
#include "base/Text.h"
#include "platform/Windows.h"
#include "screen/AppFinder.h"
#include "screen/ScreenTask.h"
#include "screen/WorkingApp.h"
#include "tools/StepTexts.h"
#include "tools/TaskPlan.h"
#include "tools/With.h"

#include <QFileInfo>

#include <algorithm>

namespace orvane {

namespace {

bool hasWindow(const Platform& computer, const App& app) {
    return std::ranges::count(computer.windows.all(), app.pid, &Window::pid) > 0;
}

// Tests a condition until it holds, with pauses between. No stop ends this early: an app that starts or quits needs its
// time anyway.
Task<bool> comesTrue(std::function<bool()> condition, Clock& clock, int tests, Duration pause) {
    for (int test = 0; test < tests; ++test) {
        if (condition()) co_return true;
        co_await clock.sleep(pause);
    }
    co_return condition();
}

QString quoted(const QString& text) { return "\"" + text + "\""; }

// ---- Opening

// Lists the installed apps, because a model may use a name from another system, or the purpose of an app.
QString noSuchApp(const Platform& computer, const QString& name) {
    constexpr size_t mostNames = 60;
    std::vector<QString> names;
    for (const auto& app : computer.apps.installed()) {
        if (names.size() < mostNames && !std::ranges::count(names, app.name)) names.push_back(app.name);
    }
    auto text = "No application called " + quoted(name) + ".";
    if (!QFileInfo(name).suffix().isEmpty())
        text += " A file is opened in the file manager: open that, click the file, then press_key return.";
    return names.empty() ? text : text + " Installed: " + Text::joined(names, ", ") + ".";
}

void workIn(const App& app, const RequestScope& scope) {
    auto& working = scope->part<WorkingApp>();
    if (working.app != app) working = {.app = app};
    working.wasOnlyOpened = true;
}

// Several programs may share a process that counts as one app, as in LibreOffice: its window "Costs - LibreOffice Calc" is
// brought to the front. Absent when the program has no window.
std::optional<App> sharing(const Platform& computer, const InstalledApp& program, const RequestScope& scope) {
    auto& ownWindow = scope->part<WorkingApp>().window;
    auto windows = computer.windows.all();
    // The window that was opened for the request goes before others of the program.
    std::ranges::stable_partition(windows, [&](const Window& one) { return one.id == ownWindow; });
    auto own = std::ranges::find_if(
        windows, [&](const Window& one) { return one.title.endsWith(" - " + program.name); });
    auto apps = computer.apps.running();
    auto app = own == windows.end() ? apps.end() : std::ranges::find(apps, own->pid, &App::pid);
    if (app == apps.end()) return {};
    if (own->id != ownWindow) scope->part<ScreenTask>().ownWindow.reset();
    ownWindow = own->id;
    computer.apps.activate(*app, own->id);
    app->name = program.name;
    return *app;
}

Task<Tool::Preparation> prepareOpening(Platform computer, JsonObject arguments, RequestScope scope) {
    auto name = arguments["name"].stringValue();
    auto app = name ? AppFinder::running(computer.apps, *name) : std::nullopt;
    auto installed = name && !app ? AppFinder::installed(computer.apps, *name) : std::nullopt;
    // The person is not asked about an app that cannot be opened.
    if (name && !app && !installed) co_return Tool::Preparation::refused(noSuchApp(computer, *name));
    if (installed) app = sharing(computer, *installed, scope);
    // An app that runs without a window must still be opened.
    if (!app || !hasWindow(computer, *app)) co_return Tool::Preparation::ready(arguments);
    workIn(*app, scope);
    scope->part<TaskPlan>().noteAlreadyDone();
    co_return Tool::Preparation::soAlready("DONE — " + app->name + " was already open; Orvane now works in "
                                           + app->name
                                           + ". This is not an error. Go on with look_at_screen to see it.");
}

// Starts the app and waits for its window. The request then works in this app.
Task<> startAndWait(Platform computer, Clock& clock, InstalledApp wanted, int tests, RequestScope scope) {
    auto before = computer.windows.all();
    auto app = co_await computer.apps.launch(wanted);
    auto shows = [&] {
        auto added = computer.windows.all();
        std::erase_if(added,
                      [&](const Window& one) { return std::ranges::count(before, one.id, &Window::id); });
        if (added.empty()) return false;
        for (const auto& other : computer.apps.running()) {
            if (!std::ranges::count(added, other.pid, &Window::pid)) continue;
            // A launcher hands over to another process of the app, which may have another name.
            if (other != app && other.id != wanted.id && computer.apps.isRunning(app)) continue;
            app = other;
            return true;
        }
        return false;
    };
    bool shown = co_await comesTrue(shows, clock, tests, 150ms);
    if (!shown && !computer.apps.isRunning(app)) {
        auto running = computer.apps.running();
        auto successor = std::ranges::find(running, wanted.id, &App::id);
        if (successor == running.end()) throw Error("it ended at once");
        app = *successor;
    }
    workIn(app, scope);
}

Task<ToolResult> open(Platform computer, Clock& clock, QString name, RequestScope scope) {
    auto app = AppFinder::running(computer.apps, name);
    auto installed = AppFinder::installed(computer.apps, app && !app->id.isEmpty() ? app->id : name);
    if (app) {
        workIn(*app, scope);
        if (installed && !hasWindow(computer, *app)) {
            try {
                co_await startAndWait(computer, clock, *installed, 20, scope);
            } catch (const Error&) {
                // The app runs, which was the request.
            }
        }
        co_return ToolResult::ok(app->name + " is already open: using it, no new copy opened.");
    }
    if (!installed) co_return ToolResult::failed(noSuchApp(computer, name));
    try {
        co_await startAndWait(computer, clock, *installed, 30, scope);
        auto working = scope->part<WorkingApp>().app;
        if (working && working->id != installed->id) sharing(computer, *installed, scope);
    } catch (const Error& error) {
        co_return ToolResult::failed("Could not open " + name + ": " + error.description);
    }
    co_return ToolResult::ok("Opened " + installed->name);
}

// ---- Closing

// Phrases for a whole request, and for one entry of a list. In a list, the Vietnamese phrases for the current app are
// looked up as names.
const Phrases currentApp{
    "current", "front", "this app", "active", "ứng dụng hiện tại", "trình duyệt hiện tại"};
const Phrases currentAppInList{"current", "front", "this app", "active"};
const Phrases browsers{"browsers", "all browsers", "trình duyệt", "tất cả trình duyệt", "các trình duyệt"};
const Phrases browsersInList{"browsers", "all browsers", "trình duyệt", "tất cả trình duyệt"};

QString identity(const App& app) { return QString::number(app.pid) + ":" + QString::number(app.startedAt); }

class Closing {
public:
    Closing(Platform computer, Clock& clock, const FocusMemory& focus)
        : m_computer(computer), m_clock(clock), m_focus(focus) {}

    // The apps that the words mean, in order and without repeats. Never a part of the desktop.
    std::vector<App> matching(const QString& request, const RequestScope& scope) const {
        if (currentApp.contains(request)) return current(scope);
        if (browsers.contains(request)) return runningBrowsers();
        std::vector<App> apps;
        for (auto piece : QString(request).replace(';', ',').split(',')) {
            piece = piece.trimmed();
            auto meant = browsersInList.contains(piece)     ? runningBrowsers()
                         : currentAppInList.contains(piece) ? current(scope)
                                                            : named(piece);
            for (const auto& app : meant) {
                if (!std::ranges::count(apps, app)) apps.push_back(app);
            }
        }
        return apps;
    }

    // The given processes that still run: exactly what the person was shown.
    std::vector<App> running(const QStringList& processes) const {
        auto apps = m_computer.apps.running();
        std::erase_if(apps, [&](const App& app) { return !processes.contains(identity(app)); });
        return apps;
    }

    // True when the app has ended.
    Task<bool> close(App app, std::stop_token stop) const {
        auto& apps = m_computer.apps;
        auto ended = [&apps, app] { return !apps.isRunning(app); };
        throwIfStopped(stop);
        bool hadWindow = hasWindow(m_computer, app);
        apps.requestQuit(app);
        bool closed = co_await comesTrue(ended, m_clock, 24, 100ms);
        // An app that closed all its windows has nothing unsaved. One that never showed a window may have hidden ones.
        if (closed || !hadWindow || hasWindow(m_computer, app)) co_return closed;
        throwIfStopped(stop);
        apps.terminate(app);
        co_return co_await comesTrue(ended, m_clock, 8, 100ms);
    }

private:
    std::vector<App> current(const RequestScope& scope) const {
        auto app = WorkingApp::of(scope, m_computer.apps, m_focus);
        if (!app || app->kind == App::Kind::desktop) return {};
        return {*app};
    }
    // The app with all its windows, which may have processes of their own.
    std::vector<App> named(const QString& name) const {
        auto app = AppFinder::running(m_computer.apps, name);
        if (!app) return {};
        auto all = m_computer.apps.running();
        std::erase_if(all, [&](const App& one) {
            return one != *app && (app->id.isEmpty() || one.id != app->id || one.kind != app->kind);
        });
        return all;
    }
    std::vector<App> runningBrowsers() const { return AppFinder::runningBrowsers(m_computer.apps); }

    Platform m_computer;
    Clock& m_clock;
    const FocusMemory& m_focus;
};

QString shownName(const App& app) {
    return !app.name.isEmpty() ? app.name : !app.id.isEmpty() ? app.id : "App";
}

QString shownNames(const std::vector<App>& apps) {
    std::vector<QString> names;
    for (const auto& app : apps) {
        if (!std::ranges::count(names, shownName(app))) names.push_back(shownName(app));
    }
    return Text::joined(names, ", ");
}

Task<Tool::Preparation> prepareClosing(Closing closing, JsonObject arguments, RequestScope scope) {
    auto name = arguments.text("name").trimmed();
    if (name.isEmpty()) co_return Tool::Preparation::refused("Give the name of the app to close.");
    auto apps = closing.matching(name, scope);
    if (apps.empty()) co_return Tool::Preparation::refused("No matching app is running.");
    std::vector<QString> processes;
    for (const auto& app : apps) processes.push_back(identity(app));
    arguments.set("targets", shownNames(apps));
    arguments.set("summary",
                  L10n::format(L10n::Key::quitApps, scope->part<TaskPlan>().language, {shownNames(apps)}));
    arguments.set("processes", Text::joined(processes, ","));
    co_return Tool::Preparation::ready(arguments);
}

Task<ToolResult> close(Closing closing, JsonObject arguments, RequestScope scope) {
    auto name = arguments.text("name").trimmed();
    if (name.isEmpty()) co_return ToolResult::failed("name is required");
    auto approved = arguments["processes"].stringValue();
    auto apps = approved ? closing.running(approved->split(',')) : closing.matching(name, scope);
    if (apps.empty()) co_return ToolResult::failed("No matching app is running.");

    std::vector<App> closed, open;
    for (const auto& app : apps) {
        bool ended = co_await closing.close(app, scope.stop);
        (ended ? closed : open).push_back(app);
    }
    // The next look must show the app's question, not the app that the person has in front.
    if (!open.empty()) scope->part<WorkingApp>().app = open.front();
    if (closed.empty()) {
        co_return ToolResult::failed("Could not close " + shownNames(open)
                                     + " (it may have an unsaved prompt open).");
    }
    auto report = "Closed: " + shownNames(closed) + ".";
    if (!open.empty()) report += " Still open: " + shownNames(open) + ".";
    co_return ToolResult::ok(report);
}

Task<ToolResult> nameRequired() { co_return ToolResult::failed("name is required"); }

} // namespace

Tool AppTools::openApplication(Platform computer, Clock& clock) {
    return {.name = "open_app",
            .description = "Opens an application by name, or uses it if it is already open",
            .parameters = {{"name", JsonSchema::string("Application name, e.g. Firefox")}},
            .tier = SecurityTier::sensitive,
            .prepare = with(computer, prepareOpening),
            .run =
                [computer, &clock](JsonObject arguments, RequestScope scope) {
                    auto name = arguments["name"].stringValue();
                    return name ? open(computer, clock, *name, scope) : nameRequired();
                },
            .nature = {.alwaysShown = true,
                       .proves = {Deed::opening},
                       .title = L10n::Key::stepApp,
                       .titleDetail = StepTexts::name,
                       .trace = [](const ToolCall& call, const ToolResult&) {
                           return StepTexts::trace(call, "name", "app");
                       }}};
}

Tool AppTools::closeApplication(Platform computer, Clock& clock, const FocusMemory& focus) {
    Closing closing(computer, clock, focus);
    return {.name = "close_app",
            .description = "Quits one or more running applications by name (comma-separated), or pass "
                           "\"current\" for the active app or \"browsers\" for all open web browsers.",
            .parameters = {{"name", JsonSchema::string("App name(s) e.g. \"Firefox\", \"Firefox, Chromium\", "
                                                       "\"current\", or \"browsers\"")}},
            .tier = SecurityTier::sensitive,
            .prepare = with(closing, prepareClosing),
            .preparedKeys = {"summary", "targets", "processes"},
            .run = with(closing, close),
            .nature = {.alwaysShown = true,
                       .proves = {Deed::closing},
                       .title = L10n::Key::stepCloseApp,
                       .titleDetail = StepTexts::name}};
}

} // namespace orvane
