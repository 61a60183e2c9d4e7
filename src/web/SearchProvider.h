// The web search that the person chose: an address in which "{query}" stands for the words. Its answer, JSON or a page
// of results, becomes a short list.
#pragma once

#include "base/Settings.h"
#include "web/Web.h"

namespace orvane {

struct SearchResult {
    QString title;
    QUrl url;
    // The search's excerpt from the page; may be empty.
    QString snippet;

    // The site's name for people: "bbc.co.uk".
    QString domain() const;
    bool operator==(const SearchResult&) const = default;
};

struct SearchProvider {
    static constexpr const char* setting = "orvane.search.template";

    QString address;

    // Nothing while the setting holds no usable address.
    static std::optional<SearchProvider> configured(const Settings& settings);

    std::optional<QUrl> url(const QString& query) const;
    // Throws an Error when the search does not answer.
    Task<std::vector<SearchResult>> search(QString query, Web& web, std::stop_token stop) const;

    // At most ten results each, in the order of the answer.
    static std::vector<SearchResult> results(const JsonValue& json);
    static std::vector<SearchResult> results(const QString& html, const QUrl& page);
    // Searches wrap addresses in one of their own, to count clicks. Gives the address inside.
    static QUrl unwrapped(const QUrl& url);
};

} // namespace orvane
