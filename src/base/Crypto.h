// The few primitives that the ledger, the vault and the download checks are built from.
#pragma once

#include <QByteArray>
#include <QString>

#include <memory>
#include <optional>
#include <stop_token>

class QIODevice;

namespace orvane::Crypto {

QByteArray sha256(QByteArrayView bytes);
QByteArray hmacSha256(QByteArrayView key, QByteArrayView bytes);
QByteArray hkdfSha256(QByteArrayView key, QByteArrayView salt, QByteArrayView info, int length);

// For a file or a download, piece by piece.
class Sha256 {
public:
    Sha256();
    ~Sha256();
    void add(QByteArrayView bytes);
    // Reads a file on to its end; false when it cannot be read. A stop ends it with Cancelled.
    bool addRest(QIODevice& file, const std::stop_token& stop = {});
    QByteArray finish();

private:
    struct Context;
    std::unique_ptr<Context> m_context;
};
// Lower-case hexadecimal digest; nothing when the file cannot be read. Slow for large files: on a worker.
std::optional<QString> sha256OfFile(const QString& path, const std::stop_token& stop = {});

// ChaCha20-Poly1305 with a 32-byte key. Sealed: 12 bytes of nonce, the ciphertext, 16 bytes of tag.
QByteArray seal(QByteArrayView plain, QByteArrayView key, QByteArrayView authenticated = {});
// Nothing when the key is wrong or any bit was changed.
std::optional<QByteArray> open(QByteArrayView sealed, QByteArrayView key, QByteArrayView authenticated = {});

bool ed25519Verifies(QByteArrayView message, QByteArrayView signature, QByteArrayView publicKey);

QByteArray randomBytes(int count);

} // namespace orvane::Crypto
