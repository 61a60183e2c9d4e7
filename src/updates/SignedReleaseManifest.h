// The update feed's description of the newest release, and the proof that it comes from Orvane's publishers: two signatures
// over its fields. They do not cover the JSON, so its layout may change. Any thread.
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
    // As in the feed. If both are there, the second one counts.
    std::optional<QString> downloadURL, dmgURL;
    // The package's digest (hexadecimal) and length.
    std::optional<QString> sha256;
    std::optional<qint64> sizeBytes;
    // The oldest system that it supports.
    std::optional<QString> minimumMacOS;
    std::optional<QString> publishedAt;
    // In Base64. The second one also covers the notes and the length.
    std::optional<QString> ed25519Signature, ed25519SignatureV2;

    // Absent for anything that is no manifest.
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

// Throws unless the first signature is there and all present signatures are valid. `requireV2` also requires the second.
void verify(const SignedReleaseManifest& manifest, const QString& publicKeyBase64, bool requireV2 = true);

// The data that the signatures cover.
QByteArray canonicalPayload(const SignedReleaseManifest& manifest);
QByteArray canonicalPayloadV2(const SignedReleaseManifest& manifest);

} // namespace Ed25519ManifestVerifier

} // namespace orvane
