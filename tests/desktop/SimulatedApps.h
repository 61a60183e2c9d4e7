// The apps and windows of the simulated desktop. A test sets how each app behaves, and checks its state afterwards.
//
//     auto& notes = desktop.apps.open({.name = "Notes", .onQuit = SimulatedApp::OnQuit::asksToSave});
//     …
//     EXPECT_TRUE(notes.isRunning());
#pragma once

#include "base/Clock.h"
#include "desktop/SimulatedElements.h"
#include "platform/Apps.h"
#include "platform/Windows.h"

#include <deque>

namespace orvane {

struct SimulatedWindow {
    QString title;
    QRectF bounds{100, 100, 800, 600};
    bool onScreen = true;
    bool minimised = false;
    Subrole subrole = Subrole::none;
    std::list<SimulatedElement> elements;
    // The window that this one belongs to, for example as a dialog.
    quint64 owner = 0;

    // Set by the desktop.
    quint64 id = 0;
    // A higher level is nearer to the person.
    int level = 0;
    // The id of the element with the keyboard focus, or 0.
    int focused = 0;
};

struct SimulatedApp {
    // With `runsOn`, the app closes its windows but keeps running.
    enum class OnQuit { closes, asksToSave, ignores, runsOn };

    QString name;
    // By default the name in small letters.
    QString id;
    App::Kind kind = App::Kind::regular;
    std::vector<QString> otherNames;

    // The schemes and file endings that it opens: "https", "pdf".
    std::vector<QString> opens;
    // Why the app cannot start. Empty when it can.
    QString startError;
    // The delay before its first window. Without a title there is no window.
    Duration windowAfter{0};
    std::optional<QString> firstWindow = "Untitled";
    // The started process hands over to another one, as launchers do.
    bool handsOver = false;

    OnQuit onQuit = OnQuit::closes;
    Duration quitsAfter{0};
    // The process survives a termination from outside.
    bool survivesTermination = false;

    // The delay of its answers about its windows.
    Duration answersAfter{0};
    // Whether keys and clicks reach it while it is behind other apps.
    bool takesInputBehind = true;

    // Set by the desktop. 0 while it does not run.
    int pid = 0;
    std::list<SimulatedWindow> windows;
    int timesStarted = 0;

    bool isRunning() const { return pid != 0; }
    // The window nearest to the person.
    SimulatedWindow& window();
    // The first element with this title in any window. Throws when there is none.
    SimulatedElement& operator[](const QString& title);
    // Redraws everything: it looks the same, but all handles of elements become invalid.
    void redraw();
};

class SimulatedApps : public Apps, public Windows {
public:
    explicit SimulatedApps(Clock& clock) : m_clock(clock) {}

    // Installs an app. The reference lasts as long as the desktop.
    SimulatedApp& install(SimulatedApp app);
    // Installs and starts the app. Its first window appears in front of all others.
    SimulatedApp& open(SimulatedApp app);
    SimulatedApp& operator[](const QString& name);

    SimulatedWindow& openWindow(SimulatedApp& app, const QString& title);
    // As if the person clicked on the app's window, or on one of Orvane's own if there is no app.
    void bringToFront(SimulatedApp* app);
    // Ends the app as if it had crashed.
    void end(SimulatedApp& app);
    // The app in front. Null while Orvane or nothing is in front.
    SimulatedApp* inFront() { return find(m_front); }
    SimulatedApp* find(int pid);
    // Returns the window and its app.
    std::pair<SimulatedApp*, SimulatedWindow*> findWindow(quint64 id);

    bool isLocked = false;
    // The app whose windows may not take the keyboard now.
    int keptBehind = 0;

    // The addresses that Orvane opened, in order.
    std::vector<QUrl> opened;
    // If set, `open` fails with this error.
    QString openError;

    // Apps
    std::vector<App> running() const override;
    std::optional<App> frontmost() const override;
    bool isRunning(const App& app) const override;
    std::vector<InstalledApp> installed() const override;
    std::vector<InstalledApp> appsFor(const QUrl& url) const override;
    Task<App> launch(InstalledApp app) override;
    Task<> open(QUrl url) override;
    Task<> openBehind(QUrl url, InstalledApp app) override;
    Subscription keepBehind(const App& app) override {
        keptBehind = app.pid;
        return Subscription([this] { keptBehind = 0; });
    }
    void activate(const App& app, std::optional<quint64> window) override;
    void requestQuit(const App& app) override;
    void terminate(const App& app) override;

    // Windows
    std::vector<Window> all() const override;
    void activate(quint64 window) override;
    void restore(quint64 window) override;
    void minimise(quint64 window) override;
    std::optional<QString> ownWithKeyboard() const override;
    Task<bool> screenLocked() override { co_return isLocked; }

private:
    App snapshot(const SimulatedApp& app) const;
    void start(SimulatedApp& app);
    void later(Duration delay, std::function<void()> change);

    Clock& m_clock;
    std::deque<SimulatedApp> m_apps;
    int m_front = 0;
    bool m_ownInFront = false;
    int m_nextPid = 1000;
    int m_nextWindow = 1;
    int m_nextLevel = 1;
    std::vector<Subscription> m_timers;
};

} // namespace orvane
