// Apps by their windows, their processes and their desktop files.
#pragma once

#include "base/Clock.h"
#include "platform/linux/DesktopEntries.h"
#include "platform/linux/HeldKeys.h"
#include "platform/linux/PersonsCalls.h"
#include "platform/linux/UnaskedWindows.h"

namespace orvane {

struct ProcessInfo;

class LinuxApps : public Apps {
public:
    LinuxApps(const XServer& server, XEvents& events);

    std::vector<App> running() const override;
    std::optional<App> frontmost() const override;
    bool isRunning(const App& app) const override;
    std::vector<InstalledApp> installed() const override;
    std::vector<InstalledApp> appsFor(const QUrl& url) const override;
    Task<App> launch(InstalledApp app) override;
    Task<> open(QUrl url) override;
    Task<> openBehind(QUrl url, InstalledApp app) override;
    void keepBehind(const App& app) override;
    void activate(const App& app, std::optional<quint64> window) override;
    void requestQuit(const App& app) override;
    void terminate(const App& app) override;

private:
    void activeWindowChanged();
    void keepBehind(std::vector<int> processes, const QString& id);
    void holdKeys(std::chrono::milliseconds longest);
    // If the app came to the front by itself, puts the previous window back.
    bool putBehind(const App& app, const XWindow& window);
    bool comesUncalled(const App& app, const XWindow& window, const XWindow& persons) const;
    // Returns the process.
    int startBehind(const InstalledApp& wanted, const QUrl& address);
    std::optional<App> appOf(const XWindow& window) const;
    const DesktopEntry* entryOf(const XWindow& window, const ProcessInfo& process) const;
    // Installed apps that run without a window, unless one of `windowed` is the same app.
    std::vector<App> withoutWindows(const std::vector<App>& windowed) const;

    const XServer& m_server;
    mutable DesktopEntries m_entries;
    // An app that works behind the person's window, which is put back in front whenever the app covers it.
    struct Behind {
        std::vector<int> processes;
        QString id;
        xcb_window_t inFront = 0;
        // The person's window before they came to one of Orvane's.
        xcb_window_t beforeOurs = 0;
        // The windows that existed before: the person may want one of them next.
        std::vector<xcb_window_t> known;
        std::unique_ptr<PersonsCalls> calls = std::make_unique<PersonsCalls>();
    };
    std::optional<Behind> m_behind;
    QTimer m_behindEnds;
    std::optional<UnaskedWindows> m_unasked;
    Subscription m_making, m_appearing;
    // Held while an app has taken the keyboard from the person's window.
    std::shared_ptr<HeldKeys> m_keys;
    xcb_window_t m_keysBelongTo = 0;
    QTimer m_keysReturn;
    Subscription m_watching, m_watchingOthers;
};

} // namespace orvane
