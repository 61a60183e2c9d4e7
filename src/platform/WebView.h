// Loads a web page without a window, runs its scripts and returns its content. Keeps no cookies and no history. Main thread.
#pragma once

#include "base/Clock.h"

#include <QHostAddress>
#include <QUrl>

#include <functional>
#include <vector>

namespace orvane {

struct WebPage {
    struct Link {
        QString title;
        QUrl url;
        bool operator==(const Link&) const = default;
    };

    // The final address, after redirects and scripts.
    QUrl url;
    QString title;
    QString text;
    bool hasPassword = false;
    std::vector<Link> links;
};

class WebView {
public:
    // Returns the addresses of a host to which the page may connect. Called for every connection of the page; an Error
    // refuses it.
    using Reach = std::function<Task<std::vector<QHostAddress>>(QString host, std::stop_token stop)>;

    // The domain of an Error whose text may contain words of the server.
    static constexpr auto serversWords = "page";

    virtual ~WebView() = default;

    // Throws an Error when the page does not load in time, or when this computer cannot load pages.
    virtual Task<WebPage> read(QUrl url, Duration limit, Reach reach, std::stop_token stop) = 0;
};

} // namespace orvane
