/*
 * Turns a query into the address of the chosen search, fetches it and reads the answer as a list
 * of results. configured() accepts a template only if a trial address made from it is usable,
 * url() fills in the words, and search() picks the reader: JSON objects and arrays are walked by
 * collect(), other answers are scanned for links as HTML. Both readers stop at the same limit.
 */
#include "web/SearchProvider.h"

#include "base/HTMLText.h"
#include "base/Text.h"
#include "foundation/RegisteredDomain.h"
#include "foundation/WebAddress.h"
#include "web/LinkScanner.h"

#include <QNetworkReply>
#include <QUrlQuery>

#include <set>

namespace orvane {

namespace {

const QString placeholder = "{query}";
constexpr size_t mostResults = 10;

// Goes down through the JSON without knowing its layout. An object with a usable "url" becomes a
// result and is not searched further; other objects and arrays are only containers. Once the list
// is full, each further call returns at once.
void collect(const JsonValue& json, std::vector<SearchResult>& found) {
    if (found.size() == mostResults) return;
    if (const auto* array = json.array()) {
        for (const auto& value : *array) collect(value, found);
    }
    const auto* object = json.object();
    if (!object) return;
    auto address = (*object)["url"].stringValue();
    QUrl url(address.value_or(""));
    if (url.isValid() && !url.host().isEmpty()) {
        auto title = (*object)["title"].stringValue().value_or(*address);
        QString snippet;
        for (auto key : {"content", "description", "snippet", "body"}) {
            if (auto text = (*object)[key].stringValue()) {
                snippet = *text;
                break;
            }
        }
        found.push_back({HTMLText::plain(title), url, HTMLText::plain(snippet)});
        return;
    }
    for (const auto& [key, value] : *object) collect(value, found);
}

} // namespace

QString SearchResult::domain() const {
    auto host = url.host();
    return host.isEmpty() ? url.toString() : host.remove("www.");
}

std::optional<SearchProvider> SearchProvider::configured(const Settings& settings) {
    SearchProvider provider{WebAddress::completed(settings.text(setting).value_or("").trimmed())};
    if (!provider.address.contains(placeholder)) return {};
    auto url = provider.url("x");
    return url && WebAddress::isOne(*url) ? std::optional(provider) : std::nullopt;
}

std::optional<QUrl> SearchProvider::url(const QString& query) const {
    // Signs like "&", "#" and "+" are encoded, so that the words cannot become parameters or end
    // the query: "C++ & C#" gives "C%2B%2B%20%26%20C%23".
    auto words = QString::fromLatin1(QUrl::toPercentEncoding(query, "!$'()*,;:@/"));
    QUrl url(QString(address).replace(placeholder, words));
    return url.isValid() ? std::optional(url) : std::nullopt;
}

Task<std::vector<SearchResult>> SearchProvider::search(QString query, Web& web, std::stop_token stop) const {
    auto page = url(query);
    if (!page)
        throw Error("network", QNetworkReply::ProtocolUnknownError, "The search address is not valid.");
    // The person's own search may run on their computer.
    auto response = co_await web.get(*page, stop, Web::Target::chosenByPerson);
    if (!response.succeeded()) {
        throw Error("network", QNetworkReply::UnknownServerError,
                    "The search answered with error " + QString::number(response.status) + ".");
    }
    auto read = [response, url = *page] {
        auto text = response.text();
        auto json = JsonValue::parse(text.toUtf8());
        // Only an object or an array can hold results; any other answer is read as HTML.
        if (json && (json->object() || json->array())) return results(*json);
        return results(text, url);
    };
    co_return co_await web.reading().run(read, stop);
}

std::vector<SearchResult> SearchProvider::results(const JsonValue& json) {
    std::vector<SearchResult> found;
    collect(json, found);
    return found;
}

std::vector<SearchResult> SearchProvider::results(const QString& html, const QUrl& page) {
    constexpr qsizetype snippetReach = 800, snippetLength = 300;
    std::vector<SearchResult> found;
    std::set<QString> taken;
    auto ownSite = registeredDomain(page.host());
    LinkScanner links(html);
    for (auto link = links.next(); link && found.size() < mostResults;) {
        // Fetched ahead, because the excerpt for this link may reach only to where the next one
        // begins.
        auto next = links.next();
        auto url = unwrapped(page.resolved(QUrl(HTMLText::decodeEntities(link->address.toString()))));
        // Links to the search itself lead nowhere new.
        if (WebAddress::isOne(url) && registeredDomain(url.host()) != ownSite) {
            auto title = HTMLText::plain(link->inner.toString());
            // The title is tested first: an icon without a title must not mark the address as
            // taken, or a later link with the real title would be dropped.
            if (Text::isLongerThan(title, 2) && taken.insert(url.toString(QUrl::FullyEncoded)).second) {
                // With this link ending at 500 and the next beginning at 620, 120 characters are
                // read; behind the last link it is at most 800.
                auto reach = std::min((next ? next->begin : html.size()) - link->end, snippetReach);
                auto around = HTMLText::plain(html.mid(link->end, reach));
                found.push_back({title, url, Text::first(around, snippetLength)});
            }
        }
        link = next;
    }
    return found;
}

// The first parameter whose decoded value begins like a web address decides; if that value is not
// valid, the whole address is kept.
QUrl SearchProvider::unwrapped(const QUrl& url) {
    for (const auto& [name, value] : QUrlQuery(url).queryItems(QUrl::FullyDecoded)) {
        if (!value.startsWith("http://") && !value.startsWith("https://")) continue;
        QUrl target(value);
        return target.isValid() ? target : url;
    }
    return url;
}

} // namespace orvane
