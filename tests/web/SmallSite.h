// A web site on this computer's loopback. Tests let 127.0.0.2 stand for the whole public internet: names lead there, and
// it alone may be connected to.
//
//     SmallSite site;
//     site.pages["/news"] = {.body = "<p>Hello</p>"};
//     Web web(clock, SmallSite::internet());
//     web.text(site.url("news.example", "/news"), {});
#pragma once

#include "web/PrivateHosts.h"
#include "web/Web.h"

#include <QTcpServer>
#include <QTcpSocket>

#include <map>

namespace orvane {

class SmallSite {
public:
    struct Page {
        QByteArray status = "200 OK";
        QByteArray type = "text/html";
        // "Location: /elsewhere\r\n"
        QByteArray headers;
        QByteArray body;
        // Sends the beginning and then nothing more.
        bool stalls = false;
    };

    std::map<QByteArray, Page> pages;
    // What was asked for: the first line and the headers of each request.
    std::vector<QByteArray> requests;
    // Who only connects counts too.
    int connections = 0;

    explicit SmallSite(const QHostAddress& address = publicAddress(), QTcpServer* server = nullptr)
        : m_server(server ? server : new QTcpServer) {
        m_server->listen(address);
        QObject::connect(m_server.get(), &QTcpServer::pendingConnectionAvailable, m_server.get(),
                         [this] { greet(); });
        greet();
    }

    static QHostAddress publicAddress() { return QHostAddress("127.0.0.2"); }
    static Task<std::vector<QHostAddress>> lookUp(QString host) {
        if (host == "nowhere.example") co_return {};
        // As somebody's name server would have it.
        if (host == "inside.example") co_return {QHostAddress("127.0.0.2"), QHostAddress("127.0.0.1")};
        auto address = QHostAddress(host);
        co_return {address.isNull() ? publicAddress() : address};
    }
    static Web::Peers internet() {
        return {.resolve = [](QString host, std::stop_token) { return lookUp(host); },
                .isPrivate =
                    [](const QHostAddress& address) {
                        return address != publicAddress() && PrivateHosts::isPrivate(address);
                    }};
    }

    quint16 port() const { return m_server->serverPort(); }
    QUrl url(const QString& host, const QString& path = "/") const {
        return "http://" + host + ":" + QString::number(port()) + path;
    }
    bool wasAskedFor(const QByteArray& path) const {
        return std::ranges::any_of(requests,
                                   [&](const auto& head) { return head.contains(" " + path + " HTTP"); });
    }

private:
    void greet() {
        while (auto* socket = m_server->nextPendingConnection()) {
            ++connections;
            QObject::connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
            QObject::connect(socket, &QTcpSocket::readyRead, socket, [this, socket] { answer(*socket); });
            answer(*socket);
        }
    }
    void answer(QTcpSocket& socket) {
        auto head = socket.peek(100'000);
        if (!head.contains("\r\n\r\n")) return;
        socket.readAll();
        requests.push_back(head);
        auto path = head.split(' ').value(1);
        auto found = pages.find(path.split('?').front());
        auto page =
            found == pages.end() ? Page{.status = "404 Not Found", .body = "Not here"} : found->second;
        auto length = page.body.size() + (page.stalls ? 1 : 0);
        socket.write("HTTP/1.1 " + page.status + "\r\nContent-Type: " + page.type + "; charset=utf-8\r\n"
                     + page.headers + "Connection: close\r\nContent-Length: " + QByteArray::number(length)
                     + "\r\n\r\n" + page.body);
        if (!page.stalls) socket.disconnectFromHost();
    }

    std::unique_ptr<QTcpServer> m_server;
};

} // namespace orvane
