#include "platform/linux/LinuxApps.h"

#include "platform/linux/ChildProcess.h"
#include "platform/linux/ProcessTable.h"
#include "platform/linux/wayland/Session.h"

#include <QCoreApplication>
#include <QDir>
#include <QMimeDatabase>
#include <QProcessEnvironment>
#include <QSocketNotifier>
#include <QStandardPaths>

#include <algorithm>
#include <map>

#include <csignal>
#include <ctime>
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

LinuxApps::LinuxApps(const XServer& server, XEvents& events) : m_server(server) {
    m_watching = events.whenChanged("_NET_ACTIVE_WINDOW", [this] { activeWindowChanged(); });
    m_watchingOthers = server.activeChanged.connect([this] { activeWindowChanged(); });
    m_behindEnds.setSingleShot(true);
    m_behindEnds.callOnTimeout([this] {
        m_behind.reset();
        m_unasked.reset();
    });
    m_keysReturn.setSingleShot(true);
    m_keysReturn.callOnTimeout([this] {
        // Some apps raise a new window without the keyboard, which would hide what the person types. If nothing covers the
        // person's window, they may just be switching to another one.
        auto all = m_server.windows();
        bool isCovered = m_behind && !all.empty() && all.front().id != m_behind->inFront;
        if (isCovered && m_server.activeWindow() == m_behind->inFront)
            m_server.request("_NET_ACTIVE_WINDOW", m_behind->inFront);
        m_keys.reset();
    });
}

void LinuxApps::activeWindowChanged() {
    if (!m_behind && !m_keys && !activated.hasListeners()) return;
    // Read once: it may change again meanwhile.
    auto active = m_server.activeWindow();
    // Browsers take the keyboard twice for one window, a tenth of a second apart.
    if (m_keys && active == m_keysBelongTo) m_keysReturn.start(250ms);
    auto windows = m_server.describe({active});
    // When the person comes to Orvane's window to type, the keyboard must return there.
    if (m_behind && !windows.empty() && ProcessTable::isOrvane(windows.front().pid)) {
        auto before = std::exchange(m_behind->inFront, active);
        if (!m_behind->beforeOurs) m_behind->beforeOurs = before;
    }
    auto app = windows.empty() ? std::nullopt : appOf(windows.front());
    if (app && !putBehind(*app, windows.front())) activated.send(*app);
}

// A launcher may keep running, as LibreOffice's does, while a process that it started owns the windows.
static bool isOneOf(const std::vector<int>& processes, int pid) {
    constexpr int mostLaunchers = 4;
    for (int level = 0; pid > 1 && level < mostLaunchers; ++level) {
        if (std::ranges::count(processes, pid)) return true;
        auto process = ProcessTable::process(pid);
        pid = process ? process->parent : 0;
    }
    return false;
}

void LinuxApps::keepBehind(std::vector<int> processes, const QString& id) {
    auto inFront = m_server.activeWindow();
    m_behind.reset();
    // A window that has just closed still counts as the active one.
    if (m_server.describe({inFront}).empty()) return;
    m_behind = Behind{.processes = std::move(processes), .id = id, .inFront = inFront};
    for (const auto& window : m_server.windows()) m_behind->known.push_back(window.id);
    m_behindEnds.start(10s);
    if (!m_unasked) {
        m_unasked.emplace([this](int pid) { return m_behind && isOneOf(m_behind->processes, pid); });
        m_making = m_unasked->made.connect([this] { holdKeys(500ms); });
        m_appearing = m_unasked->appearing.connect([this] {
            holdKeys(500ms);
            // If the person works in the same app, its next window may be theirs.
            if (!m_behind) return;
            auto persons = m_server.describe({m_behind->inFront});
            bool isSame = !persons.empty() && std::ranges::count(m_behind->processes, persons.front().pid);
            if (isSame) m_behindEnds.start(2s);
        });
    }
}

void LinuxApps::keepBehind(const App& app) { keepBehind({app.pid}, app.id); }

// Holds back what the person types, from the moment an app takes the keyboard until their window has it back.
void LinuxApps::holdKeys(std::chrono::milliseconds longest) {
    if (!m_behind || Session::isWayland()) return;
    // Some apps open one window after another: what the person types must not wait that long.
    bool isLong = m_keys && m_keys->waited() > 800ms && m_server.activeWindow() == m_keysBelongTo;
    if (isLong) m_keys.reset();
    if (!m_keys) m_keys = HeldKeys::hold();
    m_keysBelongTo = m_behind->inFront;
    m_keysReturn.start(longest);
}

