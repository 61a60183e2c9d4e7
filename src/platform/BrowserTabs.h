// The tabs of the person's own browsers. Nothing here takes the focus from another app. Browsers that need the person's
// permission give no answer without it. Main thread.
#pragma once

#include "platform/Apps.h"

namespace orvane {

struct BrowserTab {
    // The browser's own numbers, stable while the window and the tab are open.
    qint64 window = 0;
    qint64 id = 0;
    // Both count from 1: the front window, and the first tab of a window.
    int windowOrder = 1;
    int index = 1;
    // Its window shows this tab.
    bool isCurrent = false;
    QString url;
    QString title;

    // In lower case; empty when the address has no host.
    QString host() const { return QUrl(url).host().toLower(); }
    bool operator==(const BrowserTab&) const = default;
};

class BrowserTabs {
public:
    enum class Access {
        granted,
        // The person agreed, but the browser must be restarted first.
        fromNextStart,
        notDetermined,
        denied
    };

    struct Opened {
        BrowserTab tab;
        // The tab that the window showed before; nothing for a new window.
        std::optional<qint64> previous;
    };
    enum class Place { tab, window };

    virtual ~BrowserTabs() = default;

    // Whether the tabs of this app can be read at all.
    virtual bool knows(const App& app) const = 0;
    // Never asks the person.
    virtual Task<Access> access(App browser) = 0;
    // Call it after the person agreed: sets up what the browser needs. The desktop may ask for their password.
    virtual Task<Access> request(App browser) = 0;
    // Resets the access to notDetermined for all browsers. False when something could not be removed.
    virtual bool forget() = 0;

    // The calls below return nothing when they fail or take more than some seconds.
    // Window by window, the front one first.
    virtual Task<std::optional<std::vector<BrowserTab>>> tabs(App browser, std::stop_token stop) = 0;
    virtual Task<bool> select(App browser, qint64 tab, std::stop_token stop) = 0;
    // Opens the page in a new tab of the given window, if that is still open; in a new window if the browser has none.
    virtual Task<std::optional<Opened>> open(App browser, QUrl url, Place place, std::optional<qint64> window,
                                             std::stop_token stop) = 0;
    // Returns how many tabs were closed; some may have been gone already.
    virtual Task<std::optional<int>> close(App browser, std::vector<qint64> tabs, std::stop_token stop) = 0;
};

} // namespace orvane
