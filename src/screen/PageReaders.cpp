/*
 * Keeps track of which sites and apps were read for a request, and works out which of them a page
 * could learn of through a text or an address. Each look adds a place to the request's context.
 * Before something is written or opened, the places read are reduced to those that are foreign to
 * the target site, were not named by the person and were not agreed to. What remains becomes the
 * names in the warning. An agreement is kept in the request's scope under the target site, so
 * asking and agreeing must derive that site in the same way.
 */
#include "screen/PageReaders.h"

#include "base/Text.h"
#include "foundation/RegisteredDomain.h"
#include "foundation/WebAddress.h"
#include "screen/ScreenSession.h"
#include "tools/TaskPlan.h"

#include <algorithm>

namespace orvane {

using Element = ScreenSnapshot::Element;

namespace {

// Each pair is the target site first, then the place read. An agreement for one site therefore
// says nothing about another.
struct Agreed {
    // Pages, and what they may learn of.
    std::set<std::pair<QString, QString>> all;
};

// The site that a window shows.
QString siteIn(const ScreenSnapshot& look) {
    auto page = std::ranges::find_if(look.elements, [](const Element& one) {
        return one.role == Role::webArea && one.address && WebAddress::isOne(*one.address);
    });
    return page == look.elements.end() ? QString() : WebAddress::shownHost(*page->address);
}

// A name without a dot, such as "Thunderbird", counts only if the person said it.
bool wasNamed(const QString& place, const RequestContext& context) {
    bool isSite = place.contains('.') && !place.contains(' ');
    return (isSite && !context.canOpen(QUrl("https://" + place))) || context.wasSaid(place);
}

// The page's own site is never foreign to it. With `Since::conversation`, text left from earlier
// requests adds one more place, under a general name in the plan's language.
std::vector<QString> foreign(const QString& site, PageReaders::Since since, const RequestScope& scope) {
    const auto& context = scope->context;
    auto places = context.placesRead();
    if (since == PageReaders::Since::conversation && context.holdsEarlierOutsideText())
        places.insert(L10n::text(L10n::Key::earlierConversation, scope->part<TaskPlan>().language));
    std::vector<QString> all;
    for (const auto& place : places) {
        if (!ScreenSession::isSameSite(place, site) && !wasNamed(place, context)) all.push_back(place);
    }
    return all;
}

} // namespace

// A browser that shows nothing yet.
static bool isEmptyBrowser(const ScreenSnapshot& look) {
    return look.looksLikeBrowser() && std::ranges::none_of(look.elements, [](const Element& one) {
               return one.role == Role::webArea && one.address && one.address->scheme() != "about";
           });
}

void PageReaders::noteSeen(const ScreenSnapshot& look, const RequestScope& scope) {
    auto site = siteIn(look);
    // An empty browser has told nothing yet; noting it would add the browser's name to later
    // warnings.
    if (site.isEmpty() && isEmptyBrowser(look)) return;
    scope->context.noteRead(site.isEmpty() ? look.appName : site);
}

static QString learntBy(const QString& site, const QString& text, PageReaders::Since since,
                        const RequestScope& scope) {
    // Words of their own tell nothing that they did not give.
    auto wasSaid = [&](const QString& word) { return scope->context.wasSaid(word); };
    // Also true for a text without words, which therefore needs no question.
    if (std::ranges::all_of(Text::words(text), wasSaid)) return {};
    auto places = foreign(site, since, scope);
    const auto& agreed = scope->part<Agreed>().all;
    // If files "a" and "b" were read and only "a" was agreed to for this site, "b" is still
    // returned.
    std::erase_if(places, [&](const QString& place) { return agreed.contains({site, place}); });
    return Text::joined(places, ", ");
}

// Takes the wider `conversation` set, so one agreement covers both kinds of `Since`. A place read
// afterwards is not in it and is asked about again.
static void agree(const QString& site, const RequestScope& scope) {
    for (const auto& place : foreign(site, PageReaders::Since::conversation, scope))
        scope->part<Agreed>().all.insert({site, place});
}

QString PageReaders::learns(const Element& field, const ScreenSnapshot& look, const QString& text,
                            const RequestScope& scope, Since since) {
    // A field that belongs to no site yields nothing, whatever was read.
    auto site = look.siteOf(field.index);
    return site.isEmpty() ? QString() : learntBy(site, text, since, scope);
}

void PageReaders::noteAgreed(const Element& field, const ScreenSnapshot& look, const RequestScope& scope) {
    agree(look.siteOf(field.index), scope);
}

// What an address says beside the site, without the words that searches and pages always have in it.
static QString carriedBy(const QUrl& address) {
    // Compared after `Text::fold`, so a new entry must be written in the form that this gives.
    static const std::set<QString> usual{"search",       "results", "q",    "query", "s",    "k",  "p",
                                         "www",          "index",   "html", "watch", "maps", "en", "vi",
                                         "search_query", "page",    "wiki", "tim",   "kiem"};
    auto host = address.host().toLower();
    auto site = registeredDomain(host);
    // Words can also travel in a subdomain: of "blue.example.org", "blue." is kept.
    auto beforeSite = site.isEmpty() ? QString() : host.chopped(site.size());
    auto rest = Text::joined({beforeSite, address.userInfo(), address.path(QUrl::FullyDecoded),
                              address.query(QUrl::FullyDecoded).replace('+', ' '),
                              address.fragment(QUrl::FullyDecoded)},
                             " ");
    auto words = Text::words(Text::fold(rest));
    std::erase_if(words, [](const QString& word) { return usual.contains(word); });
    return Text::joined(words, " ");
}

QString PageReaders::learns(const QUrl& address, const RequestScope& scope) {
    const auto& context = scope->context;
    // What an earlier request read still stands in its answer.
    bool mayTell = context.isTainted() || context.holdsEarlierPrivateAnswer();
    // Without this, an address that the person gave would raise a question about its own words.
    if (!mayTell || context.isGiven(address)) return {};
    return learntBy(WebAddress::shownHost(address), carriedBy(address), Since::conversation, scope);
}

void PageReaders::noteAgreed(const QUrl& address, const RequestScope& scope) {
    agree(WebAddress::shownHost(address), scope);
}

QString PageReaders::warning(const QString& learns, const RequestScope& scope) {
    if (learns.isEmpty()) return {};
    return L10n::format(L10n::Key::pageReadsAtOnce, scope->part<TaskPlan>().language, {learns});
}

} // namespace orvane
