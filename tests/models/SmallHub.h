// A hub for model files on this computer's loopback, with the troubles that real ones have.
#pragma once

#include "base/Crypto.h"
#include "base/JsonValue.h"

#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>
#include <QUrl>

#include <deque>
#include <map>

namespace orvane {

// A client first asks for a listing with names, sizes and digests, then for a file under resolve,
// which redirects it to /cdn/, where the bytes are. Each connection gets one answer. Tests set the
// public fields directly; each entry in the two queues of troubles is used up by one download, and
// a stall goes before a break. The handlers capture this, so the hub has to outlive its
// connections.
class SmallHub {
public:
    const QString commit = "0123456789abcdef0123456789abcdef01234567";
    // Of the one repository "owner/model".
    std::map<QString, QByteArray> files;
    // What stood there before, by its commit: the names and digests alone.
    std::map<QString, std::map<QString, QByteArray>> before;
    // What it claims about a file instead of its real size or digest.
    std::map<QString, qint64> claimedSize;
    // Changes the listing alone: the bytes sent stay the real ones, so a client that checks them
    // finds the difference.
    std::map<QString, QString> claimedSha256;
    // The next downloads break off after so many bytes, once `hasArrived` says that the file is so long: what
    // is still on its way is lost with a connection.
    std::deque<qint64> breaksAfter;
    // Must be set before breaksAfter gets an entry, since calling an empty function throws.
    std::function<bool(qint64 length)> hasArrived;
    // It does not say how much it sends.
    bool hidesLength = false;
    // The next downloads send so many bytes, and then nothing.
    std::deque<qint64> stallsAfter;
    // "GET /path", with the range where one was asked for.
    std::vector<QString> requests;

