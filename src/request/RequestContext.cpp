#include "request/RequestContext.h"

#include "base/Text.h"
#include "foundation/PathCanonicalizer.h"
#include "foundation/RegisteredDomain.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane {

namespace {

// The longest piece of one own text that is kept.
constexpr int ownDataLimit = 20'000;

constexpr int queryLimit = 200;
constexpr int pathLimit = 180;

void insertHost(std::set<QString>& hosts, const QString& name) {
    auto host = name.toLower();
    for (const auto& known : {host, registeredDomain(host)}) {
        if (!known.isEmpty()) hosts.insert(known);
    }
}

// The sites that a text names, by address or bare name. The name after an "@" belongs to an e-mail address.
std::set<QString> hostsIn(const QString& text) {
    static const QRegularExpression addresses("https?://([a-z0-9.-]+)",
                                              QRegularExpression::CaseInsensitiveOption);
    // Limiting the parts of a name keeps the search fast.
    static const QRegularExpression bareNames(
        R"((?<![@\w.-])((?:[a-z0-9-]++\.){1,20}[a-z]{2,12})(?=[/\s),.!?:;"']|$))",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    std::set<QString> hosts;
    for (const auto* names : {&addresses, &bareNames}) {
        for (auto match = names->globalMatch(text); match.hasNext();) {
            insertHost(hosts, match.next().captured(1));
        }
    }
    return hosts;
}

// Two spellings of one link give the same key. Empty when the URL is no address of a site.
QString linkKey(const QUrl& url) {
    if (url.scheme().isEmpty() || url.host().isEmpty()) return {};
    auto plain = url.adjusted(QUrl::RemoveFragment);
    if ((url.scheme() == "https" && url.port() == 443) || (url.scheme() == "http" && url.port() == 80)) {
        plain.setPort(-1);
    }
    auto path = plain.path(QUrl::FullyEncoded);
    while (path.size() > 1 && path.endsWith('/')) path.chop(1);
    plain.setPath(path, QUrl::TolerantMode);
    return plain.toString(QUrl::FullyEncoded);
}

std::set<QString> linksIn(const QString& text) {
    static const QRegularExpression links(R"re(https?://[^\s<>)"']+)re",
                                          QRegularExpression::CaseInsensitiveOption
                                              | QRegularExpression::UseUnicodePropertiesOption);
    std::set<QString> keys;
    for (auto match = links.globalMatch(text); match.hasNext();) {
        auto link = match.next().captured();
        while (QStringView(u".,;:!?").contains(link.back())) link.chop(1);
        auto key = linkKey(QUrl(link));
        if (!key.isEmpty()) keys.insert(key);
    }
    return keys;
}

std::vector<QString> wordsOf(const QString& text) { return Text::words(Text::fold(text)); }

// A country code replaces the first zero of a phone number.
QStringView withoutZero(QStringView word) {
    return word.size() > 1 && word.front() == '0' ? word.sliced(1) : word;
}

// Whether consecutive whole words of the text have exactly these letters and digits. Separators do not matter.
bool stands(const QString& wanted, const std::vector<QString>& words) {
    auto all = Text::joined(wordsOf(wanted), "");
    if (all.isEmpty()) return false;
    for (size_t first = 0; first < words.size(); ++first) {
        auto rest = withoutZero(all), next = withoutZero(words[first]);
        for (auto at = first; !rest.isEmpty() && rest.startsWith(next); next = words[at]) {
            rest = rest.sliced(next.size());
            if (++at == words.size()) break;
        }
        if (rest.isEmpty()) return true;
    }
    return false;
}

} // namespace

void RequestContext::begin(const QString& request, const std::vector<QString>& earlier) {
    *this = RequestContext(m_folders);
    asked = request;
    addSaid(earlier);
    addSaid({request});
    m_pastedAddresses = linksIn(request);
}

void RequestContext::addSaid(const std::vector<QString>& texts) {
    for (const auto& text : texts) {
        m_said.push_back(text);
        m_wordsSaid.push_back(wordsOf(text));
        m_allowedHosts.merge(hostsIn(text));
    }
}

void RequestContext::noteOwnData(const QString& text) { m_read.push_back(Text::first(text, ownDataLimit)); }

void RequestContext::noteResult(const QString& output, bool succeeded, const Origin& origin) {
    // Untrusted text may have put something on the clipboard. That is not the person's own.
    bool isOwn = origin.isOwn && (origin.path.isEmpty() ? !m_tainted : !isFromOutside(origin.path));
    if (origin.taints) markTainted();
    if (isOwn && succeeded) noteOwnData(output);
}

// Whether the file was downloaded, or lies where any program may have put it.
bool RequestContext::isFromOutside(const QString& path) const {
    auto file = path.trimmed();
    if (file.isEmpty()) return false;
    file = PathCanonicalizer::canonical(file, m_folders.home);
    const QString folders[] = {m_folders.downloads, m_folders.home + "/Downloads", m_folders.temporary,
                               "/tmp", "/var/tmp"};
    return std::any_of(std::begin(folders), std::end(folders), [&](const QString& folder) {
        return !folder.isEmpty() && PathCanonicalizer::isInside(file, PathCanonicalizer::canonical(folder));
    });
}

bool RequestContext::wasSaid(const QString& words) const {
    return std::ranges::any_of(m_wordsSaid, [&](const auto& said) { return stands(words, said); });
}

bool RequestContext::isPersonsOwn(const QString& words) const {
    return wasSaid(words)
           || std::ranges::any_of(m_read, [&](const QString& read) { return stands(words, wordsOf(read)); });
}

void RequestContext::allowHost(const QString& host) { insertHost(m_allowedHosts, host); }

std::optional<QString> RequestContext::canOpen(const QUrl& url,
                                               const std::set<QString>& extraAllowedHosts) const {
    if (!m_tainted) return {};
    // A long address can carry away what was read, even to a site that the person named.
    if (url.query(QUrl::FullyEncoded).size() > queryLimit) {
        return "Blocked: URL query is too long to open after reading screen, web, or file content.";
    }
    if (url.path(QUrl::FullyDecoded).size() + url.fragment(QUrl::FullyEncoded).size() > pathLimit) {
        return "Blocked: URL path is too long to open after reading screen, web, or file content.";
    }
    auto host = url.host(QUrl::FullyEncoded).toLower();
    if (host.isEmpty()) return {};
    for (const auto& name : {host, registeredDomain(host)}) {
        if (m_allowedHosts.contains(name) || extraAllowedHosts.contains(name)) return {};
    }
    // "Open the Wikipedia article" names en.wikipedia.org. An address names only itself.
    static const QRegularExpression addresses(R"(\S+[.@]\S+)");
    auto isNamed = [name = registeredDomain(host).section('.', 0, 0)](const QString& said) {
        return stands(name, wordsOf(QString(said).remove(addresses)));
    };
    if (std::ranges::any_of(m_said, isNamed)) return {};
    return "Blocked: cannot open \"" + host
           + "\" after reading untrusted content unless the user named that site.";
}

bool RequestContext::isGiven(const QUrl& url) const { return m_pastedAddresses.contains(linkKey(url)); }

std::optional<QString> RequestContext::canFetchInBackground(const QUrl& url) const {
    if (!m_tainted || isGiven(url)) return {};
    return "Blocked: cannot fetch \"" + (url.host().isEmpty() ? url.toString() : url.host())
           + "\" in the background after reading untrusted content unless you pasted that exact link in this "
             "message.";
}

} // namespace orvane
