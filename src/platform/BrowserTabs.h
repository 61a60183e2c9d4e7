// The tabs of the person's own browsers. Nothing here takes the focus from another app. Whoever needs the person's leave
// to see them gets no answer without it. Main thread.
#pragma once

#include "platform/Apps.h"

namespace orvane {

struct BrowserTab {
    // The browser's own numbers, the same for as long as they are open.
    qint64 window = 0;
    qint64 id = 0;
    // 1 is the window in front, and the first tab of a window.
    int windowOrder = 1;
    int index = 1;
    // The one that its window shows.
    bool isCurrent = false;
    QString url;
    QString title;

    // In small letters; empty when the address has none.
    QString host() const { return QUrl(url).host().toLower(); }
    bool operator==(const BrowserTab&) const = default;
};

class BrowserTabs {
public:
    enum class Access {
        granted,
        // The person agreed, and the browser runs since before that.
        fromNextStart,
        notDetermined,
        denied
    };

    struct Opened {
        BrowserTab tab;
        // Which tab the window showed before; nothing for a new window.
        std::optional<qint64> previous;
    };
    enum class Place { tab, window };

    virtual ~BrowserTabs() = default;

    // Whether the tabs of such an app can be seen at all.
    virtual bool knows(const App& app) const = 0;
    // Never asks the person.
    virtual Task<Access> access(App browser) = 0;
    // The person has agreed: does what the browser needs. The desktop may ask for their password.
    virtual Task<Access> request(App browser) = 0;
    // Nothing is determined any more, for any browser. False when something of it is left.
    virtual bool forget() = 0;

    // What could not be done, or not within some seconds, gives nothing.
    // Window by window, the one in front first.
    virtual Task<std::optional<std::vector<BrowserTab>>> tabs(App browser, std::stop_token stop) = 0;
    // Shows the tab in its window.
    virtual Task<bool> select(App browser, qint64 tab, std::stop_token stop) = 0;
    // Shows the page in a new tab, in the given window when it is still there; in a new window where there is no other.
    virtual Task<std::optional<Opened>> open(App browser, QUrl url, Place place, std::optional<qint64> window,
                                             std::stop_token stop) = 0;
    // Gives how many were closed; some may have been gone.
    virtual Task<std::optional<int>> close(App browser, std::vector<qint64> tabs, std::stop_token stop) = 0;
};

} // namespace orvane
