// What counts as the address of a web page, and how people write one.
#pragma once

#include <QUrl>

namespace orvane::WebAddress {

inline bool isOne(const QUrl& url) {
    return url.isValid() && (url.scheme() == "http" || url.scheme() == "https") && !url.host().isEmpty();
}

// "news.example/today" gets its "https://".
inline QString completed(const QString& address) {
    bool isBare = !address.contains("://") && !address.contains(' ') && address.contains('.');
    return isBare ? "https://" + address : address;
}

// The host as people are told of it: one with letters of another script, which may look like a host that they know, as
// "xn--…".
QString shownHost(const QUrl& url);

// Whether two hosts are one site: "www.example.com" and "mail.example.com" are "example.com".
bool isSameSite(const QString& one, const QString& other);

// What a browser does with a text in its address bar. Where browsers differ, whatever one of them would open counts.
struct Typed {
    enum class Kind {
        address,
        // The words go to the person's search engine, as the query of an address without a host.
        search,
        // A file of the person's, a script, a page of the browser's own, another program.
        other,
    };
    Kind kind;
    QUrl url;
};
Typed typed(const QString& text);

} // namespace orvane::WebAddress
