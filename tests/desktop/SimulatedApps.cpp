#include "desktop/SimulatedApps.h"

#include <algorithm>

namespace orvane {

SimulatedWindow& SimulatedApp::window() {
    if (windows.empty()) throw Error(name + " has no window");
    return *std::ranges::max_element(windows, {}, &SimulatedWindow::level);
}

static SimulatedElement* withTitle(std::list<SimulatedElement>& elements, const QString& title) {
    for (auto& element : elements) {
        if (element.title == title) return &element;
        if (auto* inside = withTitle(element.children, title)) return inside;
    }
    return nullptr;
}

SimulatedElement& SimulatedApp::operator[](const QString& title) {
    for (auto& window : windows) {
        if (auto* element = withTitle(window.elements, title)) return *element;
    }
    throw Error(name + " shows nothing called " + title);
}

static void forgetIds(std::list<SimulatedElement>& elements) {
    for (auto& element : elements) {
        element.id = 0;
        forgetIds(element.children);
    }
}

void SimulatedApp::redraw() {
    for (auto& window : windows) {
        window.focused = 0;
        forgetIds(window.elements);
    }
}

SimulatedApp& SimulatedApps::install(SimulatedApp app) {
    if (app.id.isEmpty()) app.id = app.name.toLower().replace(' ', '-');
    return m_apps.emplace_back(std::move(app));
}

SimulatedApp& SimulatedApps::open(SimulatedApp app) {
    auto& installed = install(std::move(app));
    installed.pid = m_nextPid++;
    if (installed.firstWindow) openWindow(installed, *installed.firstWindow);
    bringToFront(&installed);
    return installed;
}

SimulatedApp& SimulatedApps::operator[](const QString& name) {
    for (auto& app : m_apps) {
        if (app.name == name) return app;
    }
    throw Error("The simulated desktop has no app called " + name);
}

SimulatedWindow& SimulatedApps::openWindow(SimulatedApp& app, const QString& title) {
    return app.windows.emplace_back(
        SimulatedWindow{.title = title, .id = quint64(m_nextWindow++), .level = m_nextLevel++});
}

void SimulatedApps::bringToFront(SimulatedApp* app) {
    m_front = app ? app->pid : 0;
    m_ownInFront = !app;
    if (!app) return;
    for (auto& window : app->windows) window.level = m_nextLevel++;
    activated.send(snapshot(*app));
}

void SimulatedApps::end(SimulatedApp& app) {
    if (m_front == app.pid) m_front = 0;
    app.pid = 0;
    app.windows.clear();
}

App SimulatedApps::snapshot(const SimulatedApp& app) const {
    return {.pid = app.pid,
            .startedAt = app.timesStarted,
            .name = app.name,
            .id = app.id,
            .executable = "/usr/bin/" + app.id,
            .kind = app.kind};
}

SimulatedApp* SimulatedApps::find(int pid) {
    for (auto& app : m_apps) {
        if (app.pid == pid && pid != 0) return &app;
    }
    return nullptr;
}

std::vector<App> SimulatedApps::running() const {
    std::vector<App> all;
    for (const auto& app : m_apps) {
        if (app.isRunning()) all.push_back(snapshot(app));
    }
    std::ranges::stable_sort(all, {}, &App::pid);
    return all;
}

std::optional<App> SimulatedApps::frontmost() const {
    for (const auto& app : m_apps) {
        if (app.isRunning() && app.pid == m_front) return snapshot(app);
    }
    return {};
}

bool SimulatedApps::isRunning(const App& app) const { return std::ranges::count(running(), app) > 0; }

static InstalledApp onDisk(const SimulatedApp& app) {
    return {.id = app.id,
            .name = app.name,
            .file = "/usr/share/applications/" + app.id + ".desktop",
            .otherNames = app.otherNames};
}

std::vector<InstalledApp> SimulatedApps::installed() const {
    std::vector<InstalledApp> all;
    for (const auto& app : m_apps) all.push_back(onDisk(app));
    return all;
}

std::vector<InstalledApp> SimulatedApps::appsFor(const QUrl& url) const {
    auto wanted = url.isLocalFile() ? url.fileName().section('.', -1) : url.scheme();
    std::vector<InstalledApp> all;
    for (const auto& app : m_apps) {
        if (std::ranges::count(app.opens, wanted)) all.push_back(onDisk(app));
    }
    return all;
}

void SimulatedApps::start(SimulatedApp& app) {
    if (!app.isRunning()) {
        app.pid = m_nextPid++;
        ++app.timesStarted;
    }
    if (!app.firstWindow) return;
    later(app.windowAfter, [this, &app, pid = app.pid] {
        if (app.pid != pid) return;
        if (app.handsOver) app.pid = m_nextPid++;
        if (app.windows.empty()) openWindow(app, *app.firstWindow).level = 0;
    });
}

Task<App> SimulatedApps::launch(InstalledApp wanted) {
    auto found = std::ranges::find(m_apps, wanted.id, &SimulatedApp::id);
    if (found == m_apps.end()) throw Error("There is no such app: " + wanted.id);
    if (!found->startError.isEmpty()) throw Error(found->startError);
    start(*found);
    co_return snapshot(*found);
}

Task<> SimulatedApps::open(QUrl url) {
    if (!openError.isEmpty()) throw Error(openError);
    opened.push_back(url);
    co_return;
}

Task<> SimulatedApps::openBehind(QUrl url, InstalledApp app) {
    co_await launch(app);
    co_await open(url);
}

void SimulatedApps::activate(const App& app, std::optional<quint64> window) {
    if (window) return activate(*window);
    if (auto found = find(app.pid)) bringToFront(found);
}

void SimulatedApps::requestQuit(const App& asked) {
    auto app = find(asked.pid);
    if (!app) return;
    if (app->onQuit == SimulatedApp::OnQuit::asksToSave) {
        if (std::ranges::count(app->windows, "Save changes?", &SimulatedWindow::title) == 0)
            openWindow(*app, "Save changes?");
    }
    if (app->onQuit == SimulatedApp::OnQuit::runsOn) app->windows.clear();
    if (app->onQuit != SimulatedApp::OnQuit::closes) return;
    later(app->quitsAfter, [this, app, pid = app->pid] {
        if (app->pid == pid) end(*app);
    });
}

void SimulatedApps::terminate(const App& asked) {
    if (auto app = find(asked.pid); app && !app->survivesTermination) end(*app);
}

std::vector<Window> SimulatedApps::all() const {
    std::vector<std::pair<int, Window>> byLevel;
    for (const auto& app : m_apps) {
        if (app.kind == App::Kind::desktop) continue;
        for (const auto& window : app.windows) {
            byLevel.push_back({-window.level,
                               {.id = window.id,
                                .pid = app.pid,
                                .title = window.title,
                                .bounds = window.bounds,
                                .onScreen = window.onScreen && !window.minimised,
                                .minimised = window.minimised,
                                .owner = window.owner}});
        }
    }
    std::ranges::stable_sort(byLevel, {}, &std::pair<int, Window>::first);
    std::vector<Window> all;
    for (auto& [level, window] : byLevel) all.push_back(std::move(window));
    return all;
}

std::pair<SimulatedApp*, SimulatedWindow*> SimulatedApps::findWindow(quint64 id) {
    for (auto& app : m_apps) {
        for (auto& window : app.windows) {
            if (window.id == id) return {&app, &window};
        }
    }
    return {};
}

void SimulatedApps::activate(quint64 id) {
    auto [app, window] = findWindow(id);
    if (!window) return;
    window->minimised = false;
    bringToFront(app);
    window->level = m_nextLevel++;
}

void SimulatedApps::restore(quint64 id) {
    if (auto* window = findWindow(id).second) window->minimised = false;
}

void SimulatedApps::minimise(quint64 id) {
    if (auto* window = findWindow(id).second) window->minimised = true;
}

std::optional<QString> SimulatedApps::ownWithKeyboard() const {
    return m_ownInFront ? std::optional<QString>("Orvane") : std::nullopt;
}

void SimulatedApps::later(Duration delay, std::function<void()> change) {
    if (delay <= Duration(0)) return change();
    m_timers.push_back(m_clock.after(delay, std::move(change)));
}

} // namespace orvane
