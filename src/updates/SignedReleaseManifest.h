// What the update feed tells of the newest release, and the proof that it comes from those who release Orvane: two
// signatures over its fields, never over the JSON, so that its layout may change. Any thread.
//
//     auto release = SignedReleaseManifest::parse(answer);
//     Ed25519ManifestVerifier::verify(*release, publicKey);          // throws a VerificationError
#pragma once

#include "base/Error.h"

#include <optional>

namespace orvane {

struct SignedReleaseManifest {
    QString version;
    std::optional<QString> notes;
    // As they stand in the feed. The second one counts where there are both.
    std::optional<QString> downloadURL, dmgURL;
    // Of the package: hexadecimal digest, and length.
    std::optional<QString> sha256;
    std::optional<qint64> sizeBytes;
    // The oldest system that it runs on.
    std::optional<QString> minimumMacOS;
    std::optional<QString> publishedAt;
    // In Base64. The second one also covers the notes and the length.
    std::optional<QString> ed25519Signature, ed25519SignatureV2;

    // Nothing for what is no manifest.
    static std::optional<SignedReleaseManifest> parse(const QByteArray& json);
    // Empty when there is none.
    QString effectiveDownloadURL() const { return dmgURL ? *dmgURL : downloadURL.value_or(""); }
    bool operator==(const SignedReleaseManifest&) const = default;
};

namespace Ed25519ManifestVerifier {

class VerificationError : public Error {
public:
    enum class Kind {
        invalidPublicKey,
        missingSignature,
        invalidSignatureEncoding,
        missingSHA256,
        invalidSizeBytes,
        missingDownloadURL,
        signatureMismatch
    };
    explicit VerificationError(Kind kind);
    Kind kind;
};

// Throws unless the first signature is there and every signature that is there holds; `requireV2` demands the second.
void verify(const SignedReleaseManifest& manifest, const QString& publicKeyBase64, bool requireV2 = true);

// What the signatures cover.
QByteArray canonicalPayload(const SignedReleaseManifest& manifest);
QByteArray canonicalPayloadV2(const SignedReleaseManifest& manifest);

} // namespace Ed25519ManifestVerifier

} // namespace orvane
