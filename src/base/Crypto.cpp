/*
 * Wraps OpenSSL's EVP calls in functions on byte arrays. Failures that a caller cannot expect go
 * through require and throw Error, while an unreadable file, a changed ciphertext or a bad
 * signature comes back as an empty optional or false. seal and open share one layout, so a change
 * to one must be matched in the other. Sha256 keeps one running digest that add and addRest feed
 * until finish, and sha256OfFile drives it over a whole file.
 */
#include "base/Crypto.h"

#include "base/Error.h"

#include <QFile>

#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/kdf.h>
#include <openssl/rand.h>

namespace orvane::Crypto {

namespace {

constexpr int nonceSize = 12;
constexpr int tagSize = 16;

const uchar* raw(QByteArrayView bytes) { return reinterpret_cast<const uchar*>(bytes.data()); }
uchar* raw(QByteArray& bytes) { return reinterpret_cast<uchar*>(bytes.data()); }

void require(bool ok) {
    if (!ok) throw Error("crypto", 1, "A cryptographic operation failed");
}

// Looked up once: each look-up costs as much as the work on a short text.
const EVP_CIPHER* chacha20Poly1305() {
    // Concurrent first callers are safe, as a static local is initialised just once. It is never
    // freed, so the pointer stays valid until the process ends.
    static const EVP_CIPHER* const cipher = EVP_CIPHER_fetch(nullptr, "ChaCha20-Poly1305", nullptr);
    return cipher;
}

// Frees the context on every way out, also when require throws halfway or open returns early.
struct CipherContext {
    EVP_CIPHER_CTX* context = EVP_CIPHER_CTX_new();
    ~CipherContext() { EVP_CIPHER_CTX_free(context); }
};

} // namespace

QByteArray sha256(QByteArrayView bytes) {
    QByteArray digest(32, 0);
    require(EVP_Digest(bytes.data(), size_t(bytes.size()), raw(digest), nullptr, EVP_sha256(), nullptr));
    return digest;
}

QByteArray hmacSha256(QByteArrayView key, QByteArrayView bytes) {
    // The fetched algorithm is shared by all calls, but each call makes its own context, so calls
    // on several threads do not mix.
    static EVP_MAC* const hmac = EVP_MAC_fetch(nullptr, "HMAC", nullptr);
    std::unique_ptr<EVP_MAC_CTX, decltype(&EVP_MAC_CTX_free)> context(EVP_MAC_CTX_new(hmac),
                                                                      EVP_MAC_CTX_free);
    // A writable array because the OSSL_PARAM constructor takes a char*. The parameter only points
    // at it, and the length 0 lets OpenSSL measure the string.
    char digest[] = "SHA256";
    OSSL_PARAM parameters[] = {OSSL_PARAM_construct_utf8_string(OSSL_MAC_PARAM_DIGEST, digest, 0),
                               OSSL_PARAM_construct_end()};
    QByteArray mac(32, 0);
    size_t size = 0;
    require(EVP_MAC_init(context.get(), raw(key), size_t(key.size()), parameters)
            && EVP_MAC_update(context.get(), raw(bytes), size_t(bytes.size()))
            && EVP_MAC_final(context.get(), raw(mac), &size, size_t(mac.size())));
    return mac;
}

// The same key, salt and info give the same bytes again, while another info gives an unrelated
// key. HKDF yields at most 255 blocks of 32 bytes, so a length above 8160 ends in an Error.
QByteArray hkdfSha256(QByteArrayView key, QByteArrayView salt, QByteArrayView info, int length) {
    std::unique_ptr<EVP_KDF, decltype(&EVP_KDF_free)> kdf(EVP_KDF_fetch(nullptr, "HKDF", nullptr),
                                                          EVP_KDF_free);
    std::unique_ptr<EVP_KDF_CTX, decltype(&EVP_KDF_CTX_free)> context(EVP_KDF_CTX_new(kdf.get()),
                                                                      EVP_KDF_CTX_free);
    char digest[] = "SHA256";
    auto octets = [](const char* name, QByteArrayView value) {
        // The cast only satisfies the signature: the derivation reads these bytes. They are not
        // copied here, so the views must stay valid until EVP_KDF_derive returns.
        return OSSL_PARAM_construct_octet_string(name, const_cast<char*>(value.data()), size_t(value.size()));
    };
    OSSL_PARAM parameters[] = {OSSL_PARAM_construct_utf8_string(OSSL_KDF_PARAM_DIGEST, digest, 0),
                               octets(OSSL_KDF_PARAM_KEY, key), octets(OSSL_KDF_PARAM_SALT, salt),
                               octets(OSSL_KDF_PARAM_INFO, info), OSSL_PARAM_construct_end()};
    QByteArray derived(length, 0);
    require(EVP_KDF_derive(context.get(), raw(derived), size_t(length), parameters));
    return derived;
}

struct Sha256::Context {
    EVP_MD_CTX* digest = EVP_MD_CTX_new();
    ~Context() { EVP_MD_CTX_free(digest); }
};

Sha256::Sha256() : m_context(std::make_unique<Context>()) {
    require(EVP_DigestInit_ex(m_context->digest, EVP_sha256(), nullptr));
}
// Defaulted here because deleting the Context needs its full type, which the header only declares.
Sha256::~Sha256() = default;

void Sha256::add(QByteArrayView bytes) {
    require(EVP_DigestUpdate(m_context->digest, bytes.data(), size_t(bytes.size())));
}

// Ends the running digest. Nothing may be added afterwards, and since no method starts it again,
// the next digest needs a new object.
QByteArray Sha256::finish() {
    QByteArray digest(32, 0);
    require(EVP_DigestFinal_ex(m_context->digest, raw(digest), nullptr));
    return digest;
}

// Starts at the device's current position, so earlier bytes count only if the caller has added
// them. A stop is noticed between pieces of 1 MiB.
bool Sha256::addRest(QIODevice& file, const std::stop_token& stop) {
    QByteArray piece(1 << 20, Qt::Uninitialized);
    while (!file.atEnd()) {
        if (stop.stop_requested()) throw Cancelled();
        auto count = file.read(piece.data(), piece.size());
        // The end was ruled out just before, so 0 bytes is a failure too. Going on would risk an
        // endless loop.
        if (count <= 0) return false;
        add(QByteArrayView(piece).first(count));
    }
    return true;
}

std::optional<QString> sha256OfFile(const QString& path, const std::stop_token& stop) {
    QFile file(path);
    Sha256 digest;
    // Unbuffered, since the pieces are large already. A stop is not turned into an empty result:
    // Cancelled passes through to the caller.
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered) || !digest.addRest(file, stop)) return {};
    return QString::fromLatin1(digest.finish().toHex());
}

