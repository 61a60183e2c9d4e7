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
        // Some apps bring a new window up without the keyboard: the person would no longer see what they type. Where none lies above
        // theirs, they may just be calling another one.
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
    // Who writes to Orvane is not to write on elsewhere.
    if (m_behind && !windows.empty() && ProcessTable::isOrvane(windows.front().pid)) {
        auto before = std::exchange(m_behind->inFront, active);
        if (!m_behind->beforeOurs) m_behind->beforeOurs = before;
    }
    auto app = windows.empty() ? std::nullopt : appOf(windows.front());
    if (app && !putBehind(*app, windows.front())) activated.send(*app);
}

// A launcher may go on running, as LibreOffice's does, and the windows be those of what it has started.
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
    // Right after it has closed, a window still counts as the one in front.
    if (m_server.describe({inFront}).empty()) return;
    m_behind = Behind{.processes = std::move(processes), .id = id, .inFront = inFront};
    for (const auto& window : m_server.windows()) m_behind->known.push_back(window.id);
    m_behindEnds.start(10s);
    if (!m_unasked) {
        m_unasked.emplace([this](int pid) { return m_behind && isOneOf(m_behind->processes, pid); });
        m_making = m_unasked->made.connect([this] { holdKeys(500ms); });
        m_appearing = m_unasked->appearing.connect([this] {
            holdKeys(500ms);
            // The person works in the same app: its next window may be theirs.
            if (!m_behind) return;
            auto persons = m_server.describe({m_behind->inFront});
            bool isSame = !persons.empty() && std::ranges::count(m_behind->processes, persons.front().pid);
            if (isSame) m_behindEnds.start(2s);
        });
    }
}

void LinuxApps::keepBehind(const App& app) { keepBehind({app.pid}, app.id); }

// Between the moment in which an app takes the keyboard and the one in which that is back, the person types on.
void LinuxApps::holdKeys(std::chrono::milliseconds longest) {
    if (!m_behind || Session::isWayland()) return;
    // Some apps make one window after the other: nobody waits long for their letters.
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

// While the person touches nothing, they call no app: a browser comes by itself for a link that was pressed behind them. But one
// that they started may take long to show its window, and its launcher to start it.
bool LinuxApps::comesUncalled(const App& app, const XWindow& window, const XWindow& persons) const {
    constexpr auto rest = 1s, longestStart = 2s;
    auto idle = m_server.idle();
    if (Session::isWayland() || window.id == m_server.broughtForward() || idle < rest) return false;
    if (m_behind->calls->haveClicked() || persons.pid == app.pid) return false;
    return std::ranges::count(m_behind->known, window.id) || age(app) + longestStart < idle;
}

// What an app behind the person's window brings forward goes back there, unless they have called it by a click or by keys.
bool LinuxApps::putBehind(const App& app, const XWindow& window) {
    if (!m_behind) return false;
    auto all = m_server.windows();
    auto findTheirs = [&] {
        return std::ranges::find_if(
            all, [&](const XWindow& one) { return one.id == m_behind->inFront && !one.minimised; });
    };
    auto persons = findTheirs();
    // When one of ours closes, the window manager goes on with any other.
    if (persons == all.end() && m_behind->beforeOurs) {
        m_behind->inFront = std::exchange(m_behind->beforeOurs, 0);
        persons = findTheirs();
    }
    bool isPutAway = persons == all.end();
    // A service of the desktop may show its dialogs.
    auto owner = std::ranges::find(all, window.owner, &XWindow::id);
    auto isOne = [&](int pid) { return isOneOf(m_behind->processes, pid); };
    bool isMeant = isOne(app.pid) || (!app.id.isEmpty() && m_behind->id == app.id)
                   || (owner != all.end() && isOne(owner->pid));
    bool isUncalled = !isPutAway && comesUncalled(app, window, *persons);
    if (!isMeant && !isUncalled) {
        // The person has gone elsewhere meanwhile.
        m_behind->inFront = window.id;
        m_behind->beforeOurs = 0;
        return false;
    }
    auto& calls = *m_behind->calls;
    bool isKnown = std::ranges::count(m_behind->known, window.id) > 0;
    // They may have clicked a notice above their own, and Wayland tells nobody of clicks. But what comes forward by itself does so
    // at once.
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
    // In a Wayland session only its titles tell what LibreOffice is.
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
        // The oldest process of an app stands for its helpers too. The person may use it on another display.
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

// What has ended stays on the system's list until somebody asks for its end.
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
    // Browsers would put the page into the window where the person has another one, over what they filled in there.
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
        // A start at the time 0 is older than whatever the person does now: the window manager gives it no
        // focus.
        environment["DESKTOP_STARTUP_ID"] = "orvane_TIME0";
    }
    int pid = startChild(command);
    askForEnd(pid);
    return pid;
}

int LinuxApps::startBehind(const InstalledApp& wanted, const QUrl& address) {
    const auto* entry = m_entries.withId(wanted.id);
    if (!entry) throw Error("It is no longer installed.");
    // One that runs already opens the window itself.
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
    // One that runs already hands over to the running process and is gone at once.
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
    // Some desktops keep the person's choice in a way of their own, which this one knows.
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
    // One after the other could both be given the keyboard, in any order.
    if (window) return m_server.request("_NET_ACTIVE_WINDOW", xcb_window_t(*window));
    auto windows = m_server.windows();
    auto first = std::ranges::find(windows, app.pid, &XWindow::pid);
    if (first != windows.end()) m_server.request("_NET_ACTIVE_WINDOW", first->id);
}

void LinuxApps::requestQuit(const App& app) {
    auto front = frontmost();
    // Whoever starts it again meanwhile wants to see it.
    if (front && *front != app) keepBehind({app.pid}, {});
    auto windows = m_server.windows();
    std::erase_if(windows, [&](const XWindow& window) { return window.pid != app.pid; });
    // A question that the app asks already is left for the person.
    auto isDialog = [](const XWindow& window) { return window.kind == XWindow::Kind::dialog; };
    if (!std::ranges::all_of(windows, isDialog)) std::erase_if(windows, isDialog);
    for (const auto& window : windows) m_server.request("_NET_CLOSE_WINDOW", window.id);
}

void LinuxApps::terminate(const App& app) {
    if (isRunning(app)) ::kill(app.pid, SIGTERM);
}

} // namespace orvane
