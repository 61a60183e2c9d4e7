// The person's words for this request, what was read for them, and whether untrusted text was among it. If so, the request
// is tainted until it ends: only addresses that the person pointed to open, and some tools refuse.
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
    // Adds earlier words of the person: the request that this one continues, or the steps of their routine.
    void addSaid(const std::vector<QString>& texts);
    // Notes text of the person's own that was read for them, such as an entry of their contacts.
    void noteOwnData(const QString& text);
    struct Origin {
        // It holds outside text: the screen, pages, files, the output of programs.
        bool taints = false;
        // It holds the person's own words, unless something else can have put them there.
        bool isOwn = false;
        // The file that was read. A downloaded or temporary file is not the person's own.
        QString path;
    };
    // Call this for every tool that ran, before the next step begins. A failure may hold outside text too.
    void noteResult(const QString& output, bool succeeded, const Origin& origin);
    void markTainted() { m_tainted = true; }
    // An earlier turn of the conversation read a file, a page or the screen. Its text may influence the model through the
    // earlier answers.
    void noteEarlierOutsideText() { m_holdsEarlierOutsideText = true; }
    // Call this for a site that was opened for the person before anything untrusted was read.
    void allowHost(const QString& host);

    bool isTainted() const { return m_tainted; }
    bool holdsEarlierOutsideText() const { return m_holdsEarlierOutsideText; }
    // The earlier requests of the conversation, then this one. The last entry is the current request.
    const std::vector<QString>& said() const { return m_said; }
    QString currentWords() const { return m_said.empty() ? QString() : m_said.back(); }
    const std::vector<QString>& read() const { return m_read; }
    // Whether the person said these words in a row. Separators do not matter: "0912.345.678" is "0912345678".
    bool wasSaid(const QString& words) const;
    // Whether the person said the words, or their own texts that were read contain them.
    bool isPersonsOwn(const QString& words) const;

    // All that the request asks for, including an earlier request that it answers a question about or continues.
    QString asked;
    // The recipients that the request names, and their names in the people book.
    std::vector<QString> named;
    std::vector<QString> aliases;

    // Absent when the address may be opened, or fetched in the background. Otherwise the tool's refusal.
    std::optional<QString> canOpen(const QUrl& url, const std::set<QString>& extraAllowedHosts = {}) const;
    std::optional<QString> canFetchInBackground(const QUrl& url) const;
    // The person wrote exactly this address into the request.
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
    std::set<QString> m_pastedAddresses;
};

} // namespace orvane
