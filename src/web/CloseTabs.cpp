/*
 * Closes browser tabs in two steps with the person's approval between them. `prepare` picks
 * browsers and tabs, writes a summary to read, and stores the approved tab ids under each
 * browser's identity in the arguments; the tabs as they looked go into the request's `Asked` part.
 * `close` runs later with those arguments and has `closeIn` read the open tabs again, so that just
 * tabs that were approved and still show the same page are closed. Both steps must share one
 * request scope, or `closeIn` finds nothing to compare with.
 */
#include "web/CloseTabs.h"

#include "base/Phrases.h"
#include "base/Text.h"
#include "screen/AppFinder.h"
#include "screen/WorkingApp.h"
#include "tools/TaskPlan.h"
#include "tools/With.h"

#include <algorithm>

namespace orvane {

namespace {

enum class Scope { current, matching, all };

// A missing or unknown scope gives no value, and `prepare` refuses it instead of choosing one.
std::optional<Scope> scopeOf(const JsonObject& arguments) {
    auto name = arguments["scope"].stringValue();
    if (name == "current") return Scope::current;
    if (name == "matching") return Scope::matching;
    return name == "all" ? std::optional(Scope::all) : std::nullopt;
}

QString nameOf(const App& app) { return app.name.isEmpty() ? app.id : app.name; }

// The system can give an ended process's number to a new one. With the start time added, a
// restarted browser does not inherit the approval of the earlier one.
QString identity(const App& app) { return QString::number(app.pid) + ":" + QString::number(app.startedAt); }

// The tabs that the person was asked about, as they were then.
struct Asked {
    // Filled by `prepare` for all chosen browsers together and read by `closeIn`.
    std::vector<BrowserTab> tabs;
};

// Pages count news in their title and change their address while they are used, so one of the two is enough.
bool showsSamePage(const BrowserTab& tab, const BrowserTab& before) {
    // Two empty titles prove nothing, so a tab without a title must keep its address to count as
    // the same page.
    bool hasSameTitle = !tab.title.isEmpty() && tab.title == before.title;
    return tab.id == before.id && (tab.url == before.url || hasSameTitle);
}

// What both steps need. `focus` and `desk` are references, so they must outlive the tool that
// holds a copy of this.
struct Closing {
    Platform computer;
    const FocusMemory& focus;
    TabDesk& desk;

    // The running browsers that the words name; without words, the one in which the person works, or all.
    std::vector<App> browsers(const QString& words, const RequestScope& scope) const {
        static const Phrases everyone{"all", "all browsers", "browsers", "tất cả"};
        auto all = desk.browsers();
        auto wanted = Text::fold(words);
        if (everyone.contains(wanted)) return all;
        // An app that `browserTabs` knows settles the choice. Otherwise an empty wish falls back
        // to all browsers, while given words filter them by name or id, with both sides folded
        // alike.
        auto meant = wanted.isEmpty() ? WorkingApp::of(scope, computer.apps, focus)
                                      : AppFinder::running(computer.apps, words.trimmed());
        if (meant && computer.browserTabs.knows(*meant)) return {*meant};
        if (wanted.isEmpty()) return all;
        std::erase_if(all, [&](const App& app) {
            return !Text::fold(nameOf(app)).contains(wanted) && !Text::fold(app.id).contains(wanted);
        });
        return all;
    }

