// Apps by their windows, their processes and their desktop files.
#pragma once

#include "platform/linux/DesktopEntries.h"
#include "platform/linux/PersonsWindow.h"

namespace orvane {

struct ProcessInfo;

class LinuxApps : public Apps {
public:
    LinuxApps(const XServer& server, XEvents& events, HeldKeys& keys);

    std::vector<App> running() const override;
    std::optional<App> frontmost() const override;
    bool isRunning(const App& app) const override;
    std::vector<InstalledApp> installed() const override;
    std::vector<InstalledApp> appsFor(const QUrl& url) const override;
    Task<App> launch(InstalledApp app) override;
    Task<> open(QUrl url) override;
    Task<> openBehind(QUrl url, InstalledApp app) override;
    Subscription keepBehind(const App& app) override;
    void activate(const App& app, std::optional<quint64> window) override;
    void requestQuit(const App& app) override;
    void terminate(const App& app) override;

private:
    void activeWindowChanged();
    // Returns the process.
    int startBehind(const InstalledApp& wanted, const QUrl& address);
    std::optional<App> appOf(const XWindow& window) const;
    const DesktopEntry* entryOf(const XWindow& window, const ProcessInfo& process) const;
    // Installed apps that run without a window, unless one of `windowed` is the same app.
    std::vector<App> withoutWindows(const std::vector<App>& windowed) const;

    const XServer& m_server;
    mutable DesktopEntries m_entries;
    PersonsWindow m_persons;
    Subscription m_watching, m_watchingOthers;
};

} // namespace orvane
