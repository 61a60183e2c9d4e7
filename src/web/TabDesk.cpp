/*
 * Shows pages in the browsers' tabs for a request and tidies up when it ends. show() looks for an
 * open tab first, which showExisting() selects, and otherwise may open a new one; what has to be
 * undone goes into the Record in the request's scope. finish() takes that record, asks ending()
 * for the verdict, and puts tabs back or closes them with closeOpened(). showWhatWasAskedFor()
 * uses the same verdict to bring an app forward once the person yields. Calls that change tabs get
 * an empty stop token, so that a stop cannot leave a change half known.
 */
#include "web/TabDesk.h"

#include "base/Text.h"
#include "foundation/OrvaneLog.h"
#include "platform/Windows.h"
#include "request/Understanding.h"
#include "screen/ComposeReader.h"
#include "screen/FocusArbitrator.h"
#include "screen/OpenedElsewhere.h"
#include "screen/ScreenTask.h"
#include "screen/WorkingApp.h"
#include "web/TabInventory.h"

#include <algorithm>

namespace orvane {

namespace {

QString nameOf(const App& app) { return app.name.isEmpty() ? app.id : app.name; }

QString siteOf(const BrowserTab& tab, const QString& otherwise) {
    return tab.host().isEmpty() ? otherwise : tab.host();
}

void log(const QString& message) { OrvaneLog::automation.info("[Tabs] " + message); }

} // namespace

std::vector<App> TabDesk::browsers() const {
    auto apps = m_computer.apps.running();
    std::erase_if(apps, [&](const App& app) {
        return app.kind != App::Kind::regular || !m_computer.browserTabs.knows(app);
    });
    return apps;
}

// The browser that the person names, if its tabs can be seen. People say "firefox" for "Firefox ESR".
std::optional<InstalledApp> TabDesk::namedBrowser(const QUrl& url, const RequestScope& scope) const {
    auto words = Text::words(Text::fold(scope->context.currentWords()));
    auto named = m_computer.apps.appsFor(url);
    // An id like "firefox-esr" is compared by its part before the first "-". If two browsers
    // match, as "firefox" and "firefox-esr" would, the name is ambiguous and neither counts as
    // named.
    std::erase_if(named, [&](const InstalledApp& app) {
        return !m_computer.browserTabs.knows({.id = app.id})
               || !std::ranges::count(words, app.id.section('-', 0, 0));
    });
    return named.size() == 1 ? std::optional(named.front()) : std::nullopt;
}

// A named browser comes first, then the app that the request is working in if it can open the
// address, then the first that appsFor() lists.
std::optional<InstalledApp> TabDesk::browserFor(const QUrl& url, const RequestScope& scope) const {
    if (auto named = namedBrowser(url, scope)) return named;
    auto apps = m_computer.apps.appsFor(url);
    if (apps.empty()) return {};
    auto working = WorkingApp::of(scope, m_computer.apps, m_focus);
    auto found = std::ranges::find(apps, working.value_or(App()).id, &InstalledApp::id);
    return found == apps.end() ? apps.front() : *found;
}

// ---- Seeing them

Task<bool> TabDesk::isPermitted(App browser) {
    auto access = co_await m_computer.browserTabs.access(browser);
    if (access == BrowserTabs::Access::granted) co_return true;
    // insert() succeeds only the first time, so the log line and the wish for access come at most
    // once per browser, however many pages are opened.
    if (m_asked.insert(browser.id).second) {
        log("May not see the tabs of " + nameOf(browser) + "; pages open the old way.");
        if (access == BrowserTabs::Access::notDetermined) accessWanted.send(browser);
    }
    co_return false;
}

// Nothing means that the tabs cannot be seen, which differs from an empty list: show() skips such
// a browser, but can open a new tab in one whose list is empty.
Task<std::optional<std::vector<BrowserTab>>> TabDesk::tabs(App browser, std::stop_token stop) {
    if (!m_computer.browserTabs.knows(browser)) co_return std::nullopt;
    bool permitted = co_await isPermitted(browser);
    if (!permitted) co_return std::nullopt;
    co_return co_await m_computer.browserTabs.tabs(browser, stop);
}

Task<std::vector<QString>> TabDesk::inventory(RequestScope scope) {
    auto working = WorkingApp::of(scope, m_computer.apps, m_focus);
    std::vector<TabInventory> open;
    for (const auto& browser : browsers()) {
        // Looking around is no reason to ask the person.
        auto access = co_await m_computer.browserTabs.access(browser);
        if (access != BrowserTabs::Access::granted) continue;
        auto tabs = co_await m_computer.browserTabs.tabs(browser, scope.stop);
        if (tabs) open.push_back({nameOf(browser), working == browser, *tabs});
    }
    co_return TabInventory::lines(open);
}

// ---- Showing a page

Task<std::optional<TabDesk::Shown>> TabDesk::show(Page page, RequestScope scope) {
    // The wanted browser may not be running. Then `browser` is end() and no new tab is opened
    // here, but a tab already open in another browser can still be used.
    auto wanted = browserFor(page.url, scope);
    auto running = browsers();
    auto browser = std::ranges::find(running, wanted.value_or(InstalledApp()).id, &App::id);
    std::vector<App> candidates;
    if (browser != running.end()) candidates.push_back(*browser);
    // The page may be open in another browser, unless the person said which one they want.
    if (page.intent == OpenIntent::reuse && !namedBrowser(page.url, scope)) {
        for (const auto& other : running) {
            // Asks for the state of access directly, not through isPermitted(), so that a browser
            // which is merely searched does not lead to a question for the person.
            auto access = co_await m_computer.browserTabs.access(other);
            if (!std::ranges::count(candidates, other) && access == BrowserTabs::Access::granted)
                candidates.push_back(other);
        }
    }

    std::optional<std::vector<BrowserTab>> own;
    for (const auto& candidate : candidates) {
        auto open = co_await tabs(candidate, scope.stop);
        if (!open) continue;
        if (browser != running.end() && candidate == *browser) own = open;
        auto tab = TabChoice::selectExisting(page.url, *open, page.intent);
        if (!tab) continue;
        auto shown = co_await showExisting(*tab, *open, candidate, page, scope);
        // Nothing here means that the tab could not be selected, so the next browser gets its
        // turn.
        if (shown) co_return shown;
    }
    // Only the wanted browser gets a new tab, and only if its tabs could be listed.
    if (!own || page.onlyOpen) co_return std::nullopt;

    // A new tab must not come between the person and what they are doing: their next letter would be typed into it.
    bool isBusy = isInFront(*browser) && !m_screen.canPostGlobalInput();
    auto window = TabChoice::preferredWindow(*own, isBusy);
    // preferredWindow() falls back to the front window if no other is free. With a single window,
    // `window` is that one and its order is 1, so while the person is busy there the page gets a
    // window of its own.
    bool isOnlyTheirs = isBusy && std::ranges::any_of(*own, [&](const BrowserTab& tab) {
                            return tab.window == window && tab.windowOrder == 1;
                        });
    bool isNewWindow = page.intent == OpenIntent::newWindow || isOnlyTheirs;
    auto place = isNewWindow ? BrowserTabs::Place::window : BrowserTabs::Place::tab;
    throwIfStopped(scope.stop);
    if (isNewWindow) m_computer.apps.keepBehind(*browser).end();
    // No stop from here on: a tab that opens all the same must be known, to be closed again.
    auto opened = co_await m_computer.browserTabs.open(*browser, page.url, place, window, {});
    if (!opened) co_return std::nullopt;
    bool isEphemeral = page.intent == OpenIntent::lookup;
    // Recorded before anything else can suspend, or finish() might not know of the tab. `previous`
    // is the tab to return to after closing.
    scope->part<Record>().opened.push_back({*browser, opened->tab, opened->previous, isEphemeral});
    log("Opened " + personal(page.url.host()) + " in tab " + QString::number(opened->tab.index)
        + " of window " + QString::number(opened->tab.window)
        + (isEphemeral ? ", to look something up." : "."));
    auto host = page.url.host().isEmpty() ? page.written : page.url.host();
    QString where = place == BrowserTabs::Place::window ? " in a new window." : " in a new tab.";
    co_return Shown{"Opened " + host + where, *browser, opened->tab};
}

// Gives a message even when nothing was switched; only a failed selection gives nothing, which
// lets show() go on. `tabs` is the list from before the switch.
Task<std::optional<TabDesk::Shown>> TabDesk::showExisting(BrowserTab tab, std::vector<BrowserTab> tabs,
                                                          App browser, Page page, RequestScope scope) {
    auto site = siteOf(tab, page.url.host().isEmpty() ? page.written : page.url.host());
    bool isSeen = isInFront(browser) && tab.windowOrder == 1;
    if (isSeen && tab.isCurrent)
        co_return Shown{"Already showing " + site + " in its open tab — no new tab opened.", browser, {}};

    bool isLookup = page.intent == OpenIntent::lookup;
    // In the front window a lookup waits in every case, as the person did not ask to see the page
    // change. A switch they did ask for waits only while input cannot be posted.
    if (isSeen && (isLookup || !m_screen.canPostGlobalInput())) {
        QString reason = isLookup ? "read open background tab" : "switch to requested tab";
        bool yielded = co_await m_screen.awaitUserYield(nameOf(browser), reason, scope);
        if (!yielded) {
            // Counts as shown, so that show() neither tries another browser nor opens a new tab in
            // its place.
            co_return Shown{
                "Paused switching tab in active window because you are typing or scrolling.", browser, {}};
        }
    }
    throwIfStopped(scope.stop);
    bool selected = co_await m_computer.browserTabs.select(browser, tab.id, {});
    if (!selected) co_return std::nullopt;
    // The list is older than the switch, so its current tab is the one that was visible before.
    auto previous = std::ranges::find_if(
        tabs, [&](const BrowserTab& other) { return other.window == tab.window && other.isCurrent; });
    // Only a lookup in the front window is undone later; other switches stay as they are.
    if (isSeen && isLookup && previous != tabs.end())
        scope->part<Record>().switched.push_back({browser, previous->id});
    co_return Shown{"Switched to existing tab on " + site + " — no new tab opened.", browser, {}};
}

// ---- Putting things back

// Whether the last look showed an e-mail that the request wrote in.
static bool leavesEmail(const ScreenTask& task) {
    auto email = task.last ? ComposeReader::currentEmail(*task.last, task) : std::nullopt;
    // A field counts with everything inside it, since the text may have gone into a node below the
    // field itself.
    return email && std::ranges::any_of(email->fields, [&](int field) {
               return std::ranges::any_of(task.last->subtree(field),
                                          [&](const auto& one) { return task.typedInto(one.node); });
           });
}

TabEnding TabDesk::ending(const QString& request, TabEnding::Done done, const RequestScope& scope) {
    // These two come from the scope and replace whatever the caller set.
    done.onlyOpened = scope->part<WorkingApp>().wasOnlyOpened;
    done.leavesText = scope->part<WorkingApp>().showsDocument || leavesEmail(scope->part<ScreenTask>());
    // A later look at the screen may have been for the answer, unless the person asked to open the page.
    if (done.onlyOpened && scope->part<ScreenTask>().shown && !TabChoice::asksToOpen(request)) {
        const auto& understood = scope->part<Understanding>();
        // Opening was not the whole wish if the request needed the web for an answer or reads like
        // a question. "What is the weather", followed by a look at the screen, thus loses
        // onlyOpened, and its tab can be closed.
        bool readsWeb = understood.wants(Need::web) && !TabChoice::asksToSee(understood.task);
        done.onlyOpened = !readsWeb && !TabChoice::isLookupRequest(request);
    }
    return TabEnding::of(request, done);
}

Task<> TabDesk::finish(QString request, TabEnding::Done done, RequestScope scope) {
    // Taken out first: nothing is put back twice.
    auto record = std::exchange(scope->part<Record>(), Record());
    auto ending = this->ending(request, done, scope);
    // What the person wants to see stays where it is.
    if (ending.verdict == TabEnding::Verdict::bringForward) {
        // Otherwise the loop below would go back to the earlier tab, away from the page. With the
        // verdict keep, switches are still undone and only the opened tabs stay.
        record.switched.clear();
        scope->part<ScreenTask>().restored.clear();
    }
    // Backwards, so that each step finds the state it left. After switches from tab 1 to 2 and
    // from 2 to 3, this selects 2 and then 1; forwards would end on 2.
    for (auto switched = record.switched.rbegin(); switched != record.switched.rend(); ++switched)
        co_await m_computer.browserTabs.select(switched->browser, switched->previous, {});
    if (ending.verdict != TabEnding::Verdict::close) {
        if (!record.opened.empty())
            log("Kept " + QString::number(record.opened.size()) + " tab(s) open: " + ending.reason + ".");
        co_return;
    }
    // The newest first here too: if A was opened from P and B from A, closing B returns to A, and
    // closing A returns to P.
    for (auto opened = record.opened.rbegin(); opened != record.opened.rend(); ++opened)
        co_await closeOpened(*opened);
}

Task<> TabDesk::showWhatWasAskedFor(QString request, TabEnding::Done done, RequestScope scope) {
    auto ending = this->ending(request, done, scope);
    if (ending.verdict != TabEnding::Verdict::bringForward || !done.acted) co_return;
    // A file that was opened in the file manager is in front already.
    if (scope->part<OpenedElsewhere>().isInFront(m_computer)) co_return;
    throwIfStopped(scope.stop);
    auto app = WorkingApp::of(scope, m_computer.apps, m_focus);
    if (!app) co_return;
    ToShow wanted{*app, scope->part<WorkingApp>().window};
    if (!wanted.window) wanted.window = FocusArbitrator::lookedWindow(m_computer, *app, scope);
    auto windows = m_computer.windows.all();
    // An unknown window counts as on top, since there is no particular one to raise; then it is
    // enough that the app is in front.
    bool isOnTop = !wanted.window || (!windows.empty() && windows.front().id == wanted.window);
    if (isInFront(*app) && isOnTop) co_return;
    // Several requests may wait here at once. The first to get through takes the whole list and
    // brings all of them forward; those after it find the list empty and do not raise the windows
    // again.
    m_toShow.push_back(wanted);
    // Takes the entry out if the wait ends without showing it, or another request would bring it
    // forward later.
    Subscription waiting([this, wanted] { std::erase(m_toShow, wanted); });
    auto name = app->name.isEmpty() ? "App" : app->name;
    bool yielded = co_await m_screen.awaitUserYield(name, "show requested page", scope);
    if (!yielded) co_return;
    // If several wait, the one requested last ends up in front.
    for (const auto& [one, window] : std::exchange(m_toShow, {})) {
        log("Bringing " + nameOf(one) + " forward for \"" + personal(Text::first(request, 40))
            + "\": " + ending.reason + ".");
        m_computer.apps.activate(one, window);
    }
}

Task<> TabDesk::closeOpened(Record::Opened opened) {
    // Listed afresh, as the person may have moved or closed the tab since. If the tabs cannot be
    // listed, the empty list below means that the tab is left open.
    auto listed = co_await tabs(opened.browser, {});
    auto open = listed.value_or(std::vector<BrowserTab>());
    auto found = std::ranges::find(open, opened.tab.id, &BrowserTab::id);
    if (found == open.end()) co_return log("Left a tab open: it could not be told apart for certain.");
    auto tab = *found;
    // A tab from a lookup is closed even if it is the one in view; any other is left alone while
    // the person has it in front.
    if (!opened.isEphemeral && isInFront(opened.browser) && tab.isCurrent && tab.windowOrder == 1)
        co_return log("Left " + personal(siteOf(tab, "a tab")) + " open: the person is on it.");
    std::vector<qint64> ids{tab.id};
    auto closed = co_await m_computer.browserTabs.close(opened.browser, ids, {});
    // If nothing was closed, the tab is still there, and going back would only hide it.
    if (closed.value_or(0) == 0) co_return;
    log("Closed the tab Orvane opened on " + personal(siteOf(tab, "a page")) + ".");
    // Go back to the previous tab, unless the person has chosen another one meanwhile.
    if (tab.isCurrent && opened.previous)
        co_await m_computer.browserTabs.select(opened.browser, *opened.previous, {});
}

} // namespace orvane
