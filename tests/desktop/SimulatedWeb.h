// The tabs of the simulated browsers, and the pages that are read in the background.
//
//     desktop.apps.open({.name = "Chromium", .opens = {"https"}});
//     desktop.tabs.of("chromium") = {{.window = 1, .id = 5, .isCurrent = true, .url = "https://news.example/"}};
#pragma once

#include "platform/BrowserTabs.h"
#include "platform/WebView.h"

#include <algorithm>
#include <map>

namespace orvane {

// Each browser is one entry in m_browsers, and the commands work on that entry's list of tabs. The
// app's id is the key throughout, so a list filled through of() is the one that tabs, select, open
// and close see.
class SimulatedTabs : public BrowserTabs {
public:
    // The tabs by the app's id. The call makes the app a browser.
    std::vector<BrowserTab>& of(const QString& app) { return m_browsers[app]; }
    std::map<QString, Access> accesses;
    // The browser accepts commands but does nothing.
    bool isStuck = false;
    // Redirects from one address to the next.
    std::map<QString, QString> redirects;
    // The commands in order: "select 5", "open https://news.example", "close 5".
    std::vector<QString> done;

    bool knows(const App& app) const override { return m_browsers.contains(app.id); }
    // An app without an entry in accesses counts as granted, so a test enters only what differs
    // from that.
    Task<Access> access(App browser) override {
        auto found = accesses.find(browser.id);
        co_return found == accesses.end() ? Access::granted : found->second;
    }
    Task<Access> request(App browser) override {
        accesses[browser.id] = Access::granted;
        co_return Access::granted;
    }
    // Only browsers that already have a list are reset. A later request() sets the app back to
    // granted.
    bool forget() override {
        for (const auto& [id, tabs] : m_browsers) accesses[id] = Access::notDetermined;
        return true;
    }

    // A stuck browser gives no value, which differs from a browser with an empty list. Asking
    // through of() also makes an unknown app a browser.
    Task<std::optional<std::vector<BrowserTab>>> tabs(App browser, std::stop_token) override {
        if (isStuck) co_return std::nullopt;
        co_return std::optional(of(browser.id));
    }
    // A tab that is not there is refused before anything is noted, so done holds only selections
    // that took place.
    Task<bool> select(App browser, qint64 id, std::stop_token) override {
        auto& tabs = of(browser.id);
        auto chosen = std::ranges::find(tabs, id, &BrowserTab::id);
        if (isStuck || chosen == tabs.end()) co_return false;
        done.push_back("select " + QString::number(id));
        show(tabs, *chosen);
        co_return true;
    }
    Task<std::optional<Opened>> open(App browser, QUrl url, Place place, std::optional<qint64> window,
                                     std::stop_token) override {
        if (isStuck) co_return std::nullopt;
        auto& tabs = of(browser.id);
        // New ids count up from 100, so a test's own tabs should keep below that. A new window
        // takes its number from the same counter.
        BrowserTab tab{.window = window.value_or(1), .id = m_next++, .url = url.toString()};
        if (place == Place::window || tabs.empty()) tab.window = m_next++;
        done.push_back("open " + tab.url + (place == Place::window ? " in a window" : ""));
        // The result is filled in before the index and the redirect are worked out, and only
        // previous is set after that.
        Opened opened{.tab = tab, .previous = {}};
        for (const auto& other : tabs) {
            if (other.window != tab.window) continue;
            // The last tab of the window in list order decides the place: after one with index 2,
            // the new tab gets 3.
            tab.windowOrder = other.windowOrder;
            tab.index = other.index + 1;
            if (other.isCurrent) opened.previous = other.id;
        }
        if (redirects.contains(tab.url)) tab.url = redirects[tab.url];
        tabs.push_back(tab);
        // The tab is taken from the list again because show() must mark the stored one, not the
        // local tab.
        show(tabs, tabs.back());
        co_return std::optional(opened);
    }
    // All the ids asked for are noted, but only tabs that existed are counted: closing 5 and 9
    // where only 5 is open notes two commands and returns 1.
    Task<std::optional<int>> close(App browser, std::vector<qint64> ids, std::stop_token) override {
        if (isStuck) co_return std::nullopt;
        auto& tabs = of(browser.id);
        for (auto id : ids) done.push_back("close " + QString::number(id));
        int closed = int(
            std::erase_if(tabs, [&](const BrowserTab& tab) { return std::ranges::count(ids, tab.id) > 0; }));
        co_return std::optional(closed);
    }

private:
    // One tab per window is current. Tabs of other windows keep their mark.
    static void show(std::vector<BrowserTab>& tabs, const BrowserTab& chosen) {
        auto [id, window] = std::pair(chosen.id, chosen.window);
        for (auto& tab : tabs) {
            if (tab.window == window) tab.isCurrent = tab.id == id;
        }
    }

    std::map<QString, std::vector<BrowserTab>> m_browsers;
    qint64 m_next = 100;
};

struct SimulatedWebView : WebView {
    // The pages by address. Other addresses do not load.
    std::map<QString, WebPage> pages;

    // The address must match its key as text, letter for letter. An unknown one fails at once,
    // without waiting for the given time.
    Task<WebPage> read(QUrl url, Duration, Reach, std::stop_token) override {
        auto found = pages.find(url.toString());
        if (found == pages.end()) throw Error("Timed out loading page in background.");
        co_return WebPage(found->second);
    }
};

} // namespace orvane
