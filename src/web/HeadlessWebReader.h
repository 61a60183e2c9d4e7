// Reads one web page for the model without opening it in the person's browser: first over plain HTTP and, if scripts
// build the page, as a browser would show it.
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

    // The address after all redirects.
    QUrl finalURL;
    QString title;
    QString text;
    // At most twelve.
    std::vector<LinkItem> links;
    Route route = Route::http;
    // The page is little more than a password field.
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

    // `limit` is for rendering the page; plain HTTP has its own. Throws a ReaderError.
    Task<HeadlessWebResult> read(QUrl url, Duration limit, std::stop_token stop);

    // The page as data for the model, in at most `maxChars` characters.
    static QString format(const HeadlessWebResult& page, qsizetype maxChars);

private:
    // Nothing when the page needs a browser.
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
    // The message holds text from a server, if only the target of a redirect.
    bool holdsOutsideText = false;
};

} // namespace orvane