static std::chrono::milliseconds age(const App& app) {
    timespec sinceBoot{};
    ::clock_gettime(CLOCK_BOOTTIME, &sinceBoot);
    auto started = app.startedAt * 1000 / ::sysconf(_SC_CLK_TCK);
    return std::chrono::milliseconds(sinceBoot.tv_sec * 1000 + sinceBoot.tv_nsec / 1'000'000 - started);
}

// An idle person calls no app: a browser may come by itself, for a link that was pressed behind their window. But an app that
// they started earlier may be slow to start and to show its window.
bool LinuxApps::comesUncalled(const App& app, const XWindow& window, const XWindow& persons) const {
    constexpr auto rest = 1s, longestStart = 2s;
    auto idle = m_server.idle();
    if (Session::isWayland() || window.id == m_server.broughtForward() || idle < rest) return false;
    if (m_behind->calls->haveClicked() || persons.pid == app.pid) return false;
    return std::ranges::count(m_behind->known, window.id) || age(app) + longestStart < idle;
}

// Sends back a window that an app behind the person's brings forward, unless they called it by a click or by keys.
bool LinuxApps::putBehind(const App& app, const XWindow& window) {
    if (!m_behind) return false;
    auto all = m_server.windows();
    auto findTheirs = [&] {
        return std::ranges::find_if(
            all, [&](const XWindow& one) { return one.id == m_behind->inFront && !one.minimised; });
    };
    auto persons = findTheirs();
    // After a window of Orvane's closes, the window manager activates any other one.
    if (persons == all.end() && m_behind->beforeOurs) {
        m_behind->inFront = std::exchange(m_behind->beforeOurs, 0);
        persons = findTheirs();
    }
    bool isPutAway = persons == all.end();
    // A service of the desktop may show the app's dialogs.
    auto owner = std::ranges::find(all, window.owner, &XWindow::id);
    auto isOne = [&](int pid) { return isOneOf(m_behind->processes, pid); };
    bool isMeant = isOne(app.pid) || (!app.id.isEmpty() && m_behind->id == app.id)
                   || (owner != all.end() && isOne(owner->pid));
    bool isUncalled = !isPutAway && comesUncalled(app, window, *persons);
    if (!isMeant && !isUncalled) {
        // The person has switched to another window.
        m_behind->inFront = window.id;
        m_behind->beforeOurs = 0;
        return false;
    }
    auto& calls = *m_behind->calls;
    bool isKnown = std::ranges::count(m_behind->known, window.id) > 0;
    // The person may have clicked a notice above their window, and Wayland reports no clicks. But a window that comes by itself
    // comes at once.
    bool isLate = isKnown && m_behindEnds.remainingTimeAsDuration() < 8500ms;
    bool isOnTheirs = !isPutAway && persons->pixels.contains(m_server.pointer());
    bool isClicked = calls.haveClicked() ? isLate || !isOnTheirs : isLate && Session::isWayland();
    if (isPutAway || isClicked || (isKnown && calls.haveUsedKeys())) {
        m_behind.reset();
        return false;
    }
    holdKeys(500ms);
    m_server.request("_NET_ACTIVE_WINDOW", m_behind->inFront);
    return true;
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
    keepBehind(std::move(processes), wanted.id);
    bool isPage = address.scheme().startsWith("http");
    int pid = start(*entry, address, isPage && hasWindow ? Place::besideOthers : Place::behind);
    if (m_behind) m_behind->processes.push_back(pid);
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
    m_behind.reset();
    // Only one window is requested: two requests could take effect in any order.
    if (window) return m_server.request("_NET_ACTIVE_WINDOW", xcb_window_t(*window));
    auto windows = m_server.windows();
    auto first = std::ranges::find(windows, app.pid, &XWindow::pid);
    if (first != windows.end()) m_server.request("_NET_ACTIVE_WINDOW", first->id);
}

void LinuxApps::requestQuit(const App& app) {
    auto front = frontmost();
    // Without the app's id: if the person starts the app again, they want to see it.
    if (front && *front != app) keepBehind({app.pid}, {});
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
