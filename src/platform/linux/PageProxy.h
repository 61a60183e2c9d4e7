// The one way out of the sandbox in which web pages are shown: a proxy for HTTP, on a socket of its own. For every
// connection it asks where the host's name leads, and connects to the very address that it was given: a name that leads
// elsewhere the next moment gains nothing by it. Main thread.
#pragma once

#include "platform/WebView.h"

#include <QLocalServer>

namespace orvane {

class PageProxy {
public:
    // Throws an Error when it cannot listen there.
    PageProxy(const QString& socket, WebView::Reach reach);
    // Ends all its connections.
    ~PageProxy();

private:
    QLocalServer m_server;
    std::stop_source m_stop;
};

} // namespace orvane
