// Decides what is the address of a web page, and how people write one.
#pragma once

#include <QUrl>

namespace orvane::WebAddress {

inline bool isOne(const QUrl& url) {
    return url.isValid() && (url.scheme() == "http" || url.scheme() == "https") && !url.host().isEmpty();
}

inline QString completed(const QString& address) {
    bool isBare = !address.contains("://") && !address.contains(' ') && address.contains('.');
    return isBare ? "https://" + address : address;
}

// The host as people should read it. One with letters of another script is shown as "xn--…", because it may imitate a
// familiar host.
QString shownHost(const QUrl& url);

// Whether two hosts belong to one site: "www.example.com" and "mail.example.com" are both "example.com".
bool isSameSite(const QString& one, const QString& other);

// How a browser treats a text in its address bar. If any browser would open the text, it counts as an address.
struct Typed {
    enum class Kind {
        address,
        // The words go to the person's search engine. The URL has them as its query, and no host.
        search,
        // A local file, a script, a page of the browser itself, or another program.
        other,
    };
    Kind kind;
    QUrl url;
};
Typed typed(const QString& text);

} // namespace orvane::WebAddress
