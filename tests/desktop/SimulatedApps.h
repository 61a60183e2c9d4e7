// The apps and windows of the simulated desktop. A test says how each app behaves, and reads back what became
// of it.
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
    // The window to which it belongs, as a dialog does.
    quint64 owner = 0;

    // Given by the desktop.
    quint64 id = 0;
    // Higher is nearer to the person.
    int level = 0;
    // The id of the element with the keyboard; 0 when none has it.
    int focused = 0;
};

struct SimulatedApp {
    // `runsOn` closes its windows alone.
    enum class OnQuit { closes, asksToSave, ignores, runsOn };

    QString name;
    // "NAME" in small letters when none is given.
    QString id;
    App::Kind kind = App::Kind::regular;
    std::vector<QString> otherNames;

    // Schemes and endings that it opens: "https", "pdf".
    std::vector<QString> opens;
    // Why it cannot be started; empty when it can.
    QString startError;
    // How long its first window takes to appear; none comes when it has no title.
    Duration windowAfter{0};
    std::optional<QString> firstWindow = "Untitled";
    // The process that was started hands over to another one, as launchers do.
    bool handsOver = false;

    OnQuit onQuit = OnQuit::closes;
    Duration quitsAfter{0};
    // When the process is ended from outside.
    bool survivesTermination = false;

    // How long it takes to answer a question about its windows.
    Duration answersAfter{0};
    // Whether keys and clicks reach it behind other apps.
    bool takesInputBehind = true;

    // Given by the desktop: 0 while it does not run.
    int pid = 0;
    std::list<SimulatedWindow> windows;
    int timesStarted = 0;

    bool isRunning() const { return pid != 0; }
    // The one nearest to the person.
    SimulatedWindow& window();
    // The first element with this title, in any window; throws when there is none.
    SimulatedElement& operator[](const QString& title);
    // Draws everything anew: the same to the eye, and no grip on an element holds any more.
    void redraw();
};

class SimulatedApps : public Apps, public Windows {
public:
    explicit SimulatedApps(Clock& clock) : m_clock(clock) {}

    // Puts an app on the disk. The reference lasts as long as the desktop.
    SimulatedApp& install(SimulatedApp app);
    // Installs it, starts it and lets its first window appear, in front of all others.
    SimulatedApp& open(SimulatedApp app);
    SimulatedApp& operator[](const QString& name);

    SimulatedWindow& openWindow(SimulatedApp& app, const QString& title);
    // The person clicks on its window. Without an app: on one of Orvane's own.
    void bringToFront(SimulatedApp* app);
    // Gone, as if it had crashed.
    void end(SimulatedApp& app);
    // The app in front; nothing while Orvane or nobody is.
    SimulatedApp* inFront() { return find(m_front); }
    SimulatedApp* find(int pid);
    // With its app.
    std::pair<SimulatedApp*, SimulatedWindow*> findWindow(quint64 id);

    bool isLocked = false;

    // What Orvane opened, in order.
    std::vector<QUrl> opened;
    // What `open` fails with.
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
    void keepBehind(const App&) override {}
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