    SmallHub() {
        // Without a port the system picks a free one, which url() reads back.
        m_server.listen(QHostAddress::LocalHost);
        QObject::connect(&m_server, &QTcpServer::newConnection, [this] {
            auto* socket = m_server.nextPendingConnection();
            QObject::connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
            QObject::connect(socket, &QTcpSocket::readyRead, [this, socket] {
                // Peeking leaves the bytes in the buffer until the blank line that ends the head
                // is there. A request arriving in pieces is therefore answered once, and whole.
                auto request = socket->peek(100'000);
                if (!request.contains("\r\n\r\n")) return;
                socket->readAll();
                answer(*socket, QString::fromLatin1(request));
            });
        });
    }

    QUrl url() const { return "http://127.0.0.1:" + QString::number(m_server.serverPort()); }
    QString sha256(const QString& file) const {
        return QString::fromLatin1(Crypto::sha256(files.at(file)).toHex());
    }
    // Counts the requests for contents, not the redirects before them; every new attempt after a
    // break counts again.
    int downloads() const {
        return int(std::ranges::count_if(requests,
                                         [](const QString& request) { return request.contains("/cdn/"); }));
    }

private:
    void answer(QTcpSocket& socket, const QString& request) {
        auto path = request.section(' ', 1, 1);
        // "Range: bytes=1000-" gives "1000", whatever the case of the header's name. Without the
        // header it stays empty, which reads as offset 0 further down.
        auto range =
            request.section("range: bytes=", 1, 1, QString::SectionCaseInsensitiveSeps).section("-", 0, 0);
        requests.push_back("GET " + path + (range.isEmpty() ? "" : " from " + range));
        const QString api = "/api/models/owner/model/";
        for (const auto& [older, files] : before) {
            if (path == api + "revision/" + older + "?blobs=true")
                return send(socket, "200 OK", listing(older, files));
        }
        if (path == api + "revision/main?blobs=true") return send(socket, "200 OK", listing(commit, files));
        // Only the first page has commits. The empty ones after it tell a client to stop turning
        // pages.
        if (path.startsWith(api + "commits/main?"))
            return send(socket, "200 OK", commits(path.endsWith("p=0")));
        // Large files lie elsewhere, as on the real hub.
        auto file = path.section('/', 5);
        // Both kinds of path have the version in section 4 and the file from section 5 on:
        // /owner/model/resolve/VERSION/FILE and /cdn/owner/model/VERSION/FILE.
        auto at = path.section('/', 4, 4);
        if (path.startsWith("/owner/model/resolve/") && (at == commit || before.contains(at))) {
            // The current commit becomes "x", which is no key of `before`, so the lookup below
            // falls back to `files`.
            auto place = at == commit ? "x" : at;
            return send(socket, "302 Found", "",
                        ("Location: /cdn/owner/model/" + place + "/" + file + "\r\n").toLatin1());
        }
        const auto& there = before.contains(at) ? before.at(at) : files;
        if (!path.startsWith("/cdn/") || !there.contains(file)) return send(socket, "404 Not Found", "{}");
        const auto& contents = there.at(file);
        qint64 from = range.toLongLong();
        // An offset of 0 is let through, so that an empty file can still be sent.
        if (from >= contents.size() && from > 0) return send(socket, "416 Range Not Satisfiable", "");
        auto header = QString("Content-Range: bytes %1-%2/%3\r\n")
                          .arg(from)
                          .arg(contents.size() - 1)
                          .arg(contents.size());
        sendHead(socket, range.isEmpty() ? "200 OK" : "206 Partial Content", contents.size() - from,
                 header.toLatin1());
        if (!stallsAfter.empty()) {
            // The connection stays open, so the client goes on waiting for the rest.
            socket.write(contents.mid(from, take(stallsAfter)));
        } else if (!breaksAfter.empty()) {
            // The length of the whole file on the other side: with 1,000 bytes there and a break
            // after 500, it is 1,500, and bytes 1,000 to 1,499 are sent.
            qint64 length = from + take(breaksAfter);
            socket.write(contents.mid(from, length - from));
            // Belongs to the socket and goes with it, so it cannot fire for one that has been
            // deleted.
            auto* timer = new QTimer(&socket);
            QObject::connect(timer, &QTimer::timeout, &socket, [this, length, &socket] {
                if (hasArrived(length)) socket.disconnectFromHost();
            });
            timer->start(1);
        } else {
            socket.write(contents.mid(from));
            socket.disconnectFromHost();
        }
    }

    // The queue must not be empty; both callers check that first.
    static qint64 take(std::deque<qint64>& queue) {
        auto first = queue.front();
        queue.pop_front();
        return first;
    }

    QByteArray commits(bool isFirstPage) const {
        JsonArray commits;
        if (isFirstPage) commits.push_back(JsonObject{{"id", commit}});
        for (const auto& older : before) {
            if (isFirstPage) commits.push_back(JsonObject{{"id", older.first}});
        }
        return JsonValue(commits).toJson();
    }

    // The parameters hide the fields of the same name, so older versions are listed the same way.
    // A claim goes by the file's name and applies to those as well.
    QByteArray listing(const QString& commit, const std::map<QString, QByteArray>& files) const {
        JsonArray siblings;
        for (const auto& [name, contents] : files) {
            auto size = claimedSize.contains(name) ? claimedSize.at(name) : contents.size();
            auto digest = claimedSha256.contains(name)
                              ? claimedSha256.at(name)
                              : QString::fromLatin1(Crypto::sha256(contents).toHex());
            siblings.push_back(
                JsonObject{{"rfilename", name}, {"size", size}, {"lfs", JsonObject{{"sha256", digest}}}});
        }
        return JsonValue(JsonObject{{"sha", commit}, {"siblings", siblings}}).toJson();
    }

    void sendHead(QTcpSocket& socket, const QByteArray& status, qint64 length,
                  const QByteArray& headers = {}) {
        // Without a length the client learns of the end only when the connection closes.
        auto size = hidesLength ? QByteArray() : "Content-Length: " + QByteArray::number(length) + "\r\n";
        socket.write("HTTP/1.1 " + status + "\r\n" + headers + "Connection: close\r\n" + size + "\r\n");
    }
    void send(QTcpSocket& socket, const QByteArray& status, const QByteArray& body,
              const QByteArray& headers = {}) {
        sendHead(socket, status, body.size(), headers);
        socket.write(body);
        // Qt closes only after the pending bytes are written, so the body is not cut off.
        socket.disconnectFromHost();
    }

    QTcpServer m_server;
};

} // namespace orvane