// Each call draws a new nonce, so sealing the same text twice gives different bytes. A text of 100
// bytes becomes 12 + 100 + 16 = 128.
QByteArray seal(QByteArrayView plain, QByteArrayView key, QByteArrayView authenticated) {
    require(key.size() == 32);
    auto nonce = randomBytes(nonceSize);
    QByteArray cipher(plain.size(), 0);
    QByteArray tag(tagSize, 0);
    CipherContext c;
    int size = 0;
    require(EVP_EncryptInit_ex(c.context, chacha20Poly1305(), nullptr, raw(QByteArrayView(key)), raw(nonce)));
    // Without an output buffer these bytes go into the tag but not into the result. open must
    // therefore be given the same ones.
    if (!authenticated.isEmpty()) {
        require(EVP_EncryptUpdate(c.context, nullptr, &size, raw(authenticated), int(authenticated.size())));
    }
    require(EVP_EncryptUpdate(c.context, raw(cipher), &size, raw(plain), int(plain.size())));
    // The ciphertext is as long as the text, so this adds no bytes. It completes the tag, which
    // can be fetched only afterwards.
    require(EVP_EncryptFinal_ex(c.context, raw(cipher) + size, &size));
    require(EVP_CIPHER_CTX_ctrl(c.context, EVP_CTRL_AEAD_GET_TAG, tagSize, tag.data()));
    return nonce + cipher + tag;
}

std::optional<QByteArray> open(QByteArrayView sealed, QByteArrayView key, QByteArrayView authenticated) {
    // Unlike seal, a key of the wrong length is no Error here. The shortest valid input has 28
    // bytes and holds an empty text.
    if (key.size() != 32 || sealed.size() < nonceSize + tagSize) return {};
    auto cipher = sealed.sliced(nonceSize, sealed.size() - nonceSize - tagSize);
    QByteArray tag = sealed.last(tagSize).toByteArray();
    QByteArray plain(cipher.size(), 0);
    CipherContext c;
    int size = 0;
    require(EVP_DecryptInit_ex(c.context, chacha20Poly1305(), nullptr, raw(key), raw(sealed)));
    require(EVP_CIPHER_CTX_ctrl(c.context, EVP_CTRL_AEAD_SET_TAG, tagSize, tag.data()));
    if (!authenticated.isEmpty()) {
        require(EVP_DecryptUpdate(c.context, nullptr, &size, raw(authenticated), int(authenticated.size())));
    }
    require(EVP_DecryptUpdate(c.context, raw(plain), &size, raw(cipher), int(cipher.size())));
    // Here the tag is compared. Until then the decrypted bytes are unverified, so they are dropped
    // when it does not match.
    if (EVP_DecryptFinal_ex(c.context, raw(plain) + size, &size) <= 0) return {};
    return plain;
}

// A public key of the wrong length gives a null key and so false. Ed25519 does its own hashing,
// hence no digest is named and the whole message goes in at once.
bool ed25519Verifies(QByteArrayView message, QByteArrayView signature, QByteArrayView publicKey) {
    std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
        EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, raw(publicKey), size_t(publicKey.size())),
        EVP_PKEY_free);
    std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    return key && EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, key.get()) > 0
           && EVP_DigestVerify(context.get(), raw(signature), size_t(signature.size()), raw(message),
                               size_t(message.size()))
                  > 0;
}

QByteArray randomBytes(int count) {
    QByteArray bytes(count, 0);
    // RAND_bytes can also report failure as -1, which would count as true if it were passed on as
    // a bool.
    require(RAND_bytes(raw(bytes), count) == 1);
    return bytes;
}

} // namespace orvane::Crypto