    // "Current" means the current tab of the window with order 1, since other windows have a
    // current tab too. `word` matters for `matching` alone and must not be empty there: every text
    // contains the empty string, so all tabs would be chosen. `prepare` refuses that case
    // beforehand.
    static std::vector<BrowserTab> chosen(const std::vector<BrowserTab>& tabs, Scope scope,
                                          const QString& word) {
        std::vector<BrowserTab> chosen;
        for (const auto& tab : tabs) {
            bool isMeant = scope == Scope::all
                           || (scope == Scope::current && tab.isCurrent && tab.windowOrder == 1)
                           || (scope == Scope::matching
                               && (tab.url.contains(word, Qt::CaseInsensitive)
                                   || tab.title.contains(word, Qt::CaseInsensitive)));
            if (isMeant) chosen.push_back(tab);
        }
        return chosen;
    }
};

// Empty if the person permits it.
Task<QString> missingPermission(Closing closing, App browser) {
    auto access = co_await closing.computer.browserTabs.access(browser);
    if (access == BrowserTabs::Access::granted) co_return QString();
    co_return "Automation permission for " + browser.id
        + " is required in Orvane's settings, under Permissions.";
}

// Changes no tab. It either refuses with a reason or returns the arguments with "browsers",
// "summary" and "tabs" added, the last being what `close` goes by.
Task<Tool::Preparation> prepare(Closing closing, JsonObject arguments, RequestScope scope) {
    using Preparation = Tool::Preparation;
    auto which = scopeOf(arguments);
    if (!which) co_return Preparation::refused("scope must be current, matching, or all.");
    auto word = arguments.text("matching").trimmed();
    // A given word limits the choice to the tabs that match it.
    if (!word.isEmpty() && which == Scope::all) which = Scope::matching;
    // This must come after the line above, which can turn `all` into `matching`, and before
    // `chosen` is called.
    if (which == Scope::matching && word.isEmpty())
        co_return Preparation::refused("matching needs the site or title word to match.");
    auto browsers = closing.browsers(arguments.text("browser"), scope);
    if (browsers.empty())
        co_return Preparation::refused("No scriptable browser (Chromium or Firefox) is open.");

    std::vector<QString> names, missing;
    JsonObject approved;
    // One page in each line, for the person to read.
    QString pages;
    // Becomes false as soon as one browser's tabs cannot be read. Then an empty list does not
    // prove that there is nothing to close.
    bool isRead = true;
    auto& asked = scope->part<Asked>().tabs;
    // The part belongs to the request, so tabs from an earlier preparation in it would otherwise
    // still count as asked about.
    asked.clear();
    for (const auto& browser : browsers) {
        names.push_back(nameOf(browser));
        auto permission = co_await missingPermission(closing, browser);
        if (!permission.isEmpty()) missing.push_back(permission);
        auto tabs = co_await closing.desk.tabs(browser, scope.stop);
        isRead &= tabs.has_value();
        JsonArray ids;
        for (const auto& tab : Closing::chosen(tabs.value_or(std::vector<BrowserTab>()), *which, word)) {
            ids.push_back(tab.id);
            asked.push_back(tab);
            pages += "\n" + (tab.title.isEmpty() ? tab.url : tab.title).simplified();
        }
        // Null means that the tabs could not be read, an empty array that none was chosen.
        // `closeIn` reports the first as a failure and the second as zero closed tabs.
        approved.set(identity(browser), tabs ? JsonValue(ids) : JsonValue());
    }
    // Refused only when every browser lacks permission. With one of two missing, the preparation
    // goes on, and `closeIn` reports the other.
    if (missing.size() == browsers.size()) co_return Preparation::refused(Text::joined(missing, " "));
    auto where = Text::joined(names, ", ");
    if (isRead && pages.isEmpty()) {
        auto none = which == Scope::matching ? "No open tab matches \"" + word + "\"" : "No tab is open";
        co_return Preparation::refused(none + " in " + where + "; there is nothing to close.");
    }
    arguments.set("browsers", where);
    auto language = scope->part<TaskPlan>().language;
    auto what = which == Scope::current ? L10n::format(L10n::Key::closeCurrentTab, language, {where})
                : which == Scope::all   ? L10n::format(L10n::Key::closeAllTabs, language, {where})
                                        : L10n::format(L10n::Key::closeMatchingTabs, language, {word, where});
    // Each page in `pages` begins with a line break, so the list starts on its own line below the
    // question.
    arguments.set("summary", what + pages);
    arguments.set("tabs", approved);
    co_return Preparation::ready(arguments);
}

// The result for one browser. Approved tabs that are already gone appear in neither number.
struct Closed {
    int count = 0;
    // Stayed open because the person has gone on to another page in them.
    int changed = 0;
};

// Throws an Error when no tab could be closed.
Task<Closed> closeIn(Closing closing, App browser, JsonValue approved, RequestScope scope) {
    auto& tabs = closing.computer.browserTabs;
    auto missing = co_await missingPermission(closing, browser);
    if (!missing.isEmpty()) throw Error(missing);
    Error failure("Could not close tabs in " + browser.id + ".");
    // Null here comes from a browser whose tabs could not be read during preparation, so the
    // person approved no list for it.
    if (!approved.array()) throw failure;
    if (approved.array()->empty()) co_return Closed();
    // Time has passed since the question, so the tabs are read afresh. Of three approved tabs, say
    // one is gone, one shows another page and one is unchanged: `ids` gets one entry and `changed`
    // becomes 1.
    auto open = co_await tabs.tabs(browser, scope.stop);
    if (!open) throw failure;
    const auto& asked = scope->part<Asked>().tabs;
    std::vector<qint64> ids;
    Closed closed;
    for (const auto& tab : *open) {
        // Tabs opened since the question are not in the approved list and are passed over without
        // being counted.
        if (!std::ranges::count(*approved.array(), JsonValue(tab.id))) continue;
        bool isSame =
            std::ranges::any_of(asked, [&](const BrowserTab& before) { return showsSamePage(tab, before); });
        if (isSame) ids.push_back(tab.id);
        closed.changed += !isSame;
    }
    if (ids.empty()) co_return closed;
    // The last chance to stop before tabs are closed.
    throwIfStopped(scope.stop);
    auto count = co_await tabs.close(browser, ids, scope.stop);
    if (!count) throw failure;
    closed.count = *count;
    co_return closed;
}

// Handles the browsers one after another. An error in one becomes an issue in the report, and the
// rest still get their turn.
Task<ToolResult> close(Closing closing, JsonObject arguments, RequestScope scope) {
    auto approved = arguments["tabs"];
    auto browsers = closing.desk.browsers();
    // The person was not asked about browsers that were started since.
    std::erase_if(browsers, [&](const App& browser) {
        return !approved.object() || !approved.object()->contains(identity(browser));
    });
    if (browsers.empty()) co_return ToolResult::failed("No scriptable browser is open.");
    std::vector<QString> closed, issues;
    for (const auto& browser : browsers) {
        try {
            auto done = co_await closeIn(closing, browser, approved[identity(browser)], scope);
            // A browser with nothing to close is listed with 0 and counts as done. If its approved
            // tabs all moved on to other pages, it appears as an issue alone.
            if (done.count > 0 || done.changed == 0)
                closed.push_back(nameOf(browser) + ": " + QString::number(done.count));
            if (done.changed > 0) {
                issues.push_back(nameOf(browser) + ": " + QString::number(done.changed)
                                 + " left open, showing another page than the person agreed to close.");
            }
        } catch (const Error& error) {
            issues.push_back(nameOf(browser) + ": " + error.description);
        }
    }
    auto problems = Text::joined(issues, " ");
    // The whole call fails only if no browser made it into `closed`; otherwise issues are added to
    // a successful report.
    if (closed.empty()) co_return ToolResult::failed(problems);
    auto report = "Closed tabs (" + Text::joined(closed, ", ") + ").";
    co_return ToolResult::ok(issues.empty() ? report : report + " Issues: " + problems);
}

} // namespace

// Binds one `Closing` to both steps. `preparedKeys` names the three arguments that `prepare` sets
// itself, so they are not among the parameters described to the model.
Tool CloseTabs::tool(Platform computer, const FocusMemory& focus, TabDesk& desk) {
    Closing closing{computer, focus, desk};
    return {.name = "close_tabs",
            .description =
                "Closes browser tabs: the active tab ('current'), tabs matching a word/domain ('matching'), "
                "or every tab across windows ('all').",
            .parameters = {{"scope", JsonSchema::choice({"current", "matching", "all"},
                                                        "Which tabs to close: current, matching, or all")},
                           {"browser",
                            JsonSchema::string(
                                "Browser name e.g. Firefox, Google Chrome, or 'all'; leave out for active "
                                "or all running browsers"),
                            false},
                           {"matching",
                            JsonSchema::string("Domain or title substring when scope is 'matching'"), false}},
            .tier = SecurityTier::sensitive,
            .prepare = with(closing, prepare),
            .preparedKeys = {"summary", "browsers", "tabs"},
            .run = with(closing, close),
            .nature = {.alwaysShown = true, .proves = {Deed::closing}, .title = L10n::Key::stepCloseTabs}};
}

} // namespace orvane
