#include "web/Web.h"

#include "base/Deadline.h"
#include "base/HTMLText.h"
#include "base/Text.h"
#include "formats/PlainText.h"
#include "foundation/HttpReply.h"
#include "foundation/WebAddress.h"
#include "web/PrivateHosts.h"

#include <QHostInfo>
#include <QNetworkProxy>

#include <algorithm>

namespace orvane {

namespace {

// `idleLimit` is the time without a byte, `totalLimit` that for a whole answer with all its redirects.
constexpr std::chrono::milliseconds idleLimit = 8s;
constexpr Duration totalLimit = 12s;
constexpr int mostRedirects = 16;

Error unknownHost() {
    return {"network", QNetworkReply::HostNotFoundError, "A server with this name could not be found."};
}

Task<std::vector<QHostAddress>> lookUp(QString host, std::stop_token stop) {
    Completion<QHostInfo> found;
    // Qt drops the answer when this object is gone, so it cannot arrive after a stop.
    QObject waiting;
    int id = QHostInfo::lookupHost(host, &waiting, [found](const QHostInfo& info) { found.finish(info); });
    Subscription giveUp([id] { QHostInfo::abortHostLookup(id); });
    auto info = co_await outcome(found, stop);
    auto addresses = info.addresses();
    co_return std::vector<QHostAddress>(addresses.begin(), addresses.end());
}

bool isUtf16(const QByteArray& page) { return page.startsWith("\xFF\xFE") || page.startsWith("\xFE\xFF"); }

// "text/html; charset=windows-1252"
QByteArray charsetIn(const QByteArray& contentType) {
    auto lower = contentType.toLower();
    auto at = lower.indexOf("charset=");
    return at < 0 ? QByteArray() : lower.mid(at + 8).split(';').front().replace('"', "").trimmed();
}

QNetworkRequest requestFor(const QHostAddress& address, const QUrl& url) {
    auto direct = url;
    direct.setHost(address.toString());
    direct.setUserInfo({});
    direct.setFragment({});
    QNetworkRequest request(direct);
    auto host = url.host(QUrl::FullyEncoded);
    if (QHostAddress(host).isNull()) request.setPeerVerifyName(host);
    if (host.contains(':')) host = "[" + host + "]";
    if (url.port() > 0) host += ":" + QString::number(url.port());
    request.setRawHeader("Host", host.toLatin1());
    request.setRawHeader("User-Agent",
                         "Mozilla/5.0 (Macintosh; Intel Mac OS X 15_0) AppleWebKit/605.1.15 (KHTML, like "
                         "Gecko) Version/18.0 Safari/605.1.15");
    // Some servers reject requests without this header.
    request.setRawHeader("Accept", "*/*");
    request.setRawHeader("Accept-Language", "vi-VN,vi;q=0.9,en;q=0.8");

    using Request = QNetworkRequest;
    request.setAttribute(Request::RedirectPolicyAttribute, Request::ManualRedirectPolicy);
    request.setAttribute(Request::CookieLoadControlAttribute, Request::Manual);
    request.setAttribute(Request::CookieSaveControlAttribute, Request::Manual);
    request.setAttribute(Request::AuthenticationReuseAttribute, Request::Manual);
    request.setAttribute(Request::CacheLoadControlAttribute, Request::AlwaysNetwork);
    request.setAttribute(Request::CacheSaveControlAttribute, false);
    // HTTP/2 requests would name the address, not the host.
    request.setAttribute(Request::Http2AllowedAttribute, false);
    request.setTransferTimeout(int(idleLimit.count()));
    return request;
}

} // namespace

Web::PrivateHost::PrivateHost(const QString& host)
    : Error("network", QNetworkReply::HostNotFoundError, unknownHost().description), host(host) {}

bool Web::Response::isText() const {
    return isUtf16(body) || (!body.startsWith("%PDF-") && !body.left(4096).contains('\0'));
}

QString Web::Response::text() const {
    auto text = HTMLText::decoded(body, charset);
    if (!text) text = PlainText::decoded(body);
    return text.value_or(QString::fromUtf8(body));
}

Web::Peers Web::Peers::system() { return {lookUp, PrivateHosts::isPrivate}; }

Web::Web(Clock& clock, Peers peers) : m_clock(clock), m_peers(std::move(peers)) {
    // With a proxy, nothing here could check to which address a connection leads.
    m_network.setProxy(QNetworkProxy::NoProxy);
}

Task<std::vector<QHostAddress>> Web::addresses(QString host, std::stop_token stop) const {
    auto addresses = co_await m_peers.resolve(host, stop);
    if (addresses.empty()) throw unknownHost();
    // IPv4 first: where IPv6 does not work, it fails only after a long wait.
    std::stable_partition(addresses.begin(), addresses.end(), [](const QHostAddress& address) {
        return address.protocol() == QAbstractSocket::IPv4Protocol;
    });
    co_return addresses;
}

Task<std::vector<QHostAddress>> Web::publicAddresses(QString host, std::stop_token stop) const {
    if (PrivateHosts::isPrivateOrLocalHost(host)) throw PrivateHost(host);
    auto isPrivate = m_peers.isPrivate;
    auto all = co_await addresses(host, stop);
    if (std::ranges::any_of(all, isPrivate)) throw PrivateHost(host);
    co_return all;
}

Task<Web::Response> Web::get(QUrl url, std::stop_token stop, Target target) {
    auto work = [this, url, target](std::stop_token stop) { return follow(url, target, stop); };
    try {
        co_return co_await Deadline::run(m_clock, totalLimit, stop, work);
    } catch (const DeadlineExceeded&) {
        throw Error("network", QNetworkReply::TimeoutError, "The request timed out.");
    }
}

Task<Web::Response> Web::follow(QUrl url, Target target, std::stop_token stop) {
    if (!WebAddress::isOne(url)) throw unknownHost();
    auto response = co_await fetch(url, target, stop);
    for (int redirects = 0; redirects < mostRedirects && WebAddress::isOne(response.location); ++redirects) {
        try {
            response = co_await fetch(response.location, Target::fromOutside, stop);
        } catch (const PrivateHost&) {
            break;
        }
    }
    co_return response;
}

// Fetches from the first of the host's addresses that answers.
Task<Web::Response> Web::fetch(QUrl url, Target target, std::stop_token stop) {
    auto lookUp = target == Target::chosenByPerson ? &Web::addresses : &Web::publicAddresses;
    auto all = co_await (this->*lookUp)(url.host(), stop);
    auto last = all.back();
    all.pop_back();
    for (const auto& address : all) {
        try {
            co_return co_await fetchFrom(address, url, stop);
        } catch (const Error&) {
            // The next address may answer.
        }
    }
    co_return co_await fetchFrom(last, url, stop);
}

Task<Web::Response> Web::fetchFrom(QHostAddress address, QUrl url, std::stop_token stop) {
    HttpReply reply(m_network.get(requestFor(address, url)));
    Response response{.url = url};
    while (response.body.size() < mostBytes) {
        co_await reply.readable(stop);
        if (!reply->bytesAvailable()) break;
        response.body += reply->read(mostBytes - response.body.size());
    }
    response.status = reply.status().value_or(0);
    // Qt treats an HTTP error status as a failed connection.
    if (response.status < 400) reply.throwNetworkError();
    response.charset = charsetIn(reply->rawHeader("Content-Type"));
    auto location = reply->rawHeader("Location");
    if (response.status >= 300 && response.status < 400 && !location.isEmpty())
        response.location = url.resolved(QUrl::fromEncoded(location));
    co_return response;
}

Task<QString> Web::text(QUrl from, std::stop_token stop) {
    auto response = co_await get(from, stop);
    if (!response.succeeded()) {
        throw Error("network", QNetworkReply::ProtocolInvalidOperationError,
                    "The server answered with error " + QString::number(response.status) + ".");
    }
    if (!response.isText())
        throw Error("network", QNetworkReply::UnknownContentError, "The server answered with a file.");
    co_return response.text();
}

// Empty when it cannot be read.
Task<QString> Web::readableText(QUrl url, std::stop_token stop) {
    try {
        auto html = co_await text(url, stop);
        auto read = [html] { return HTMLText::readable(html); };
        co_return co_await m_reading.run(read, stop);
    } catch (const std::exception&) {
        // The page is left out. The caller notices a stop.
        co_return QString();
    }
}

Task<std::vector<Web::ReadPage>> Web::readPages(std::vector<QUrl> urls, std::stop_token stop) {
    std::vector<Task<QString>> texts;
    for (const auto& url : urls) texts.push_back(readableText(url, stop));
    std::vector<ReadPage> pages;
    for (size_t i = 0; i < urls.size(); ++i) {
        auto text = co_await texts[i];
        if (Text::isLongerThan(text, 200)) pages.push_back({urls[i], text});
    }
    throwIfStopped(stop);
    co_return pages;
}

} // namespace orvane
