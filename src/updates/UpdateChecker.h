// Finds newer versions of Orvane that can be trusted, and downloads their Debian package. Never installs anything. Main
// thread.
//
//     auto found = co_await updates.check(language);
//     if (found.kind == UpdateChecker::CheckResult::Kind::updateAvailable)
//         auto package = co_await updates.download(found.release, language);
#pragma once

#include "base/Settings.h"
#include "foundation/AppLanguage.h"
#include "foundation/BuildIdentifier.h"
#include "foundation/NetworkGate.h"
#include "models/ResumableDownloader.h"
#include "updates/SignedReleaseManifest.h"

namespace orvane {

class UpdateChecker {
public:
    struct Build {
        QString version = buildVersion();
        // The address of the update feed. The setting "orvane.update.feedURL" overrides it.
        QString feed = standardFeed();
        // The publishers' key in Base64.
        QString publicKey = standardKey();
    };
    struct CheckResult {
        enum class Kind { upToDate, updateAvailable, failed, blockedBySealedMode, notConfigured };
        Kind kind;
        // The reason for a failure, for the person.
        QString message = {};
        SignedReleaseManifest release = {};
        bool operator==(const CheckResult&) const = default;
    };

    // Downloads packages to `folder`.
    UpdateChecker(const Settings& settings, NetworkGate gate, Clock& clock, QString folder)
        : UpdateChecker(settings, std::move(gate), clock, std::move(folder), Build()) {}
    UpdateChecker(const Settings& settings, NetworkGate gate, Clock& clock, QString folder, Build build);

    // Never throws.
    Task<CheckResult> check(AppLanguage language);
    // Returns the verified package. Throws an Error with a text for the person. The next call resumes a broken download.
    Task<QString> download(SignedReleaseManifest release, AppLanguage language);

private:
    static QString standardFeed();
    static QString standardKey();
    QUrl feed() const;
    CheckResult judge(const QByteArray& answer, AppLanguage language) const;

    const Settings& m_settings;
    NetworkGate m_gate;
    Clock& m_clock;
    QString m_folder;
    Build m_build;
    QNetworkAccessManager m_network;
    ResumableDownloader m_downloader;
    bool m_isDownloading = false;
};

} // namespace orvane
