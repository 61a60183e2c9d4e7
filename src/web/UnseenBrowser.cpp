#include "web/UnseenBrowser.h"

#include "platform/Accessibility.h"
#include "platform/Windows.h"
#include "screen/WorkingApp.h"

#include <algorithm>

namespace orvane {

// The page that the request opened last in a browser whose tabs cannot be seen.
struct OpenedPage {
    QUrl url;
    QString browser;
    Duration at{0};
};

Task<ToolResult> UnseenBrowser::open(QUrl url, QString written, InstalledApp browser, RequestScope scope) {
    bool isThere = co_await isOpened(url, browser, scope);
    if (isThere) {
        co_return ToolResult::ok("Already opened " + url.host()
                                 + " in the browser, so not again. look_at_screen shows it.");
    }
    throwIfStopped(scope.stop);
    auto front = m_computer.apps.frontmost();
    if (front && front->id == browser.id) {
        bool yielded = co_await m_screen.awaitUserYield(browser.name, "show requested page", scope);
        if (!yielded) {
            co_return ToolResult::failed("Not opened: the person is working in " + browser.name
                                         + " just now. Try again in a moment.");
        }
    }
    scope->part<WorkingApp>().window.reset();
    try {
        auto apps = m_computer.apps.running();
        auto windows = m_computer.windows.all();
        auto running = std::ranges::find_if(apps, [&](const App& one) {
            return one.id == browser.id && std::ranges::count(windows, one.pid, &Window::pid);
        });
        if (running != apps.end()) {
            co_await openBeside(url, browser, *running, scope);
        } else {
            co_await m_computer.apps.openBehind(url, browser);
        }
    } catch (const Error&) {
        co_return ToolResult::failed("Could not open " + written + ".");
    }
    auto state = co_await workIn(browser, scope);
    if (state != State::hasEnded) scope->part<OpenedPage>() = {url, browser.id, m_clock.steady()};
    switch (state) {
    case State::showsWindow:
        // There is no way to find out whether the page was loaded.
        co_return ToolResult::ok("Opened " + url.host()
                                 + " in the browser. look_at_screen shows whether the page has loaded.");
    case State::isStarting:
        co_return ToolResult::ok(
            browser.name + " is still starting, with " + url.host()
            + " as its page. Do not open it again; look_at_screen shows it once it is there.");
    case State::hasEnded:
        break;
    }
    co_return ToolResult::failed("Could not open " + written + ": " + browser.name + " did not start.");
}

// Whether the page is open already, or its browser is still starting with it.
Task<bool> UnseenBrowser::isOpened(QUrl url, InstalledApp browser, RequestScope scope) {
    constexpr Duration longestStart = 20s;
    const auto& opened = scope->part<OpenedPage>();
    if (opened.url != url || opened.browser != browser.id) co_return false;
    bool isTold = false;
    for (const auto& app : m_computer.apps.running()) {
        if (app.id != browser.id) continue;
        auto windows = co_await m_computer.accessibility.windows(app.pid);
        for (size_t i = 0; i < windows.size(); ++i) {
            auto page = co_await m_computer.accessibility.page(windows[i]);
            if (page == url) co_return true;
            isTold |= page && !page->host().isEmpty();
        }
    }
    co_return !isTold && m_clock.steady() - opened.at < longestStart;
}

// Opens a new window behind the person's, as they may be filling in a form in the browser's other windows. Later looks
// at the screen use the new window.
Task<> UnseenBrowser::openBeside(QUrl url, InstalledApp browser, App running, RequestScope scope) {
    constexpr Duration longest = 5s;
    auto before = co_await m_computer.accessibility.windows(running.pid);
    auto windows = m_computer.windows.all();
    co_await m_computer.apps.openBehind(url, browser);
    for (auto deadline = m_clock.steady() + longest; m_clock.steady() < deadline;) {
        co_await m_clock.sleep(50ms, scope.stop);
        auto all = m_computer.windows.all();
        auto opened = std::ranges::find_if(all, [&](const Window& one) {
            return one.pid == running.pid && !std::ranges::count(windows, one.id, &Window::id);
        });
        if (opened == all.end()) continue;
        scope->part<WorkingApp>().window = opened->id;
        auto page = co_await newWindow(running, before, opened->title);
        if (!page) continue;
        scope->part<ScreenTask>().ownWindow = std::move(page);
        co_return;
    }
}

// On the first look, a browser may report none of its windows, and later all of them.
Task<std::optional<ScreenTask::OwnWindow>>
UnseenBrowser::newWindow(App browser, std::vector<ElementHandle> before, QString title) {
    auto& port = m_computer.accessibility;
    auto others = co_await port.windows(browser.pid);
    std::optional<ElementHandle> found;
    for (size_t i = 0; i < others.size() && !found; ++i) {
        if (std::ranges::count(before, others[i])) continue;
        auto facts = co_await port.read(others[i]);
        if (!before.empty() || (facts && facts->title == title)) found = others[i];
    }
    if (!found) co_return std::nullopt;
    std::erase(others, *found);
    co_return ScreenTask::OwnWindow{*found, std::move(others)};
}

// Makes the browser the app to work in once it shows a window. A first start takes many seconds. A browser that has
// ended by then, or never started, will show nothing.
Task<UnseenBrowser::State> UnseenBrowser::workIn(InstalledApp browser, RequestScope scope) {
    constexpr Duration longestStart = 15s, longestAbsence = 3s;
    auto start = m_clock.steady(), lastSeen = start;
    while (true) {
        auto now = m_clock.steady();
        auto running = m_computer.apps.running();
        auto app = std::ranges::find(running, browser.id, &App::id);
        if (app != running.end()) {
            lastSeen = now;
            scope->part<WorkingApp>().app = *app;
            if (std::ranges::count(m_computer.windows.all(), app->pid, &Window::pid))
                co_return State::showsWindow;
        }
        if (now - lastSeen >= longestAbsence) co_return State::hasEnded;
        if (now - start >= longestStart) co_return State::isStarting;
        co_await m_clock.sleep(200ms, scope.stop);
    }
}

} // namespace orvane
