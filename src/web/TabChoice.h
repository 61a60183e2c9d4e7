// Decides by the person's own words how to open a page (in an open tab, in a new one, or only to look something up), in
// which tab or window, and what happens to it when the request ends.
#pragma once

#include "platform/BrowserTabs.h"

namespace orvane {

enum class OpenIntent {
    newWindow,
    newTab,
    // Something is looked up: the tab is closed afterwards.
    lookup,
    // A tab that already shows the page or, for the front page of a site, the site.
    reuse,
};

// Whether the tabs that a request opened are kept, shown or closed.
struct TabEnding {
    enum class Verdict { keep, bringForward, close };

    struct Done {
        bool playsMusic = false;
        bool sent = false;
        // A message was proposed, and the person did not send it.
        bool sendNotMade = false;
        // Something was opened or worked in.
        bool acted = false;
        // The request only opened an app or a page and read no answer there: the person wanted to see it.
        bool onlyOpened = false;
        // A letter or document that the request wrote is open.
        bool leavesText = false;
    };

    Verdict verdict = Verdict::close;
    // For the log.
    QString reason;
    bool operator==(const TabEnding&) const = default;

    static TabEnding of(const QString& request, const Done& done);
};

namespace TabChoice {

// The model's wishes count only if the person said nothing about it.
OpenIntent resolvedIntent(const QString& request, bool modelNewTab, bool modelNewWindow);
bool isLookupRequest(const QString& request);
// "Open the news", "show me the shop".
bool asksToSee(const QString& request);
// The same, and "go to the library and search for a book".
bool asksToOpen(const QString& request);

// The tab of one browser in which the page can be shown without a new one.
std::optional<BrowserTab> selectExisting(const QUrl& url, const std::vector<BrowserTab>& tabs,
                                         OpenIntent intent);
// The window for a new tab, one where it hides nothing that the person is busy with.
std::optional<qint64> preferredWindow(const std::vector<BrowserTab>& tabs, bool avoidFrontWindow);
// A call, a payment, something being written.
bool isBusyInteractiveTab(const BrowserTab& tab);

} // namespace TabChoice
} // namespace orvane
