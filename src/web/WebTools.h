// The model's tools for the web: search, read a page unseen, show one in the person's browser, close tabs. Main thread.
//
//     WebTools web({.computer = computer, .clock = clock, .settings = settings, .focus = focus, .screen = screen});
//     for (auto& tool : web.all()) registry.add(std::move(tool));
#pragma once

#include "base/Settings.h"
#include "tools/Tool.h"
#include "web/HeadlessWebReader.h"
#include "web/TabDesk.h"
#include "web/UnseenBrowser.h"

namespace orvane {

class WebTools {
public:
    struct Services {
        Platform computer;
        Clock& clock;
        const Settings& settings;
        const FocusMemory& focus;
        TabDesk::Screen screen;
        Web::Peers peers = Web::Peers::system();
    };

    explicit WebTools(Services services);

    // In the order in which the model reads them.
    std::vector<Tool> all();
    TabDesk& tabs() { return m_tabs; }
    Web& pages() { return m_web; }

    // Shows a page under the same rules as `open_url`.
    Task<ToolResult> openPage(QString address, bool newTab, bool newWindow, RequestScope scope);

private:
    Tool webAnswer();
    Tool readWebPage();
    Tool openUrl();

    Task<ToolResult> answer(QString query, RequestScope scope);
    Task<ToolResult> read(QString address, RequestScope scope);
    // The page as text for the model, if reading it is enough.
    Task<std::optional<QString>> readInBackground(QUrl url, RequestScope scope);
    Task<> followRedirect(QUrl url, App browser, BrowserTab tab, RequestScope scope);
    // Sites that may be opened even after something untrusted was read: those of the person's own settings.
    std::set<QString> ownSites() const;
    // Asks the person about a call's address where needed. `isUnseen`: the page is read in the background.
    Task<Tool::Preparation> prepare(JsonObject arguments, bool isUnseen, RequestScope scope);
    Task<Tool::Preparation> prepareSearch(JsonObject arguments, RequestScope scope);

    Services m_services;
    Web m_web;
    HeadlessWebReader m_reader;
    TabDesk m_tabs;
    UnseenBrowser m_unseenBrowser;
};

} // namespace orvane
