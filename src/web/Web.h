// Fetches pages over plain HTTP, unseen by the person: without cookies, and never from this computer or its local
// network. Each request and redirect resolves the name once and connects to exactly the address that was checked.
//
//     Web web(clock);
//     auto html = co_await web.text(url, scope.stop);
#pragma once

#include "base/Clock.h"
#include "base/Worker.h"

#include <QHostAddress>
#include <QNetworkAccessManager>
#include <QUrl>

#include <functional>

namespace orvane {

class Web {
public:
    // How names become addresses, and which of those may be connected to. Tests let "site.example" lead to loopback.
    struct Peers {
        // Empty when the name is unknown.
        std::function<Task<std::vector<QHostAddress>>(QString host, std::stop_token stop)> resolve;
        std::function<bool(const QHostAddress& address)> isPrivate;

        // The system's resolver, and only public addresses.
        static Peers system();
    };

    // The server's last answer, which may be an error or a redirect that was not followed.
    struct Response {
        QUrl url;
        int status = 0;
        // The target of a redirect; empty without one.
        QUrl location;
        // The page's encoding as the server names it: "windows-1252".
        QByteArray charset;
        // Cut at `mostBytes`.
        QByteArray body;

        bool succeeded() const { return status >= 200 && status < 300; }
        // False for a document, a picture or an archive.
        bool isText() const;
        // Decoded as UTF-8 or, for older pages, as the server or the page itself says.
        QString text() const;
    };
    // Thrown in place of a connection to a private address.
    class PrivateHost;

    struct ReadPage {
        QUrl url;
        QString text;
        bool operator==(const ReadPage&) const = default;
    };

    static constexpr qsizetype mostBytes = 1'500'000;

    explicit Web(Clock& clock, Peers peers = Peers::system());

    // An address that the person set themselves may lie in their own network. What it redirects to may not.
    enum class Target { fromOutside, chosenByPerson };
    // One GET. Follows redirects to public web addresses, and returns others as the answer. An Error without an answer.
    Task<Response> get(QUrl url, std::stop_token stop, Target target = Target::fromOutside);
    // The body as it came. Also throws when the server reports an error.
    Task<QString> text(QUrl from, std::stop_token stop);
    // Reads all pages at the same time. Gives those with more than a few lines, in the same order.
    Task<std::vector<ReadPage>> readPages(std::vector<QUrl> urls, std::stop_token stop);

    // The addresses of a public host. Throws PrivateHost when any of them is private, an Error when there are none.
    Task<std::vector<QHostAddress>> publicAddresses(QString host, std::stop_token stop) const;

    // For what takes longer than a moment to read, such as a whole page.
    Worker& reading() { return m_reading; }

private:
    Task<Response> follow(QUrl url, Target target, std::stop_token stop);
    Task<Response> fetch(QUrl url, Target target, std::stop_token stop);
    Task<std::vector<QHostAddress>> addresses(QString host, std::stop_token stop) const;
    Task<Response> fetchFrom(QHostAddress address, QUrl url, std::stop_token stop);
    Task<QString> readableText(QUrl url, std::stop_token stop);

    Clock& m_clock;
    Peers m_peers;
    QNetworkAccessManager m_network;
    Worker m_reading{"web"};
};

class Web::PrivateHost : public Error {
public:
    explicit PrivateHost(const QString& host);
    QString host;
};

} // namespace orvane
