// What counts as the address of a web page, and how people write one.
#pragma once

#include <QUrl>

#include <optional>

namespace orvane::WebAddress {

inline bool isOne(const QUrl& url) {
    return url.isValid() && (url.scheme() == "http" || url.scheme() == "https") && !url.host().isEmpty();
}

// "news.example/today" gets its "https://".
inline QString completed(const QString& address) {
    bool isBare = !address.contains("://") && !address.contains(' ') && address.contains('.');
    return isBare ? "https://" + address : address;
}

// What a browser opens when it stands in its address bar; nothing where it would search for it.
inline std::optional<QUrl> opened(const QString& typed) {
    if (typed.contains(' ') || !(typed.contains('.') || typed.contains("://"))) return {};
    return QUrl(typed.contains("://") ? typed : "https://" + typed);
}

} // namespace orvane::WebAddress
