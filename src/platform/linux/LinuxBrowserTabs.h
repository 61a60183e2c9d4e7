// Tabs through an extension of ours in Chromium and Firefox, which root installs once the person agreed. The browser then
// runs orvane-tab-relay, whose socket takes our commands.
#pragma once

#include "base/JsonValue.h"
#include "platform/BrowserTabs.h"
#include "platform/Processes.h"

namespace orvane {

class LinuxBrowserTabs : public BrowserTabs {
public:
    // `programs` is the folder of orvane-tab-relay and orvane-tabs.tar.
    LinuxBrowserTabs(Clock& clock, Processes& processes, QString programs);

    bool knows(const App& app) const override;
    Task<Access> access(App browser) override;
    Task<Access> request(App browser) override;
    bool forget() override;

    Task<std::optional<std::vector<BrowserTab>>> tabs(App browser, std::stop_token stop) override;
    Task<bool> select(App browser, qint64 tab, std::stop_token stop) override;
    Task<std::optional<Opened>> open(App browser, QUrl url, Place place, std::optional<qint64> window,
                                     std::stop_token stop) override;
    Task<std::optional<int>> close(App browser, std::vector<qint64> tabs, std::stop_token stop) override;

    // Tells this person's browsers where the relay is. The extension is there for every account of this computer, but does
    // nothing without the relay: the other people have not agreed.
    void introduceRelay() const;

private:
    Task<bool> install();
    // The browser's answer, or nothing if it did not answer or failed.
    Task<std::optional<JsonValue>> command(QString relay, JsonObject words, std::stop_token stop);

    Clock& m_clock;
    Processes& m_processes;
    const QString m_programs;
    // Numbers the commands, so that a late answer is not taken for the next one's.
    int m_number = 0;
    bool m_wasRefused = false;
};

} // namespace orvane
