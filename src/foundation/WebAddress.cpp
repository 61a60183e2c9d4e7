/*
 * Sorts what a person types into a web address, a search or something else, and prepares hosts for
 * display and comparison. `typed` first cleans the text, then looks for a scheme, then for a file
 * path, and last judges the part before the path. What it takes for an address must still pass
 * `isOne`, or it counts as other.
 */
#include "foundation/WebAddress.h"

#include <QRegularExpression>

#include <algorithm>
#include <set>

namespace orvane {

QString WebAddress::shownHost(const QUrl& url) {
    auto host = url.host().toLower();
    auto letters = host.toUcs4();
    bool isLatin = std::ranges::all_of(letters, [](char32_t one) {
        auto script = QChar::script(one);
        return script == QChar::Script_Latin || script == QChar::Script_Common
               || script == QChar::Script_Inherited;
    });
    // One letter of another script is enough to encode the whole host. Digits, dots and hyphens
    // belong to the common script and do not count.
    return isLatin ? host : url.host(QUrl::FullyEncoded).toLower();
}

static WebAddress::Typed search(const QString& words) {
    QUrl url;
    // Encoding keeps signs such as "&" inside the words: "a&b" becomes "q=a%26b".
    url.setQuery("q=" + QString::fromLatin1(QUrl::toPercentEncoding(words)));
    return {WebAddress::Typed::Kind::search, url};
}

bool WebAddress::isSameSite(const QString& one, const QString& other) {
    auto bare = [](const QString& host) {
        auto name = host.toLower();
        return name.startsWith("www.") ? name.sliced(4) : name;
    };
    auto a = bare(one), b = bare(other);
    // The added dot keeps "notexample.com" apart from "example.com".
    return a == b || a.endsWith("." + b) || b.endsWith("." + a);
}

WebAddress::Typed WebAddress::typed(const QString& text) {
    using Kind = Typed::Kind;
    // Browsers ignore line breaks and invisible characters, and read "\" as "/" and "。" as ".".
    QString line;
    for (QChar one : text) {
        bool isSeen = one == ' ' || one.isPrint();
        if (one == '\\') one = '/';
        if (QStringView(u"。．｡").contains(one)) one = '.';
        if (isSeen) line += one;
    }
    line = line.trimmed();
    if (line.isEmpty()) return {Kind::search, {}};

    auto address = [](const QString& rest, const QString& scheme) -> Typed {
        auto bare = rest;
        while (bare.startsWith('/')) bare.remove(0, 1);
        QUrl url(scheme + "://" + bare);
        return isOne(url) ? Typed{Kind::address, url} : Typed{Kind::other, {}};
    };
    static const QRegularExpression withScheme("^([a-z][a-z0-9+.-]*)\\s*:(.*)$",
                                               QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression port("^\\d{1,5}(?:$|[/?#])");
    if (auto match = withScheme.match(line); match.hasMatch()) {
        auto scheme = match.captured(1).toLower(), rest = match.captured(2);
        if (scheme == "http" || scheme == "https") return address(rest, scheme);
        // In "example.com:8080/a" the pattern takes the host for a scheme. The digits after the
        // colon show a port, so the whole line becomes the address.
        bool isHost = scheme.contains('.') || scheme == "localhost";
        if (isHost && port.match(rest).hasMatch()) return address(line, "https");
        // "define: entropy" is a search. These schemes are not: the browser itself or another program handles them.
        static const std::set<QString> schemes{"about",      "blob",   "data", "file",        "ftp",
                                               "javascript", "mailto", "sms",  "view-source", "tel"};
        static const QRegularExpression words("^\\s+[^/:]+$");
        if (schemes.contains(scheme) || !words.match(rest).hasMatch()) return {Kind::other, {}};
        return search(line);
    }
    // A file path: absolute, in the home folder or relative.
    if (QStringView(u"/~.").contains(line.front())) return {Kind::other, {}};

    // The "$" matches at the end, so `indexOf` always finds a place. "cats" alone is a search, but
    // "cats/dogs" is an address, since a path follows the host.
    auto host = line.first(line.indexOf(QRegularExpression("[/?#]|$")));
    bool isSearch = host.contains(' ') || host.isEmpty()
                    || (host == line && !host.contains('.') && !host.contains('@') && !host.contains(':')
                        && host.toLower() != "localhost");
    return isSearch ? search(line) : address(line, "https");
}

} // namespace orvane
