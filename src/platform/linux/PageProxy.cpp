#include "platform/linux/PageProxy.h"

#include <QLocalSocket>
#include <QNetworkProxy>
#include <QTcpSocket>

#include <limits>
#include <memory>

namespace orvane {

namespace {

constexpr qint64 longestHead = 64 << 10;
// The most bytes of one side that wait for the other side.
constexpr qint64 mostWaiting = 256 << 10;

// What the browser asks for at the beginning of a connection.
struct ProxyRequest {
    QString host;
    quint16 port = 0;
    // For https and sockets the proxy only carries bytes that it cannot read.
    bool isTunnel = false;
    // What the site is sent first, and how much the browser may send after it.
    QByteArray head;
    qint64 bodySize = 0;
};

std::optional<ProxyRequest> parse(const QByteArray& head) {
    auto lines = head.split('\n');
    auto words = lines.front().trimmed().split(' ');
    if (words.size() != 3) return {};
    bool isTunnel = words[0] == "CONNECT";
    auto url = QUrl::fromEncoded(isTunnel ? "https://" + words[1] : words[1]);
    if (url.host().isEmpty() || (!isTunnel && url.scheme() != "http")) return {};
    ProxyRequest request{
        .host = url.host(), .port = quint16(url.port(isTunnel ? 443 : 80)), .isTunnel = isTunnel};
    if (isTunnel) {
        request.bodySize = std::numeric_limits<qint64>::max();
        return request;
    }
    // One request for each connection: the next one may mean another site.
    auto path = url.toEncoded(QUrl::RemoveScheme | QUrl::RemoveAuthority | QUrl::RemoveFragment);
    request.head =
        words[0] + " " + (path.startsWith('/') ? path : "/" + path) + " HTTP/1.1\r\nConnection: close\r\n";
    for (const auto& line : lines.sliced(1)) {
        auto name = line.left(line.indexOf(':')).trimmed().toLower();
        if (name.isEmpty() || name == "connection" || name == "proxy-connection") continue;
        if (name == "content-length")
            request.bodySize = line.mid(line.indexOf(':') + 1).trimmed().toLongLong();
        request.head += line.trimmed() + "\r\n";
    }
    request.head += "\r\n";
    return request;
}

// Waits for bytes, or for a change of the connection.
template <class Socket>
Task<> change(Socket& socket, std::stop_token stop) {
    Completion<> changed;
    QObject waiting;
    auto finish = [changed] { changed.finish(); };
    QObject::connect(&socket, &Socket::readyRead, &waiting, finish);
    QObject::connect(&socket, &Socket::stateChanged, &waiting, finish);
    co_await outcome(changed, stop);
}

// Reads up to the empty line. Nothing if the browser disconnected before.
Task<std::optional<ProxyRequest>> readRequest(QLocalSocket& browser, std::stop_token stop) {
    while (true) {
        auto seen = browser.peek(longestHead);
        auto end = seen.indexOf("\r\n\r\n");
        if (end >= 0) co_return parse(browser.read(end + 4));
        if (seen.size() >= longestHead || browser.state() != QLocalSocket::ConnectedState)
            co_return std::nullopt;
        co_await change(browser, stop);
    }
}

Task<bool> connectTo(QTcpSocket& site, const ProxyRequest& request, const WebView::Reach& reach,
                     std::stop_token stop) {
    std::vector<QHostAddress> addresses;
    try {
        addresses = co_await reach(request.host, stop);
    } catch (const Error&) {
        co_return false;
    }
    for (const auto& address : addresses) {
        site.connectToHost(address, request.port);
        while (site.state() != QTcpSocket::ConnectedState && site.state() != QTcpSocket::UnconnectedState)
            co_await change(site, stop);
        if (site.state() == QTcpSocket::ConnectedState) co_return true;
    }
    co_return false;
}

// Carries bytes one way, no more than the other side takes.
void carry(QIODevice& from, QIODevice& to, qint64& allowed) {
    auto room = std::min(mostWaiting - to.bytesToWrite(), allowed);
    if (room <= 0 || from.bytesAvailable() == 0) return;
    auto bytes = from.read(room);
    to.write(bytes);
    allowed -= bytes.size();
}

// Ends when the browser disconnects, or when the site has disconnected and the browser has all its bytes.
Task<> carryBetween(QLocalSocket& browser, QTcpSocket& site, qint64 fromBrowser, std::stop_token stop) {
    Completion<> over;
    qint64 fromSite = std::numeric_limits<qint64>::max();
    auto carryOn = [&] {
        if (browser.state() != QLocalSocket::ConnectedState) return void(over.finish());
        carry(site, browser, fromSite);
        if (site.state() == QTcpSocket::ConnectedState) {
            carry(browser, site, fromBrowser);
        } else if (site.bytesAvailable() == 0 && browser.bytesToWrite() == 0) {
            over.finish();
        }
    };
    QObject meanwhile;
    QObject::connect(&browser, &QIODevice::readyRead, &meanwhile, carryOn);
    QObject::connect(&browser, &QIODevice::bytesWritten, &meanwhile, carryOn);
    QObject::connect(&browser, &QLocalSocket::disconnected, &meanwhile, carryOn);
    QObject::connect(&site, &QIODevice::readyRead, &meanwhile, carryOn);
    QObject::connect(&site, &QIODevice::bytesWritten, &meanwhile, carryOn);
    QObject::connect(&site, &QTcpSocket::disconnected, &meanwhile, carryOn);
    carryOn();
    co_await outcome(over, stop);
}

Task<> serve(std::unique_ptr<QLocalSocket> browser, WebView::Reach reach, std::stop_token stop) {
    auto request = co_await readRequest(*browser, stop);
    if (!request) co_return;
    QTcpSocket site;
    site.setProxy(QNetworkProxy::NoProxy);
    site.setReadBufferSize(mostWaiting);
    bool isConnected = co_await connectTo(site, *request, reach, stop);
    // Closing without an answer tells the browser that there is no such site. Any answer would pass for the site's own.
    if (!isConnected) co_return;
    if (request->isTunnel) browser->write("HTTP/1.1 200 Connection established\r\n\r\n");
    site.write(request->head);
    co_await carryBetween(*browser, site, request->bodySize, stop);
}

} // namespace

PageProxy::PageProxy(const QString& socket, WebView::Reach reach) {
    QObject::connect(&m_server, &QLocalServer::newConnection, [this, reach = std::move(reach)] {
        while (auto* browser = m_server.nextPendingConnection()) {
            browser->setParent(nullptr);
            spawn(serve(std::unique_ptr<QLocalSocket>(browser), reach, m_stop.get_token()), "PageProxy");
        }
    });
    if (!m_server.listen(socket))
        throw Error("Could not listen on " + socket + ": " + m_server.errorString());
}

PageProxy::~PageProxy() { m_stop.request_stop(); }

} // namespace orvane
