// The web over plain HTTP, unseen by the person: without cookies, and never from this computer or its own network. A
// name is looked up once for each request and redirect, and the connection goes to the very address that was judged.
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

        // The system's resolver, and public addresses alone.
        static Peers system();
    };

    // Whatever the server answered last, errors and redirects that were not followed included.
    struct Response {
        QUrl url;
        int status = 0;
        // Where it sends on to; empty when nowhere.
        QUrl location;
        // The letters of the page, as the server calls them: "windows-1252".
        QByteArray charset;
        // Cut at `mostBytes`.
        QByteArray body;

        bool succeeded() const { return status >= 200 && status < 300; }
        // Not a document, a picture or an archive, which would be noise.
        bool isText() const;
        // In UTF-8; an older page that is none, as its server or it itself says.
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
    // One GET. Follows redirects to public web addresses; any other redirect is the answer itself. Throws an Error when
    // there was none.
    Task<Response> get(QUrl url, std::stop_token stop, Target target = Target::fromOutside);
    // The body as it came. Also throws when the server reports an error.
    Task<QString> text(QUrl from, std::stop_token stop);
    // All at once, and in their order: those that could be read and hold more than a few lines.
    Task<std::vector<ReadPage>> readPages(std::vector<QUrl> urls, std::stop_token stop);

    // The addresses of a host that may be connected to. Throws PrivateHost when any of them is private, an Error when
    // there are none.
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
