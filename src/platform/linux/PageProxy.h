// The only way out of the sandbox in which web pages are shown: an HTTP proxy on a socket of its own. For every connection it
// asks `reach` for the host's addresses and connects to exactly those: a name that leads elsewhere a moment later gains nothing.
// Main thread.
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
