// A web page as a browser would show it, read without a window once its own scripts have run. Nothing is kept of it:
// no cookies, no history. Main thread.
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

    // Where its scripts and redirects led.
    QUrl url;
    QString title;
    QString text;
    bool hasPassword = false;
    std::vector<Link> links;
};

class WebView {
public:
    // The addresses of a host to which a page may be connected. Asked for every connection that it makes, whatever for;
    // an Error refuses it.
    using Reach = std::function<Task<std::vector<QHostAddress>>(QString host, std::stop_token stop)>;

    // The domain of an Error in whose text something of the server's may stand.
    static constexpr auto serversWords = "page";

    virtual ~WebView() = default;

    // Throws an Error when the page does not load within the limit, or where no pages can be read.
    virtual Task<WebPage> read(QUrl url, Duration limit, Reach reach, std::stop_token stop) = 0;
};

} // namespace orvane
