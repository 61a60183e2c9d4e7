/*
 * Reads a release description from JSON and checks its Ed25519 signatures. `parse` looks only at
 * types and the form of addresses. `verify` then rebuilds the signed text from the parsed fields,
 * so the order, the separators and the defaults in `fields` are part of the signature format:
 * changing them invalidates signatures that already exist. The first failure ends the check as a
 * `VerificationError`, whose kind tells the caller what was wrong.
 */
#include "updates/SignedReleaseManifest.h"

#include "base/Crypto.h"
#include "base/JsonValue.h"

#include <QRegularExpression>
#include <QUrl>

namespace orvane {

std::optional<SignedReleaseManifest> SignedReleaseManifest::parse(const QByteArray& json) {
    auto feed = JsonValue::parse(json);
    if (!feed || !(*feed)["version"].isString()) return {};
    // The helpers below clear this flag instead of returning, so a single field of the wrong type
    // rejects the whole manifest at the end.
    bool isSound = true;
    auto text = [&](const char* key) {
        const auto& value = (*feed)[key];
        isSound &= value.isNull() || value.isString();
        return value.stringValue();
    };
    auto address = [&](const char* key) {
        auto written = text(key);
        // An absent address is fine, but one that is present must be neither empty nor malformed.
        isSound &= !written || (!written->isEmpty() && QUrl(*written, QUrl::StrictMode).isValid());
        return written;
    };
    // The check at the top found a string under "version", so this dereference has a value.
    SignedReleaseManifest manifest{.version = *text("version"),
                                   .notes = text("notes"),
                                   .downloadURL = address("download_url"),
                                   .dmgURL = address("dmg_url"),
                                   .sha256 = text("sha256"),
                                   .sizeBytes = (*feed)["size_bytes"].intValue(),
                                   .minimumMacOS = text("minimum_macos"),
                                   .publishedAt = text("published_at"),
                                   .ed25519Signature = text("ed25519_signature"),
                                   .ed25519SignatureV2 = text("ed25519_signature_v2")};
    // Tests whether a size was read, not its value: a size of 0 passes here and is refused only by
    // `canonicalPayloadV2`.
    isSound &= manifest.sizeBytes || (*feed)["size_bytes"].isNull();
    return isSound ? std::optional(manifest) : std::nullopt;
}

namespace Ed25519ManifestVerifier {

using Kind = VerificationError::Kind;

static const char* sentence(Kind kind) {
    switch (kind) {
    case Kind::invalidPublicKey:
        return "The public key is no Ed25519 key.";
    case Kind::missingSignature:
        return "The manifest lacks a signature.";
    case Kind::invalidSignatureEncoding:
        return "A signature is not in Base64.";
    case Kind::missingSHA256:
        return "The manifest lacks a valid SHA-256 digest.";
    case Kind::invalidSizeBytes:
        return "The manifest lacks a valid size.";
    case Kind::missingDownloadURL:
        return "The manifest lacks a download address.";
    case Kind::signatureMismatch:
        return "A signature does not fit the manifest and the key.";
    }
    return "";
}

VerificationError::VerificationError(Kind kind) : Error("release", int(kind), sentence(kind)), kind(kind) {}

// Surrounding blanks are dropped, but any other character outside Base64 makes the result absent.
// By default Qt would skip such characters.
static std::optional<QByteArray> bytesOf(const QString& base64) {
    auto decoded =
        QByteArray::fromBase64Encoding(base64.trimmed().toUtf8(), QByteArray::AbortOnBase64DecodingErrors);
    if (!decoded) return {};
    return *decoded;
}

// The fields that both payloads contain after their names.
static QString fields(const SignedReleaseManifest& manifest) {
    auto address = manifest.effectiveDownloadURL();
    if (address.isEmpty()) throw VerificationError(Kind::missingDownloadURL);
    // `\z` matches only at the very end, whereas `$` would also accept a line break after the
    // digest.
    static const QRegularExpression digest(R"(\A[0-9a-f]{64}\z)");
    // In lower case, so a digest written with capitals gives the same payload.
    auto sha256 = manifest.sha256.value_or("").toLower();
    if (!digest.match(sha256).hasMatch()) throw VerificationError(Kind::missingSHA256);
    // Absent fields still take up a line, the size as "0" and the others as empty text, so that
    // each value keeps its place.
    return QStringList{manifest.version,
                       address,
                       sha256,
                       QString::number(manifest.sizeBytes.value_or(0)),
                       manifest.minimumMacOS.value_or(""),
                       manifest.publishedAt.value_or("")}
        .join('\n');
}

QByteArray canonicalPayload(const SignedReleaseManifest& manifest) {
    return ("orvane-release-v1\n" + fields(manifest)).toUtf8();
}

QByteArray canonicalPayloadV2(const SignedReleaseManifest& manifest) {
    // Built before the size is checked, so a missing address or digest is reported ahead of a bad
    // size.
    auto payload = ("orvane-release-v2\n" + fields(manifest) + "\n").toUtf8();
    if (manifest.sizeBytes.value_or(0) < 1) throw VerificationError(Kind::invalidSizeBytes);
    // The notes enter as a digest of 64 characters, whatever their length. Absent notes count like
    // empty ones.
    return payload + Crypto::sha256(manifest.notes.value_or("").toUtf8()).toHex();
}

void verify(const SignedReleaseManifest& manifest, const QString& publicKeyBase64, bool requireV2) {
    auto key = bytesOf(publicKeyBase64);
    if (!key || key->size() != 32) throw VerificationError(Kind::invalidPublicKey);
    // Takes the payload as a function, so that a signature in a bad encoding is reported before
    // any missing field.
    auto check = [&](const std::optional<QString>& written, auto payload) {
        auto signature = bytesOf(*written);
        if (!signature) throw VerificationError(Kind::invalidSignatureEncoding);
        if (!Crypto::ed25519Verifies(payload(manifest), *signature, *key))
            throw VerificationError(Kind::signatureMismatch);
    };
    auto isThere = [](const std::optional<QString>& written) {
        return !written.value_or("").trimmed().isEmpty();
    };
    if (!isThere(manifest.ed25519Signature)) throw VerificationError(Kind::missingSignature);
    check(manifest.ed25519Signature, canonicalPayload);
    // A second signature that is present must be valid even where `requireV2` is false.
    if (isThere(manifest.ed25519SignatureV2)) return check(manifest.ed25519SignatureV2, canonicalPayloadV2);
    if (requireV2) throw VerificationError(Kind::missingSignature);
}

} // namespace Ed25519ManifestVerifier

} // namespace orvane
