/*
 * Offers the model its web tools and carries out their calls. A call first goes through a prepare
 * step, which settles the address or query and the question for the person, and then through a run
 * step, which checks the request's context again before it fetches or opens. Searching and reading
 * share one Web object, while showing a page goes through the tab desk, with the unseen browser as
 * the last resort. A shown page also leaves its host and browser in the request's scope, which the
 * later steps of the same request share.
 */
#include "web/WebTools.h"

#include "base/Text.h"
#include "foundation/MusicSite.h"
#include "foundation/OrvaneLog.h"
#include "foundation/RegisteredDomain.h"
#include "foundation/WebAddress.h"
#include "screen/ScreenSession.h"
#include "screen/WorkingApp.h"
#include "tools/Leaving.h"
#include "tools/StepTexts.h"
#include "tools/With.h"
#include "web/CloseTabs.h"
#include "web/Digest.h"

#include <algorithm>

namespace orvane {

namespace {

constexpr Duration readingLimit = 10s;
// Both ways of reading use this, so the model gets the same amount of a page whether it called
// read_web_page or open_url answered a lookup in the background.
constexpr qsizetype pageLength = 5500;

QString quoted(const QString& text) { return "\"" + text + "\""; }

// Callers pass text that has been through WebAddress::completed and turn an empty result into a
// refusal for the model.
std::optional<QUrl> webAddress(const QString& text) {
    QUrl url(text);
    return WebAddress::isOne(url) ? std::optional(url) : std::nullopt;
}

// Shared by web_answer and read_web_page, which add their own details to the copy. open_url does
// not use it, since its usual result is a short message and not the text of a page.
ToolNature readsTheWeb() {
    return {.alwaysShown = true,
            .needs = {Need::web},
            .changesSomething = false,
            .readsForAnswer = true,
            .taints = true,
            .title = L10n::Key::stepSearch,
            .doing = L10n::Key::searchingWeb};
}

} // namespace

// Members are initialised in the order in which the header declares them. m_services has to come
// first, because the argument is moved from and the others read the member; m_web has to exist
// before m_reader is given it.
WebTools::WebTools(Services services)
    : m_services(std::move(services)),
      m_web(m_services.clock, m_services.peers),
      m_reader(m_web, m_services.computer.webView),
      m_tabs(m_services.computer, m_services.focus, m_services.screen),
      m_unseenBrowser(m_services.computer, m_services.clock, m_services.screen) {}

// The tools keep `this` in their functions, so this object must outlive them and stay where it is.
// Closing tabs works on the same tab desk as openPage.
std::vector<Tool> WebTools::all() {
    return {webAnswer(), readWebPage(), openUrl(),
            CloseTabs::tool(m_services.computer, m_services.focus, m_tabs)};
}

std::set<QString> WebTools::ownSites() const {
    std::set<QString> hosts;
    auto add = [&](const std::optional<QUrl>& url) {
        if (!url || url->host().isEmpty()) return;
        hosts.insert(url->host().toLower());
        hosts.insert(registeredDomain(url->host()));
    };
    // The query "x" only fills the place of a real one, because nothing but the host of the result
    // is used.
    if (auto search = SearchProvider::configured(m_services.settings)) add(search->url("x"));
    add(MusicSite::address("x", m_services.settings));
    return hosts;
}

// prepare and the run step of open_url both take the address from here, so what is noted as agreed
// is worked out from the same completed address as the question. In openPage a local variable of
// the same name hides this function.
static QUrl written(const JsonObject& arguments) {
    return QUrl(WebAddress::completed(Text::trimmedSpaces(arguments.text("url"))));
}

// Asks the person about the exact address: one that imitates a site they know is written out. Does not ask about an
// address that will be refused anyway.
Task<Tool::Preparation> WebTools::prepare(JsonObject arguments, bool isUnseen, RequestScope scope) {
    auto url = written(arguments);
    // No question for something that is no web address: the run step refuses it with a message
    // that the model can act on.
    if (!WebAddress::isOne(url)) co_return Tool::Preparation::ready(arguments);
    // The encoded form is plain ASCII, so Latin-1 loses nothing: the host bücher.example would be
    // written xn--bcher-kva.example. It replaces the argument, so the call goes on with the
    // spelling that the person is shown.
    if (WebAddress::shownHost(url) != url.host().toLower())
        arguments.set("url", QString::fromLatin1(url.toEncoded()));
    const auto& context = scope->context;
    // Both checks hold a value when they refuse, whatever their names suggest. The one for the
    // background counts only for an unseen read, because open_url can still show such a page in a
    // tab.
    bool isRefused = context.canOpen(url, ownSites()) || (isUnseen && context.canFetchInBackground(url));
    auto question =
        isRefused ? QString() : Leaving::question(Leaving::carriedBy(url, ownSites(), scope), scope);
    co_return Leaving::prepared(arguments, question, arguments.text("url"));
}

// A search sends the query to the search site, so the question is made from that site's host and
// the query.
Task<Tool::Preparation> WebTools::prepareSearch(JsonObject arguments, RequestScope scope) {
    auto provider = SearchProvider::configured(m_services.settings);
    auto address = provider ? provider->url("x") : std::nullopt;
    // Without a provider, or in a tainted context, answer() refuses by itself. The person is not
    // asked about a search that will not run.
    if (!address || scope->context.isTainted()) co_return Tool::Preparation::ready(arguments);
    auto query = arguments.text("query");
    Leaving::Parcel parcel{address->host(), query, true};
    co_return Leaving::prepared(arguments, Leaving::question(parcel, scope), query);
}

// ---- Searching

Tool WebTools::webAnswer() {
    auto nature = readsTheWeb();
    nature.titleDetail = StepTexts::query;
    nature.citesSources = true;
    // isOffered looks at the settings each time it is called, so the tool comes and goes with the
    // search address. answer() looks again, for a call that arrives after the address was removed.
    return {
        .name = "web_answer",
        .description =
            "Searches the web and reads the top pages. Returns their text with numbered sources [1], "
            "[2]. Use it for current facts, news, prices, schedules, or anything you are not sure of.",
        .parameters = {{"query", JsonSchema::string("What to search for, in the user's words")}},
        .mustAsk = Leaving::mustAsk,
        .isOffered = [&settings =
                          m_services.settings] { return SearchProvider::configured(settings).has_value(); },
        .needsNetwork = true,
        .canGoOnline = "web search",
        .prepare = with(this, &WebTools::prepareSearch),
        .preparedKeys = Leaving::preparedKeys,
        .run = [this](JsonObject arguments,
                      RequestScope scope) { return answer(arguments.text("query").trimmed(), scope); },
        .nature = nature};
}

// The checks come first, then the search, then the reading of the top pages, and Digest joins the
// results and pages into one text. Failures up to the search use failedUnread, because no page
// text has reached the model by then.
Task<ToolResult> WebTools::answer(QString query, RequestScope scope) {
    constexpr size_t shownResults = 5, readResults = 3;
    if (query.isEmpty()) co_return ToolResult::failedUnread("query is required");
    // The query leaves the computer as the model wrote it, so it must not be shaped by untrusted
    // content. prepareSearch asks nothing in this state and relies on this check.
    if (scope->context.isTainted()) {
        co_return ToolResult::failedUnread(
            "Blocked: web_answer cannot run after reading untrusted screen or file content.");
    }
    auto provider = SearchProvider::configured(m_services.settings);
    if (!provider) {
        co_return ToolResult::failedUnread(
            "No search address is set in Settings. Search in the browser instead: open_url, "
            "then look_at_screen.");
    }
    std::vector<SearchResult> results;
    // Only an Error becomes a result that the model can read; anything else that is thrown goes on
    // to the caller.
    try {
        results = co_await provider->search(query, m_web, scope.stop);
    } catch (const Error& error) {
        co_return ToolResult::failedUnread("The search did not work: " + error.description);
    }
    // Finding nothing is an answer too, so it counts as a success.
    if (results.empty()) co_return ToolResult::ok("No results for " + quoted(query) + ".");
    // The minimum keeps resize from padding a short list with blank results. Of eight results five
    // stay and the first three are read; of two, both stay and both are read.
    results.resize(std::min(results.size(), shownResults));
    std::vector<QUrl> urls;
    for (const auto& result : results) {
        if (urls.size() < readResults) urls.push_back(result.url);
    }
    auto pages = co_await m_web.readPages(urls, scope.stop);
    co_return ToolResult::ok(Digest::make(query, results, pages));
}

// ---- Reading

Tool WebTools::readWebPage() {
    auto nature = readsTheWeb();
    nature.titleDetail = StepTexts::site;
    nature.trace = [](const ToolCall& call, const ToolResult&) {
        auto host = QUrl(call.arguments.text("url")).host();
        return "read_web_page(" + (host.isEmpty() ? "page" : host) + ")";
    };
    return {
        .name = "read_web_page",
        .description = "Reads a public web page or search URL invisibly in the background (HTTP + offscreen "
                       "browser) without opening a tab. Use this first for public facts, "
                       "prices, weather, news, and links before falling back to open_url.",
        .parameters = {{"url", JsonSchema::string("A full https:// address")}},
        .mustAsk = Leaving::mustAsk,
        .needsNetwork = true,
        .canGoOnline = "reading web pages",
        .prepare =
            [this](JsonObject arguments, RequestScope scope) {
                return prepare(std::move(arguments), true, std::move(scope));
            },
        .preparedKeys = Leaving::preparedKeys,
        .run = [this](JsonObject arguments,
                      RequestScope scope) { return read(arguments.text("url").trimmed(), scope); },
        .nature = nature,
    };
}

// Both refusals are checked before the fetch, since the request alone already tells the site
// something.
Task<ToolResult> WebTools::read(QString address, RequestScope scope) {
    auto url = webAddress(WebAddress::completed(address));
    if (!url) co_return ToolResult::failedUnread("Only http and https addresses can be read.");
    if (auto refusal = scope->context.canFetchInBackground(*url))
        co_return ToolResult::failedUnread(*refusal);
    if (auto refusal = scope->context.canOpen(*url, ownSites())) co_return ToolResult::failedUnread(*refusal);
    HeadlessWebResult page;
    try {
        page = co_await m_reader.read(*url, readingLimit, scope.stop);
    } catch (const HeadlessWebReader::ReaderError& error) {
        // A page that did not load brought no text from outside.
        if (error.holdsOutsideText) co_return ToolResult::failed(error.description);
        co_return ToolResult::failedUnread(error.description);
    }
    // A page that asks for verification or a sign-in can have text of its own. These two flags
    // therefore come before the test for text, or the model would take a form for the content it
    // wanted.
    if (page.blockedByCaptcha) {
        co_return ToolResult::failedUnread(
            "This page asks for human verification and cannot be read in the background.");
    }
    if (page.needsSignIn) {
        co_return ToolResult::failedUnread(
            "This page requires signing in. Use open_url to work in the user's signed-in "
            "browser instead.");
    }
    if (page.text.isEmpty())
        co_return ToolResult::failedUnread(
            "Could not extract readable text from that page in the background.");
    co_return ToolResult::ok(HeadlessWebReader::format(page, pageLength));
}

// ---- Showing a page

Tool WebTools::openUrl() {
    return {
        .name = "open_url",
        .description = "Reuses an already-open tab for the destination when suitable, or opens a page in the "
                       "browser. Set new_tab/new_window only when the user explicitly asked for one.",
        .parameters = {{"url", JsonSchema::string("A full https:// address")},
                       {"new_tab",
                        JsonSchema::boolean("Set true only when the user explicitly asked to open a new tab"),
                        false},
                       {"new_window",
                        JsonSchema::boolean("Set true only when the user explicitly asked for a new window"),
                        false}},
        .mustAsk = Leaving::mustAsk,
        .needsNetwork = true,
        .canGoOnline = "opening web pages",
        .prepare =
            [this](JsonObject arguments, RequestScope scope) {
                // Not unseen: a page that may not be fetched in the background can still be shown,
                // so only canOpen decides whether the question is dropped.
                return prepare(std::move(arguments), false, std::move(scope));
            },
        .preparedKeys = Leaving::preparedKeys,
        .run =
            [this](JsonObject arguments, RequestScope scope) {
                // For a call that has to ask, what its address carries is noted as agreed before
                // the page opens.
                if (Leaving::mustAsk(arguments, scope))
                    Leaving::noteAgreed(Leaving::carriedBy(written(arguments), ownSites(), scope), scope);
                // A flag without a boolean value counts as false, so a call that leaves both out
                // asks for neither a new tab nor a new window.
                return openPage(arguments.text("url"), arguments["new_tab"].boolValue().value_or(false),
                                arguments["new_window"].boolValue().value_or(false), scope);
            },
        .nature = {.alwaysShown = true,
                   .needs = {Need::web},
                   .proves = {Deed::opening},
                   .title = L10n::Key::stepOpen,
                   .titleDetail = StepTexts::site,
                   .doing = L10n::Key::openingPage,
                   .trace = [](const ToolCall& call, const ToolResult&) {
                       return StepTexts::trace(call, "url", "url");
                   }}};
}

// Goes down a ladder. A refused address may only bring up a tab that is already open; a lookup is
// first tried in the background; then the tab desk shows the page; and if that gives nothing, the
// unseen browser opens it. The method can be called without prepare, so it completes and checks
// the address itself.
Task<ToolResult> WebTools::openPage(QString address, bool newTab, bool newWindow, RequestScope scope) {
    if (address.isEmpty()) co_return ToolResult::failed("Only http and https addresses can be opened.");
    auto written = WebAddress::completed(Text::trimmedSpaces(address));
    auto url = webAddress(written);
    if (!url) {
        co_return ToolResult::failed(
            quoted(written)
            + " is not a web address: only full http(s) addresses open. If it is already open, "
              "look_at_screen and go on; to use an app, call open_app.");
    }
    if (url->host().startsWith("www.") && url->host().count('.') == 1) {
        co_return ToolResult::failed(quoted(written)
                                     + " is only half an address: its end is missing, such as .com or .vn.");
    }
    auto& context = scope->context;
    if (auto refusal = context.canOpen(*url, ownSites())) {
        // Showing a page that is already open tells its site nothing.
        TabDesk::Page open{.url = *url, .written = written, .onlyOpen = true};
        auto shown = co_await m_tabs.show(open, scope);
        if (!shown) co_return ToolResult::failed(*refusal);
        // Noted only once a tab was found, so a refused address leaves the request on the site it
        // worked on before.
        scope->part<ScreenTask>().host = url->host().toLower();
        // Sets the app alone and keeps wasOnlyOpened as it was, unlike the normal path below,
        // which replaces the whole part.
        scope->part<WorkingApp>().app = shown->browser;
        co_return ToolResult::ok(shown->message);
    }
    // The host of the address asked for. followRedirect replaces it if a new tab ends up on
    // another site.
    scope->part<ScreenTask>().host = url->host().toLower();
    // The request may open this site again, whatever it reads later.
    if (!context.isTainted()) context.allowHost(url->host());

    auto request = context.currentWords();
    auto intent = TabChoice::resolvedIntent(request, newTab, newWindow);
    // If the background is refused or yields too little, the lookup goes on below and shows a tab.
    if (intent == OpenIntent::lookup && !context.canFetchInBackground(*url)) {
        auto page = co_await readInBackground(*url, scope);
        if (page) {
            auto result = ToolResult::ok(*page);
            // This tool normally returns no page text, so the one result that does has to be
            // marked here.
            result.holdsOutsideText = true;
            co_return result;
        }
    }
    // False only for a lookup whose words do not ask to open anything: there the page is a means
    // to an answer. Both paths below pass it on as wasOnlyOpened.
    bool isForItself = intent != OpenIntent::lookup || TabChoice::asksToOpen(request);
    TabDesk::Page page{.url = *url, .written = written, .intent = intent};
    auto shown = co_await m_tabs.show(page, scope);
    if (!shown) {
        auto browser = m_tabs.browserFor(*url, scope);
        if (!browser) co_return ToolResult::failed("Could not open " + written + ".");
        auto opened = co_await m_unseenBrowser.open(*url, written, *browser, scope);
        // A failed opening must not count as an opened page, hence the test of the result.
        scope->part<WorkingApp>().wasOnlyOpened = opened.succeeded() && isForItself;
        co_return opened;
    }
    scope->part<WorkingApp>() = {.app = shown->browser, .wasOnlyOpened = isForItself};
    if (shown->newTab) co_await followRedirect(*url, shown->browser, *shown->newTab, scope);
    co_return ToolResult::ok(shown->message);
}

// An Error, a sign-in page, a request for verification and too little text all give nullopt, which
// sends openPage on to show a tab.
Task<std::optional<QString>> WebTools::readInBackground(QUrl url, RequestScope scope) {
    constexpr qsizetype leastText = 120;
    try {
        auto page = co_await m_reader.read(url, readingLimit, scope.stop);
        // The comparison is strict, hence the minus one: a text of 120 is long enough, one of 119
        // is not.
        if (!page.needsSignIn && !page.blockedByCaptcha && Text::isLongerThan(page.text, leastText - 1)) {
            co_return "READ IN BACKGROUND (no browser tab opened)\n"
                + HeadlessWebReader::format(page, pageLength);
        }
    } catch (const Error&) {
        // The person's browser may still show the page.
    }
    co_return std::nullopt;
}

// A site may redirect to another one, such as a sign-in page. The request then works on that one.
Task<> WebTools::followRedirect(QUrl url, App browser, BrowserTab tab, RequestScope scope) {
    // With half a second before each look, sixteen looks watch the tab for about eight seconds,
    // besides the time it takes to list the tabs.
    constexpr int mostLooks = 16;
    for (int look = 0; look < mostLooks; ++look) {
        co_await m_services.clock.sleep(500ms, scope.stop);
        auto tabs = co_await m_tabs.tabs(browser, scope.stop);
        // A list that could not be had, like an empty host below, may be a passing state and costs
        // one look. A tab missing from the list is gone, which ends the watch.
        if (!tabs) continue;
        auto now = std::ranges::find(*tabs, tab.id, &BrowserTab::id);
        if (now == tabs->end()) co_return;
        auto host = now->host();
        if (host.isEmpty()) continue;
        // The first look that finds a host decides. On the same site, the host that openPage noted
        // stays.
        if (WebAddress::isSameSite(host, url.host())) co_return;
        OrvaneLog::automation.info("[Tabs] " + personal(url.host()) + " went on to " + personal(host) + ".");
        scope->part<ScreenTask>().host = host;
        co_return;
    }
}

} // namespace orvane
