// Works in the tabs of the person's browsers: shows pages, lists and closes tabs, and puts everything back when a request
// ends. Main thread.
//
//     auto shown = co_await desk.show({.url = url, .intent = OpenIntent::reuse}, scope);
//     …
//     co_await desk.finish(request, done, scope);
//     co_await desk.showWhatWasAskedFor(request, done, scope);
#pragma once

#include "platform/Platform.h"
#include "request/RequestScope.h"
#include "screen/FocusMemory.h"
#include "web/TabChoice.h"

#include <set>

namespace orvane {

class TabDesk {
public:
    // How Orvane may use the screen while the person is there.
    struct Screen {
        // True once the person rests or allows it; false when they go on working.
        std::function<Task<bool>(QString app, QString reason, RequestScope scope)> awaitUserYield;
        // Whether what is in front may be changed without a question.
        std::function<bool()> canPostGlobalInput;
    };

    struct Page {
        QUrl url;
        // The address as the model wrote it.
        QString written;
        OpenIntent intent = OpenIntent::reuse;
        // Show the page only if a tab already has it.
        bool onlyOpen = false;
    };
    struct Shown {
        // For the model.
        QString message;
        App browser;
        // Set when the page got a new tab, which may still be redirected.
        std::optional<BrowserTab> newTab;
    };

    TabDesk(Platform computer, const FocusMemory& focus, Screen screen)
        : m_computer(computer), m_focus(focus), m_screen(std::move(screen)) {}

    // Sent once for each browser, to ask the person whether Orvane may see its tabs.
    Signal<App> accessWanted;

    // Running browsers whose tabs could be seen, by their names.
    std::vector<App> browsers() const;
    // The app for the address: the one that the person names, else the one in which they work, else their usual one.
    std::optional<InstalledApp> browserFor(const QUrl& url, const RequestScope& scope) const;

    // Nothing when that browser's tabs cannot be seen: the caller then opens the page in the system's way.
    Task<std::optional<Shown>> show(Page page, RequestScope scope);
    // Nothing when they cannot be read. Asks for the person's permission if needed, and does not wait for it.
    Task<std::optional<std::vector<BrowserTab>>> tabs(App browser, std::stop_token stop);
    // The open tabs of all browsers that Orvane may see, as lines for the model.
    Task<std::vector<QString>> inventory(RequestScope scope);

    // Call this at the end of every request, even a stopped one.
    Task<> finish(QString request, TabEnding::Done done, RequestScope scope);
    // Call this after `finish`. It waits until the person pauses; the next request may begin meanwhile.
    Task<> showWhatWasAskedFor(QString request, TabEnding::Done done, RequestScope scope);

private:
    // Everything that one request did.
    struct Record {
        struct Opened {
            App browser;
            BrowserTab tab;
            std::optional<qint64> previous;
            // Opened only to look something up.
            bool isEphemeral = false;
        };
        // A window that shows another tab for as long as something is looked up.
        struct Switched {
            App browser;
            qint64 previous = 0;
        };
        std::vector<Opened> opened;
        std::vector<Switched> switched;
    };

    std::optional<InstalledApp> namedBrowser(const QUrl& url, const RequestScope& scope) const;
    Task<bool> isPermitted(App browser);
    bool isInFront(const App& browser) const { return m_computer.apps.frontmost() == browser; }
    // Nothing when the tab could not be shown.
    Task<std::optional<Shown>> showExisting(BrowserTab tab, std::vector<BrowserTab> tabs, App browser,
                                            Page page, RequestScope scope);
    static TabEnding ending(const QString& request, TabEnding::Done done, const RequestScope& scope);
    Task<> closeOpened(Record::Opened opened);

    Platform m_computer;
    const FocusMemory& m_focus;
    Screen m_screen;
    // The ids of the browsers for which access was requested.
    std::set<QString> m_asked;
    // The windows to show once the person pauses, oldest first.
    struct ToShow {
        App app;
        std::optional<quint64> window;
        bool operator==(const ToShow&) const = default;
    };
    std::vector<ToShow> m_toShow;
};

} // namespace orvane
