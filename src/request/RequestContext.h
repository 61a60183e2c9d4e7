// What the person said for this request, what was read for them, and whether anything untrusted was among it.
// Once it was, the request is tainted until it ends: addresses open only where the person pointed, some tools
// refuse.
#pragma once

#include "platform/PersonFolders.h"

#include <QUrl>

#include <optional>
#include <set>
#include <vector>

namespace orvane {

class RequestContext {
public:
    explicit RequestContext(PersonFolders folders = {}) : m_folders(std::move(folders)) {}

    void begin(const QString& request, const std::vector<QString>& earlier = {});
    // More that the person said earlier: the request that goes on, and the steps of their routine.
    void addSaid(const std::vector<QString>& texts);
    // Something of the person's own that was read for them, such as an entry of their contacts.
    void noteOwnData(const QString& text);
    // What a tool's results hold.
    struct Origin {
        // What others wrote: the screen, pages, files, the output of programs.
        bool taints = false;
        // The person's own words, where nothing else can have put them there.
        bool isOwn = false;
        // The file that was read: a downloaded or temporary one is not the person's own.
        QString path;
    };
    // For every tool that ran, before the next step begins. A failure may hold outside text too.
    void noteResult(const QString& output, bool succeeded, const Origin& origin);
    void markTainted() { m_tainted = true; }
    // In an earlier turn of the conversation a file, a page or the screen was read. Its words may speak through the answers
    // that the model still has before it.
    void noteEarlierOutsideText() { m_holdsEarlierOutsideText = true; }
    // The person was taken to this site before anything untrusted was read.
    void allowHost(const QString& host);

    bool isTainted() const { return m_tainted; }
    bool holdsEarlierOutsideText() const { return m_holdsEarlierOutsideText; }
    // Earlier requests of the conversation, then this one; the last entry holds the person's current words.
    const std::vector<QString>& said() const { return m_said; }
    QString currentWords() const { return m_said.empty() ? QString() : m_said.back(); }
    const std::vector<QString>& read() const { return m_read; }
    // Whether the person said these words, next to each other, however they part them: "0912.345.678" is "0912345678".
    bool wasSaid(const QString& words) const;
    // The same, or it stands in what is their own and was read for them.
    bool isPersonsOwn(const QString& words) const;

    // All that the request asks for: with an earlier one that it answers a question about, or goes on with.
    QString asked;
    // The recipients that the request names, and what the people book calls them.
    std::vector<QString> named;
    std::vector<QString> aliases;

    // Nothing when the address may be opened, or fetched unseen; else the refusal that the tool gives back.
    std::optional<QString> canOpen(const QUrl& url, const std::set<QString>& extraAllowedHosts = {}) const;
    std::optional<QString> canFetchInBackground(const QUrl& url) const;
    // The person wrote this very address into the request.
    bool isGiven(const QUrl& url) const;

private:
    bool isFromOutside(const QString& path) const;

    PersonFolders m_folders;
    bool m_tainted = false;
    bool m_holdsEarlierOutsideText = false;
    std::vector<QString> m_said;
    std::vector<std::vector<QString>> m_wordsSaid;
    std::vector<QString> m_read;
    std::set<QString> m_allowedHosts;
    // The addresses written out in this request's own text.
    std::set<QString> m_pastedAddresses;
};

} // namespace orvane
