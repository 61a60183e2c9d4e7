#include "platform/linux/LinuxApps.h"

#include "platform/linux/ChildProcess.h"
#include "platform/linux/ProcessTable.h"

#include <QCoreApplication>
#include <QDir>
#include <QMimeDatabase>
#include <QProcessEnvironment>
#include <QSocketNotifier>
#include <QStandardPaths>

#include <algorithm>
#include <map>

#include <csignal>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

namespace orvane {

static App describe(const ProcessInfo& process, const DesktopEntry* entry) {
    App app{.pid = process.pid, .startedAt = process.startedAt, .executable = process.executable};
    if (entry) {
        app.name = entry->app.name;
        app.id = entry->app.id;
    }
    return app;
}

LinuxApps::LinuxApps(const XServer& server, XEvents& events, HeldKeys& keys)
    : m_server(server), m_persons(server, keys) {
    m_watching = events.whenChanged("_NET_ACTIVE_WINDOW", [this] { activeWindowChanged(); });
    m_watchingOthers = server.activeChanged.connect([this] { activeWindowChanged(); });
}

void LinuxApps::activeWindowChanged() {
    if (!m_persons.isKept() && !activated.hasListeners()) return;
    // Read once: it may change again meanwhile.
    auto windows = m_server.describe({m_server.activeWindow()});
    if (windows.empty()) return;
    if (ProcessTable::isOrvane(windows.front().pid)) m_persons.goToOurs(windows.front().id);
    auto app = appOf(windows.front());
    if (app && !m_persons.sendBack(*app, windows.front())) activated.send(*app);
}

Subscription LinuxApps::keepBehind(const App& app) {
    return m_persons.keep({.processes = {app.pid}, .id = app.id});
}

const DesktopEntry* LinuxApps::entryOf(const XWindow& window, const ProcessInfo& process) const {
    // A terminal that was opened for one program counts as that program.
    auto children = ProcessTable::children(process.pid);
    auto inside = children.size() == 1 ? ProcessTable::process(children.front()) : std::nullopt;
    const auto* program = inside ? m_entries.forProgram(inside->executable) : nullptr;
    if (program && program->runsInTerminal) return program;

    if (const auto* entry = m_entries.forWindow(window.windowClass)) return entry;
    if (const auto* entry = m_entries.forProgram(process.executable)) return entry;
    // In a Wayland session, only its titles identify LibreOffice.
    if (const auto* entry = m_entries.forTitle(window.title)) return entry;
    // Dialogs may have a class of their own, as LibreOffice's do.
    for (const auto& other : m_server.windows()) {
        if (other.pid != window.pid || other.id == window.id) continue;
        if (const auto* entry = m_entries.forWindow(other.windowClass)) return entry;
        if (const auto* entry = m_entries.forTitle(other.title)) return entry;
    }
    return nullptr;
}

std::optional<App> LinuxApps::appOf(const XWindow& window) const {
    if (window.pid <= 0 || ProcessTable::isOrvane(window.pid)) return {};
    auto process = ProcessTable::process(window.pid);
    if (!process) return {};
    auto app = describe(*process, entryOf(window, *process));
    if (app.name.isEmpty()) app.name = window.windowClass;
    if (app.name.isEmpty()) app.name = process->executable.section('/', -1);
    return app;
}

std::vector<App> LinuxApps::running() const {
    std::vector<App> apps;
    for (const auto& window : m_server.windows()) {
        auto found = std::ranges::find(apps, window.pid, &App::pid);
        if (found == apps.end()) {
            auto app = appOf(window);
            if (!app) continue;
            app->kind = App::Kind::background;
            found = apps.insert(apps.end(), std::move(*app));
        }
        if (window.kind == XWindow::Kind::panel) {
            found->kind = App::Kind::desktop;
        } else if (window.kind != XWindow::Kind::other && window.kind != XWindow::Kind::splash
                   && found->kind == App::Kind::background) {
            found->kind = App::Kind::regular;
        }
    }
    for (auto& app : withoutWindows(apps)) apps.push_back(std::move(app));
    std::ranges::stable_sort(apps, {}, &App::startedAt);
    return apps;
}

std::vector<App> LinuxApps::withoutWindows(const std::vector<App>& windowed) const {
    std::map<QString, const DesktopEntry*> byProgram;
    for (const auto& entry : m_entries.all()) {
        if (!entry.program.isEmpty() && !entry.runsInTerminal) byProgram.emplace(entry.program, &entry);
    }
    std::vector<App> apps;
    for (const auto& process :
         ProcessTable::running([&](const QString& executable) { return byProgram.contains(executable); })) {
        const auto* entry = byProgram[process.executable];
        // An app's oldest process stands for its helpers too. The person may use the app on another display.
        auto isSame = [&](const App& app) { return app.id == entry->app.id || app.pid == process.pid; };
        if (std::ranges::any_of(windowed, isSame) || std::ranges::any_of(apps, isSame)
            || ProcessTable::display(process.pid) != qEnvironmentVariable("DISPLAY")
            || ProcessTable::isOrvane(process.pid))
            continue;
        apps.push_back(describe(process, entry));
    }
    return apps;
}

std::optional<App> LinuxApps::frontmost() const {
    auto windows = m_server.describe({m_server.activeWindow()});
    return windows.empty() ? std::nullopt : appOf(windows.front());
}

bool LinuxApps::isRunning(const App& app) const {
    auto process = ProcessTable::process(app.pid);
    return process && process->startedAt == app.startedAt;
}

std::vector<InstalledApp> LinuxApps::installed() const {
    std::vector<InstalledApp> apps;
    for (const auto& entry : m_entries.all()) apps.push_back(entry.app);
    return apps;
}

std::vector<InstalledApp> LinuxApps::appsFor(const QUrl& url) const {
    auto type =
        url.isLocalFile() ? QMimeDatabase().mimeTypeForUrl(url).name() : "x-scheme-handler/" + url.scheme();
    std::vector<InstalledApp> apps;
    for (const auto* entry : m_entries.forType(type)) apps.push_back(entry->app);
    return apps;
}

// An ended process stays on the system's list until its parent waits for it.
static void askForEnd(int pid) {
    auto* ended = new QSocketNotifier(int(::syscall(SYS_pidfd_open, pid, 0)), QSocketNotifier::Read,
                                      QCoreApplication::instance());
    QObject::connect(ended, &QSocketNotifier::activated, ended, [ended, pid] {
        ::waitpid(pid, nullptr, 0);
        ended->setEnabled(false);
        ::close(int(ended->socket()));
        ended->deleteLater();
    });
}

// Starts the app on its own: it outlives Orvane.
enum class Place { inFront, behind, besideOthers };
static int start(const DesktopEntry& entry, const QUrl& address, Place place) {
    auto words = entry.commandLine(address);
    if (words.empty()) throw Error("Its desktop file names no program.");
    // Browsers would otherwise open the page in the person's window, over what they filled in there.
    auto page = std::ranges::find(words, address.toString(QUrl::FullyEncoded));
    if (place == Place::besideOthers && page != words.end()) words.insert(page, "--new-window");
    if (entry.runsInTerminal) words.insert(words.begin(), {"x-terminal-emulator", "-e"});
    Command command{.program = QStandardPaths::findExecutable(words.front()),
                    .arguments = {words.begin() + 1, words.end()},
                    .folder = entry.folder.isEmpty() ? QDir::homePath() : entry.folder};
    if (command.program.isEmpty()) throw Error(words.front() + " is not installed.");
    if (place != Place::inFront) {
        auto ours = QProcessEnvironment::systemEnvironment();
        auto& environment = command.environment.emplace();
        for (const auto& name : ours.keys()) environment.emplace(name, ours.value(name));
        // A start at time 0 counts as older than anything the person does, so the window manager gives it no focus.
        environment["DESKTOP_STARTUP_ID"] = "orvane_TIME0";
    }
    int pid = startChild(command);
    askForEnd(pid);
    return pid;
}

int LinuxApps::startBehind(const InstalledApp& wanted, const QUrl& address) {
    const auto* entry = m_entries.withId(wanted.id);
    if (!entry) throw Error("It is no longer installed.");
    // An app that already runs opens the window itself.
    std::vector<int> processes;
    bool hasWindow = false;
    for (const auto& app : running()) {
        if (app.id != wanted.id) continue;
        processes.push_back(app.pid);
        hasWindow |= app.kind == App::Kind::regular;
    }
    m_persons.keep({.processes = std::move(processes), .id = wanted.id}).end();
    bool isPage = address.scheme().startsWith("http");
    int pid = start(*entry, address, isPage && hasWindow ? Place::besideOthers : Place::behind);
    m_persons.add(pid);
    return pid;
}

Task<App> LinuxApps::launch(InstalledApp wanted) {
    auto process = ProcessTable::process(startBehind(wanted, {}));
    // If the app already runs, the new process hands over to the old one and ends at once.
    co_return describe(process.value_or(ProcessInfo()), m_entries.withId(wanted.id));
}

Task<> LinuxApps::openBehind(QUrl url, InstalledApp app) {
    startBehind(app, url);
    co_return;
}

Task<> LinuxApps::open(QUrl url) {
    auto apps = appsFor(url);
    const auto* entry = apps.empty() ? nullptr : m_entries.withId(apps.front().id);
    if (!entry) throw Error("No app on this computer opens " + url.toString());
    // Some desktops store the person's choice in their own way, which xdg-open knows.
    auto opener = QStandardPaths::findExecutable("xdg-open");
    if (opener.isEmpty()) {
        start(*entry, url, Place::inFront);
    } else {
        askForEnd(startChild({.program = opener,
                              .arguments = {url.toString(QUrl::FullyEncoded)},
                              .folder = QDir::homePath()}));
    }
    co_return;
}

void LinuxApps::activate(const App& app, std::optional<quint64> window) {
    m_persons.end();
    // Only one window is requested: two requests could take effect in any order.
    if (window) return m_server.request("_NET_ACTIVE_WINDOW", xcb_window_t(*window));
    auto windows = m_server.windows();
    auto first = std::ranges::find(windows, app.pid, &XWindow::pid);
    if (first != windows.end()) m_server.request("_NET_ACTIVE_WINDOW", first->id);
}

void LinuxApps::requestQuit(const App& app) {
    auto front = frontmost();
    // Without the app's id: if the person starts the app again, they want to see it.
    if (front && *front != app) m_persons.keep({.processes = {app.pid}, .id = {}}).end();
    auto windows = m_server.windows();
    std::erase_if(windows, [&](const XWindow& window) { return window.pid != app.pid; });
    // Leaves open dialogs for the person, unless the app has no other windows.
    auto isDialog = [](const XWindow& window) { return window.kind == XWindow::Kind::dialog; };
    if (!std::ranges::all_of(windows, isDialog)) std::erase_if(windows, isDialog);
    for (const auto& window : windows) m_server.request("_NET_CLOSE_WINDOW", window.id);
}

void LinuxApps::terminate(const App& app) {
    if (isRunning(app)) ::kill(app.pid, SIGTERM);
}

} // namespace orvane
