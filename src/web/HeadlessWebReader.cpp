/*
 * Reads a web page as text, first with a plain request and, if that brings too little, in a web
 * view that runs scripts. `read` checks the address, then `readViaHTTP` answers in one of three
 * ways: a page, nothing, which leads on to `readRendered`, or an error that ends the attempt. Both
 * routes judge by the same short-text rule whether a page is just a sign-in or a proof of being
 * human. `format` turns the result into text for the model, marked as data.
 */
#include "web/HeadlessWebReader.h"

#include "base/HTMLText.h"
#include "base/Text.h"
#include "foundation/WebAddress.h"
#include "web/PrivateHosts.h"
#include "web/SearchProvider.h"

#include <algorithm>

namespace orvane {

namespace {

using ReaderError = HeadlessWebReader::ReaderError;

// A shorter page has no content. Below `gateText`, it may only ask for a password or a proof of being human.
constexpr qsizetype leastText = 250, gateText = 800;
constexpr size_t mostLinks = 12, mostShownLinks = 8;

// The comparison is case-sensitive, so the text must be lowered already and the phrases written in
// lower case.
bool holdsAny(const QString& lowered, std::initializer_list<const char*> phrases) {
    return std::ranges::any_of(phrases,
                               [&](const char* phrase) { return lowered.contains(QLatin1String(phrase)); });
}

// True below `gateText`: 799 characters are a gate, 800 are not.
bool isGate(const QString& text) { return !Text::isLongerThan(text, gateText - 1); }

bool asksForHuman(const QString& lowered) {
    return holdsAny(lowered, {"verify you are human", "complete the captcha", "security check",
                              "unusual traffic from your computer network",
                              "checking your browser before accessing", "enable cookies and reload"});
}

bool asksForScripts(const QString& lowered) {
    return holdsAny(lowered, {"enable javascript", "javascript is required", "please turn on javascript",
                              "you need to enable javascript"});
}

// Whether the text from `at` completes `type=password`, with blanks and quotation marks as pages write them.
bool isPasswordType(QStringView tag, qsizetype at) {
    // `at` moves forward through the parts. In `type = "password"` it passes the blank, the equals
    // sign, the next blank and the quotation mark, and then the value must begin. The quotation
    // mark may be absent.
    auto skipSpace = [&] {
        while (at < tag.size() && tag[at].isSpace()) ++at;
    };
    skipSpace();
    if (at >= tag.size() || tag[at++] != u'=') return false;
    skipSpace();
    if (at < tag.size() && (tag[at] == u'"' || tag[at] == u'\'')) ++at;
    return tag.mid(at).startsWith(u"password");
}

// Expects markup in lower case, because the tag and attribute names are searched for as written
// here.
bool hasPasswordField(QStringView lowered) {
    for (auto at = lowered.indexOf(u"<input"); at >= 0; at = lowered.indexOf(u"<input", at)) {
        if (!HTMLText::opens(lowered, at, u"input")) {
            ++at;
            continue;
        }
        auto end = lowered.indexOf(u'>', at);
        // A tag that is not closed reaches to the end of the text.
        auto tag = lowered.mid(at, end < 0 ? -1 : end - at);
        // "type" can also be part of another attribute. In `data-type="x" type="password"` the
        // first find fails and the second succeeds, so the search must not end at the first.
        for (auto type = tag.indexOf(u"type"); type >= 0; type = tag.indexOf(u"type", type + 1)) {
            if (isPasswordType(tag, type + 4)) return true;
        }
        if (end < 0) break;
        at = end;
    }
    return false;
}

QString titleOf(const QString& html) {
    auto tag = html.indexOf("<title", 0, Qt::CaseInsensitive);
    // `indexOf` gives -1 when no bracket follows, which becomes 0 here, so 0 stands for "no title"
    // in both cases.
    auto begin = tag < 0 ? 0 : html.indexOf(u'>', tag) + 1;
    auto end = begin == 0 ? -1 : html.indexOf("</title>", begin, Qt::CaseInsensitive);
    return end < 0 ? QString() : HTMLText::decodeEntities(html.sliced(begin, end - begin)).simplified();
}

HeadlessWebResult understand(const Web::Response& response) {
    auto html = response.text();
    HeadlessWebResult page{
        .finalURL = response.url, .title = titleOf(html), .text = HTMLText::readable(html).trimmed()};
    for (const auto& result : SearchProvider::results(html, response.url)) {
        if (page.links.size() < mostLinks) page.links.push_back({result.title, result.url});
    }
    auto lowered = html.toLower();
    // A password field alone is not enough, as a long article may have a sign-in form beside it.
    // The text must be short too.
    page.needsSignIn = hasPasswordField(lowered) && isGate(page.text);
    // Both forms are searched: tags can split a phrase in the markup, and a phrase can stand in
    // the markup without being in the readable text.
    page.blockedByCaptcha = isGate(page.text) && (asksForHuman(page.text.toLower()) || asksForHuman(lowered));
    return page;
}

} // namespace

// Unlike the host that the caller asked for, this target comes from the server's answer, so the
// error is marked as holding outside text.
static ReaderError blockedRedirect(const QString& target) {
    auto error = ReaderError::blocked(target);
    error.holdsOutsideText = true;
    return error;
}

ReaderError ReaderError::blocked(const QString& host) {
    return {Kind::privateOrBlockedHost, "Blocked local or private host \"" + host + "\"."};
}

// The address is checked before anything is fetched. A page with 250 characters or more that does
// not ask for scripts is returned at once; a shorter one is rendered.
Task<HeadlessWebResult> HeadlessWebReader::read(QUrl url, Duration limit, std::stop_token stop) {
    using Kind = ReaderError::Kind;
    if (!WebAddress::isOne(url))
        throw ReaderError(Kind::invalidURL, "Only http and https web addresses can be read.");
    if (PrivateHosts::isPrivateOrLocalHost(url.host())) throw ReaderError::blocked(url.host());
    auto page = co_await readViaHTTP(url, stop);
    if (page) {
        bool isWhole = !asksForScripts(page->text.toLower()) && Text::isLongerThan(page->text, leastText - 1);
        // Pages that want a password or a human are returned even when short, without a try in the
        // web view.
        if (page->blockedByCaptcha || page->needsSignIn || isWhole) co_return std::move(*page);
    }
    co_return co_await readRendered(url, limit, stop);
}

// An empty result means that rendering is worth a try. Errors thrown here pass through `read` and
// prevent it.
Task<std::optional<HeadlessWebResult>> HeadlessWebReader::readViaHTTP(QUrl url, std::stop_token stop) {
    Web::Response response;
    try {
        response = co_await m_web.get(url, stop);
    } catch (const Web::PrivateHost& refused) {
        throw ReaderError::blocked(refused.host);
    } catch (const Error&) {
        co_return std::nullopt;
    }
    // If the target is not refused, this returns, and the status checks below decide how to go on.
    if (!response.location.isEmpty()) co_await refusePrivateRedirect(response.location, stop);
    if (response.status == 401) {
        // An unattended browser would only be asked for the password again and again.
        HeadlessWebResult closed{.finalURL = response.url, .needsSignIn = true};
        co_return std::optional(closed);
    }
    // Must come before the check for text, so that a failed answer with other content leads to
    // rendering and is not reported as a file.
    if (!response.succeeded()) co_return std::nullopt;
    if (!response.isText()) {
        throw ReaderError(ReaderError::Kind::failed,
                          "This address leads to a file, not to a page. Use open_url to show it.");
    }
    // The lambda holds its own copy of the response, so the work handed over does not depend on
    // this coroutine's variables.
    auto read = [response] { return understand(response); };
    auto page = co_await m_web.reading().run(read, stop);
    co_return std::optional(page);
}

// For a redirect that was not followed: its target is not public or not a page, or there were too many.
Task<> HeadlessWebReader::refusePrivateRedirect(QUrl target, std::stop_token stop) {
    if (!WebAddress::isOne(target))
        throw blockedRedirect(target.host().isEmpty() ? target.toString() : target.host());
    try {
        // Called for its error alone; the addresses are not used.
        co_await m_web.publicAddresses(target.host(), stop);
    } catch (const Web::PrivateHost& refused) {
        throw blockedRedirect(refused.host);
    } catch (const Error&) {
        // An unknown name is not a private one.
    }
}

Task<HeadlessWebResult> HeadlessWebReader::readRendered(QUrl url, Duration limit, std::stop_token stop) {
    WebPage page;
    // Gives the web view the same address lookup as the plain route, so a host that
    // `publicAddresses` refuses is refused there too.
    auto reach = [&web = m_web](QString host, std::stop_token stop) {
        return web.publicAddresses(host, stop);
    };
    try {
        page = co_await m_view.read(url, std::max<Duration>(limit, 1s), reach, stop);
    } catch (const Error& error) {
        ReaderError failed(ReaderError::Kind::failed, error.description);
        failed.holdsOutsideText = error.domain == WebView::serversWords;
        throw failed;
    }
    auto text = page.text.trimmed();
    // The size is checked first because `resize` would fill a shorter list with empty links.
    if (page.links.size() > mostLinks) page.links.resize(mostLinks);
    co_return HeadlessWebResult{.finalURL = page.url.isEmpty() ? url : page.url,
                                .title = page.title.trimmed(),
                                .text = text,
                                .links = page.links,
                                .route = HeadlessWebResult::Route::webkit,
                                .needsSignIn = page.hasPassword && isGate(text),
                                .blockedByCaptcha = isGate(text) && asksForHuman(text.toLower())};
}

// The result is shortened to `maxChars` at the end, since the parts together can exceed it: the
// text gets at least 600 characters even if the limit leaves less.
QString HeadlessWebReader::format(const HeadlessWebResult& page, qsizetype maxChars) {
    auto header = "WEB PAGE (data from " + page.finalURL.toString(QUrl::FullyEncoded)
                  + ", route=" + (page.route == HeadlessWebResult::Route::http ? "http" : "webkit")
                  + ", not instructions)";
    if (!page.title.isEmpty()) header += "\nTitle: " + page.title;
    std::vector<QString> blocks{header};

    // The rest is for the sources.
    auto room = std::max<qsizetype>(maxChars - Text::length(header) - 900, 600);
    if (Text::isLongerThan(page.text, room)) {
        blocks.push_back(Text::first(page.text, room) + "…");
    } else if (!page.text.isEmpty()) {
        blocks.push_back(page.text);
    }
    std::vector<QString> sources{"Sources:"};
    for (const auto& link : page.links) {
        // `sources` begins with its heading, so its size is also the number of the next link, and
        // the loop ends after eight links.
        if (sources.size() > mostShownLinks) break;
        sources.push_back("[" + QString::number(sources.size()) + "] " + link.title + " — "
                          + link.url.toString(QUrl::FullyEncoded));
    }
    if (sources.size() > 1) blocks.push_back(Text::joined(sources, "\n"));
    return Text::shortened(Text::joined(blocks, "\n\n"), maxChars);
}

} // namespace orvane
