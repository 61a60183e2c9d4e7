// What the person said for this request, what was read for them, and whether anything untrusted was among it.
// Once it was, the request is tainted until it ends: addresses open only where the person pointed, some tools
// refuse.
#pragma once

#include <QString>
#include <QUrl>

#include <optional>
#include <set>
#include <vector>

namespace orvane {

class RequestContext {
public:
    void begin(const QString& request, const std::vector<QString>& earlier);
    void addSaid(const std::vector<QString>& texts);
    void noteOwnData(const QString& text);
    // For every finished tool call, failed ones too: they may hold outside text as well. `home` and
    // `temporary` tell which files are downloads or temporary, and so not the person's own words.
    void noteResult(const QString& tool, const QString& output, bool succeeded,
                    const QString& sourcePath = {});
    void markTainted() { m_tainted = true; }
    void allowHost(const QString& host);

    bool isTainted() const { return m_tainted; }
    // Earlier requests of the conversation, then this one; the last entry holds the person's current words.
    const std::vector<QString>& said() const { return m_said; }
    QString currentWords() const { return m_said.empty() ? QString() : m_said.back(); }
    const std::vector<QString>& read() const { return m_read; }

    // The recipients that the request names, and what the people book calls them.
    std::vector<QString> named;
    std::vector<QString> aliases;

    // Nothing when the address may be opened, or fetched unseen; else the refusal that the tool gives back.
    std::optional<QString> canOpen(const QUrl& url, const std::set<QString>& extraAllowedHosts = {}) const;
    std::optional<QString> canFetchInBackground(const QUrl& url) const;

    static std::set<QString> hosts(const QString& text);
    static std::set<QString> exactUrls(const QString& text);
    static QString normalizedUrlKey(const QUrl& url);

private:
    bool m_tainted = false;
    std::vector<QString> m_said;
    std::vector<QString> m_read;
    std::set<QString> m_allowedHosts;
    std::set<QString> m_currentTurnExactUrls;
};

// The part of a host that one owner registers ("news.bbc.co.uk" gives "bbc.co.uk"); empty when there is none.
QString registeredDomain(const QString& host);

} // namespace orvane
