// Newer versions of Orvane: whether there is one that can be trusted, and its Debian package. Nothing is installed by
// itself. Main thread.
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
    // What the running program was built with.
    struct Build {
        QString version = buildVersion();
        // Where new versions are announced; the setting "orvane.update.feedURL" goes before it.
        QString feed = standardFeed();
        // Of those who release Orvane, in Base64.
        QString publicKey = standardKey();
    };
    struct CheckResult {
        enum class Kind { upToDate, updateAvailable, failed, blockedBySealedMode, notConfigured };
        Kind kind;
        // Why it failed, as the person reads it.
        QString message = {};
        // The newer version.
        SignedReleaseManifest release = {};
        bool operator==(const CheckResult&) const = default;
    };

    // New packages land in `folder`.
    UpdateChecker(const Settings& settings, NetworkGate gate, Clock& clock, QString folder)
        : UpdateChecker(settings, std::move(gate), clock, std::move(folder), Build()) {}
    UpdateChecker(const Settings& settings, NetworkGate gate, Clock& clock, QString folder, Build build);

    // Never throws.
    Task<CheckResult> check(AppLanguage language);
    // The package, verified. Throws an Error whose text suits the person. The next call goes on where one broke off.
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
