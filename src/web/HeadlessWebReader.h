// Reads one web page for the model without opening it in a browser: over plain HTTP first, and where the page builds
// itself by scripts, as a browser would show it.
//
//     auto page = co_await reader.read(url, 10s, scope.stop);
//     co_return ToolResult::ok(HeadlessWebReader::format(page, 5500));
#pragma once

#include "platform/WebView.h"
#include "web/Web.h"

namespace orvane {

struct HeadlessWebResult {
    enum class Route { http, webkit };
    using LinkItem = WebPage::Link;

    // Where the text came from in the end.
    QUrl finalURL;
    QString title;
    QString text;
    // At most twelve.
    std::vector<LinkItem> links;
    Route route = Route::http;
    // Little more than a password field.
    bool needsSignIn = false;
    // The page wants to know whether a human reads it.
    bool blockedByCaptcha = false;
    bool operator==(const HeadlessWebResult&) const = default;
};

class HeadlessWebReader {
public:
    // Why a page could not be read, in words for the model.
    class ReaderError;

    HeadlessWebReader(Web& web, WebView& view) : m_web(web), m_view(view) {}

    // The limit is that of the second way; plain HTTP has its own. Throws a ReaderError.
    Task<HeadlessWebResult> read(QUrl url, Duration limit, std::stop_token stop);

    // The page as data for the model, in at most so many characters.
    static QString format(const HeadlessWebResult& page, qsizetype maxChars);

private:
    // Nothing when only a browser can say more.
    Task<std::optional<HeadlessWebResult>> readViaHTTP(QUrl url, std::stop_token stop);
    Task<> refusePrivateRedirect(QUrl target, std::stop_token stop);
    Task<HeadlessWebResult> readRendered(QUrl url, Duration limit, std::stop_token stop);

    Web& m_web;
    WebView& m_view;
};

class HeadlessWebReader::ReaderError : public Error {
public:
    enum class Kind { privateOrBlockedHost, failed, invalidURL };

    ReaderError(Kind kind, QString description)
        : Error("reader", int(kind), std::move(description)), kind(kind) {}
    static ReaderError blocked(const QString& host);
    Kind kind;
    // What a server said stands in it, if only where it sends on to.
    bool holdsOutsideText = false;
};

} // namespace orvane
