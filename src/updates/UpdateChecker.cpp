/*
 * Fetches the update feed, decides whether it offers a newer release, and downloads that release's
 * package. `check` hands the answer to `judge` and reports every outcome it handles as a
 * `CheckResult`, while `download` throws. Both ask the network gate before they connect.
 * `download` does not verify the signatures again, so it must be given the release from a check
 * that found an update.
 */
#include "updates/UpdateChecker.h"

#include "foundation/HttpReply.h"
#include "foundation/L10n.h"
#include "foundation/UserFacingError.h"
#include "models/HubCache.h"
#include "models/SealWatch.h"
#include "updates/AppVersion.h"

namespace orvane {

using L10n::Key;
using Kind = UpdateChecker::CheckResult::Kind;

QString UpdateChecker::standardFeed() { return ORVANE_UPDATE_FEED; }
QString UpdateChecker::standardKey() { return ORVANE_UPDATE_KEY; }

UpdateChecker::UpdateChecker(const Settings& settings, NetworkGate gate, Clock& clock, QString folder,
                             Build build)
    : m_settings(settings),
      m_gate(std::move(gate)),
      m_clock(clock),
      m_folder(std::move(folder)),
      m_build(std::move(build)),
      m_downloader(clock) {}

static bool isHTTPS(const QUrl& address) { return address.scheme() == "https" && !address.host().isEmpty(); }

QUrl UpdateChecker::feed() const {
    // The setting can replace the address but not the key, which comes from the build alone.
    // Strict parsing turns a malformed address into an empty one, which `isHTTPS` refuses.
    return QUrl(m_settings.text("orvane.update.feedURL").value_or(m_build.feed).trimmed(), QUrl::StrictMode);
}

Task<UpdateChecker::CheckResult> UpdateChecker::check(AppLanguage language) {
    const auto address = feed();
    // Asked before the address is judged, so a sealed app reports `blockedBySealedMode` even when
    // no feed is configured.
    bool permitted = co_await m_gate.permits("check for updates");
    if (!permitted) co_return CheckResult{Kind::blockedBySealedMode};
    if (!isHTTPS(address)) co_return CheckResult{Kind::notConfigured};
    QString failure;
    try {
        QNetworkRequest request(address);
        request.setAttribute(QNetworkRequest::CacheLoadControlAttribute, QNetworkRequest::AlwaysNetwork);
        // Aborts after 15 s without any data, not after 15 s in total.
        request.setTransferTimeout(15'000);
        HttpReply reply(m_network.get(request));
        co_await reply.finished({});
        // Without an HTTP answer there is no status. Counting that as 200 leaves the report to
        // `throwNetworkError` below.
        auto status = reply.status().value_or(200);
        // Must precede `throwNetworkError`, because Qt also treats statuses such as 404 as network
        // errors, and the person would not get the message with the number.
        if (status < 200 || status > 299)
            co_return CheckResult{Kind::failed,
                                  L10n::format(Key::errServer, language, {QString::number(status)})};
        reply.throwNetworkError();
        co_return judge(reply->readAll(), language);
    } catch (const Error&) {
        failure = UserFacingError::message(std::current_exception(), language);
    }
    co_return CheckResult{Kind::failed, failure};
}

// A bad key, a missing signature and a bad encoding all read as a bad signature.
static Key reason(Ed25519ManifestVerifier::VerificationError::Kind kind) {
    using Reason = Ed25519ManifestVerifier::VerificationError::Kind;
    switch (kind) {
    case Reason::missingSHA256:
    case Reason::invalidSizeBytes:
        return Key::stUpdateBadDigest;
    case Reason::missingDownloadURL:
        return Key::stUpdateBadAddress;
    default:
        return Key::stUpdateBadSignature;
    }
}

// Checks the build's own version and key first, so that their absence is not blamed on the feed.
// The release's version and address are used only after the signatures have been verified.
UpdateChecker::CheckResult UpdateChecker::judge(const QByteArray& answer, AppLanguage language) const {
    auto refused = [&](Key reason) { return CheckResult{Kind::failed, L10n::text(reason, language)}; };
    auto current = AppVersion::parse(m_build.version);
    if (!current) return refused(Key::errGeneric);
    if (m_build.publicKey.trimmed().isEmpty()) return refused(Key::stUpdateNoKey);
    auto release = SignedReleaseManifest::parse(answer);
    if (!release) return refused(Key::stUpdateUnreadable);
    try {
        // The signatures also cover an address, a digest and a length.
        Ed25519ManifestVerifier::verify(*release, m_build.publicKey);
    } catch (const Ed25519ManifestVerifier::VerificationError& error) {
        return refused(reason(error.kind));
    }
    auto version = AppVersion::parse(release->version);
    if (!version) return refused(Key::stUpdateBadVersion);
    // With build 1.3.0, a feed that says "v1.3.0-beta.2" also parses as 1.3.0 and counts as up to
    // date.
    if (*version <= *current) return CheckResult{Kind::upToDate};
    if (!isHTTPS(release->effectiveDownloadURL())) return refused(Key::stUpdateBadAddress);
    return CheckResult{.kind = Kind::updateAvailable, .release = *release};
}

Task<QString> UpdateChecker::download(SignedReleaseManifest release, AppLanguage language) {
    // The person may have closed and reopened the settings during a download.
    if (m_isDownloading) throw Error("update", 0, L10n::text(Key::errGeneric, language));
    // The flag is raised before the first wait, so a second call finds it set. The destructor
    // lowers it on return, on an error and when the task is destroyed.
    struct Running {
        bool& is;
        ~Running() { is = false; }
    } running{m_isDownloading = true};
    const QUrl address(release.effectiveDownloadURL());
    auto name = address.fileName();
    // The name comes from the feed and becomes part of a path, so anything but a plain name gives
    // way to a fixed one.
    if (!HubCache::isPlainName(name)) name = "orvane.deb";
    ResumableDownloader::Request package{.source = address,
                                         .destination = m_folder + "/" + name,
                                         .expectedSize = release.sizeBytes,
                                         .expectedSha256 = release.sha256.value_or(""),
                                         .reserveHeadroomBytes = 32 << 20};
    const QString purpose = "download an update";
    bool permitted = co_await m_gate.permits(purpose);
    if (!permitted) throw AirGapError("the update");
    // Its token cancels the download. `hasSealed` later tells a cancellation by sealing from any
    // other.
    SealWatch watch(m_gate, m_clock, purpose, {});
    try {
        co_await m_downloader.download(package, watch.token());
        co_return package.destination;
    } catch (const ResumableDownloaderError& error) {
        // Only a wrong length gets its own text here. Other download errors reach the caller
        // unchanged.
        if (error.kind != ResumableDownloaderError::Kind::sizeMismatch) throw;
        throw Error("update", 0, L10n::text(Key::stUpdateBadLength, language));
    } catch (const Cancelled&) {
        if (!watch.hasSealed()) throw;
    }
    // Reached only when sealing cancelled the download, since success returns and every other
    // failure is rethrown.
    throw AirGapError("the update");
}

} // namespace orvane
