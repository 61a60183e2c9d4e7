/*
 * Stores, reads and deletes secrets through the Secret Service on the session bus. Reading,
 * writing and removing start with a search by attributes and go on with the object paths it
 * returns. A Session lives only as long as one transfer and encrypts the secret with a key that
 * both sides derive. Requests go through call(), which blocks, turns error replies into Failures
 * and, after a timeout, refuses further calls for a while. Only unlock() shows prompts; the other
 * operations throw needsPerson where the person would have to act.
 */
#include "platform/linux/SecretServiceSecrets.h"

#include "base/Crypto.h"

#include <QCoreApplication>
#include <QDBusArgument>
#include <QDBusMessage>
#include <QDBusMetaType>
#include <QDBusServiceWatcher>
#include <QDBusVariant>
#include <QEventLoop>
#include <QTimer>

#include <openssl/bn.h>
#include <openssl/evp.h>

#include <memory>

namespace orvane {

static constexpr auto service = "org.freedesktop.secrets";
static constexpr auto servicePath = "/org/freedesktop/secrets";
static constexpr auto serviceInterface = "org.freedesktop.Secret.Service";
static constexpr auto collectionInterface = "org.freedesktop.Secret.Collection";
static constexpr auto itemInterface = "org.freedesktop.Secret.Item";
static constexpr auto sessionInterface = "org.freedesktop.Secret.Session";
static constexpr auto promptInterface = "org.freedesktop.Secret.Prompt";
// Tells our items from those of others.
static constexpr auto schema = "com.orvane.os";

using Failure = Secrets::Failure;
using std::chrono::steady_clock;

// A secret as it crosses the bus.
struct SealedSecret {
    QDBusObjectPath session;
    QByteArray nonce;
    QByteArray cipher;
    QString contentType;
};

// The order of the fields makes up the D-Bus signature (oayays) that the interface prescribes for
// a secret. operator>> has to read them in the same order.
QDBusArgument& operator<<(QDBusArgument& argument, const SealedSecret& secret) {
    argument.beginStructure();
    argument << secret.session << secret.nonce << secret.cipher << secret.contentType;
    argument.endStructure();
    return argument;
}

const QDBusArgument& operator>>(const QDBusArgument& argument, SealedSecret& secret) {
    argument.beginStructure();
    argument >> secret.session >> secret.nonce >> secret.cipher >> secret.contentType;
    argument.endStructure();
    return argument;
}

namespace {

using Number = std::unique_ptr<BIGNUM, decltype(&BN_free)>;

// Ties a BIGNUM to BN_free, so that it is also released when power() or a call on the bus throws.
Number number(BIGNUM* number = BN_new()) { return Number(number, BN_free); }

// base ^ exponent, in the group that the interface names.
QByteArray power(const BIGNUM* base, const BIGNUM* exponent) {
    auto prime = number(BN_get_rfc2409_prime_1024(nullptr)), result = number();
    std::unique_ptr<BN_CTX, decltype(&BN_CTX_free)> context(BN_CTX_new(), BN_CTX_free);
    // As long as the prime, 128 bytes for 1024 bits. BN_bn2binpad fills a smaller result with
    // zeros at the front: the key derivation works on bytes, so their number must not depend on
    // the value.
    QByteArray bytes(BN_num_bytes(prime.get()), 0);
    if (!BN_mod_exp(result.get(), base, exponent, prime.get(), context.get())
        || BN_bn2binpad(result.get(), reinterpret_cast<uchar*>(bytes.data()), int(bytes.size())) < 0) {
        throw Failure(Failure::Kind::failed, "The keychain could not be spoken to");
    }
    return bytes;
}

// Encrypts or decrypts with AES-128-CBC. Nothing if the padding is wrong.
std::optional<QByteArray> cipher(bool encrypt, const QByteArray& key, const QByteArray& nonce,
                                 const QByteArray& input) {
    auto in = [](const QByteArray& bytes) { return reinterpret_cast<const uchar*>(bytes.constData()); };
    std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(),
                                                                            EVP_CIPHER_CTX_free);
    // The padding adds 1 to 16 bytes: 5 bytes become 16, and 16 become 32. One block more than the
    // input is therefore enough in both directions.
    QByteArray output(input.size() + 16, 0);
    auto* out = reinterpret_cast<uchar*>(output.data());
    int size = 0, rest = 0;
    // OpenSSL reads 16 bytes from the nonce's pointer without knowing the array's length, and when
    // decrypting the nonce comes from the service. Hence the check before it.
    if (nonce.size() != 16
        || !EVP_CipherInit_ex(context.get(), EVP_aes_128_cbc(), nullptr, in(key), in(nonce), encrypt)
        || !EVP_CipherUpdate(context.get(), out, &size, in(input), int(input.size()))
        || !EVP_CipherFinal_ex(context.get(), out + size, &rest)) {
        return {};
    }
    // Update wrote `size` bytes and Final the last `rest`. After decryption the padding is no
    // longer counted, so an empty secret gives an empty array, not a missing one.
    return output.first(size + rest);
}

// A missing or differently typed value gives an empty path, which isNone() treats like "/".
QString pathOf(const QVariant& path) { return path.value<QDBusObjectPath>().path(); }

// The service's way of saying "none".
bool isNone(const QString& path) { return path.isEmpty() || path == "/"; }

// Compares only the beginning of the name, so "Spawn." covers a whole family, such as
// Spawn.ServiceNotFound. A timeout (NoReply) is not in the list and counts as failed: the service
// exists but does not answer.
Failure::Kind kindOf(const QString& error) {
    if (error == "org.freedesktop.Secret.Error.IsLocked") return Failure::Kind::needsPerson;
    for (auto missing : {"ServiceUnknown", "Spawn.", "NameHasNoOwner", "NoServer", "Disconnected"}) {
        if (error.startsWith("org.freedesktop.DBus.Error." + QString(missing))) return Failure::Kind::missing;
    }
    return Failure::Kind::failed;
}

} // namespace

// Both sides agree on a key that never crosses the bus.
class SecretServiceSecrets::Session {
public:
    explicit Session(SecretServiceSecrets& secrets) : m_secrets(secrets) {
        auto base = number(), secret = number();
        BN_set_word(base.get(), 2);
        BN_priv_rand(secret.get(), 1023, BN_RAND_TOP_ANY, BN_RAND_BOTTOM_ANY);
        // Sends our public number, 2 ^ secret. The reply holds the service's public number,
        // wrapped in a variant, and then the path of the new session.
        auto reply = secrets.call(servicePath, serviceInterface, "OpenSession",
                                  {"dh-ietf1024-sha256-aes128-cbc-pkcs7",
                                   QVariant::fromValue(QDBusVariant(power(base.get(), secret.get())))});
        auto theirs = reply.value(0).value<QDBusVariant>().variant().toByteArray();
        auto their = number(
            BN_bin2bn(reinterpret_cast<const uchar*>(theirs.constData()), int(theirs.size()), nullptr));
        // Raising their number to our secret gives what they get from ours. With 23 as the prime
        // and the secrets 3 and 5, the public numbers are 8 and 9, and both 9 ^ 3 and 8 ^ 5 leave
        // 16. HKDF turns the shared number into the 16 bytes that AES-128 needs.
        m_key = Crypto::hkdfSha256(power(their.get(), secret.get()), QByteArray(32, 0), {}, 16);
        m_path = reply.value(1).value<QDBusObjectPath>();
    }
    // A copy would close the same session a second time.
    Session(const Session&) = delete;
    ~Session() {
        // An exception that leaves a destructor ends the program, and call() reports every failure
        // by throwing.
        try {
            m_secrets.call(m_path.path(), sessionInterface, "Close", {});
        } catch (const Failure&) {
            // The service closes it when we leave the bus.
        }
    }

    QVariant argument() const { return QVariant::fromValue(m_path); }
    QVariant sealed(const QByteArray& secret) const {
        // A new nonce for each secret: with the same key and nonce, equal secrets would look equal
        // on the bus. It travels along in the struct, as the receiver needs it to decrypt.
        auto nonce = Crypto::randomBytes(16);
        return QVariant::fromValue(SealedSecret{m_path, nonce, cipher(true, m_key, nonce, secret).value(),
                                                "application/octet-stream"});
    }
    QByteArray opened(const QVariant& secret) const {
        // The struct arrives still packed in a QDBusArgument; qdbus_cast unpacks it with the
        // operator>> above.
        auto sealed = qdbus_cast<SealedSecret>(secret);
        auto plain = cipher(false, m_key, sealed.nonce, sealed.cipher);
        if (!plain) throw Failure(Failure::Kind::failed, "The keychain's answer cannot be read");
        return *plain;
    }

private:
    SecretServiceSecrets& m_secrets;
    QDBusObjectPath m_path;
    QByteArray m_key;
};

// write() stores this map with a new item and find() searches for it, so a change to a key or
// value here would hide the items stored before.
static QMap<QString, QString> attributesOf(const Secrets::Item& item) {
    return {{"xdg:schema", schema}, {"service", item.service}, {"account", item.account}};
}

SecretServiceSecrets::SecretServiceSecrets(QDBusConnection bus, std::chrono::milliseconds patience)
    : m_bus(std::move(bus)), m_patience(patience) {
    // QtDBus can only send and unpack these types once they are registered, so this has to come
    // before the first call.
    qDBusRegisterMetaType<SealedSecret>();
    qDBusRegisterMetaType<QMap<QString, QString>>();
}

std::optional<QByteArray> SecretServiceSecrets::read(const Item& item) {
    // Throws if the item is locked, so an empty result means that there is none. The session is
    // opened only after that, which saves the key exchange for a missing item. Of several matches,
    // the first is read.
    auto found = find(item);
    if (found.isEmpty()) return {};
    Session session(*this);
    auto reply = call(found.first().path(), itemInterface, "GetSecret", {session.argument()});
    return session.opened(reply.value(0));
}

void SecretServiceSecrets::write(const Item& item, const QByteArray& secret) {
    auto found = find(item);
    Session session(*this);
    // An existing item gets a new secret in place and keeps its collection, label and attributes.
    if (!found.isEmpty()) {
        call(found.first().path(), itemInterface, "SetSecret", {session.sealed(secret)});
        return;
    }
    auto collection = defaultCollection();
    if (isNone(collection)) throw Failure(Failure::Kind::needsPerson, "There is no keychain yet");
    QVariantMap properties{
        {"org.freedesktop.Secret.Item.Label", "Orvane"},
        {"org.freedesktop.Secret.Item.Attributes", QVariant::fromValue(attributesOf(item))}};
    // The final `true` asks the service to replace an item with the same attributes instead of
    // adding a second one. The reply names the new item, or "/" if the service wants to show a
    // prompt first.
    auto reply =
        call(collection, collectionInterface, "CreateItem", {properties, session.sealed(secret), true});
    if (isNone(pathOf(reply.value(0)))) throw Failure(Failure::Kind::needsPerson, "The keychain is locked");
}

void SecretServiceSecrets::remove(const Item& item) {
    // Deletes all matches, while read() takes only the first: a duplicate left behind would turn
    // up at the next read. Without a match nothing happens.
    for (const auto& found : find(item)) {
        auto reply = call(found.path(), itemInterface, "Delete", {});
        // Delete returns a prompt, and "/" means that it is done without one.
        if (!isNone(pathOf(reply.value(0))))
            throw Failure(Failure::Kind::needsPerson, "The keychain is locked");
    }
}

void SecretServiceSecrets::unlock() {
    // The person is asking for the keychain now, so a service that hung earlier gets another try
    // at once.
    m_hangsUntil = steady_clock::time_point();
    if (auto collection = defaultCollection(); isNone(collection)) {
        QVariantMap properties{{"org.freedesktop.Secret.Collection.Label", "Login"}};
        // The alias "default" lets defaultCollection() find the new collection afterwards. The
        // reply's second value is the prompt, as it is for Unlock below.
        auto reply = call(servicePath, serviceInterface, "CreateCollection", {properties, "default"});
        showPrompt(pathOf(reply.value(1)));
    } else {
        // Our items may lie in another collection than the default one.
        auto locked = search({{"xdg:schema", schema}}).locked;
        // Unlock accepts items and collections in one list. The default collection is included
        // even if none of our items is in it, since write() creates new ones there.
        locked += QDBusObjectPath(collection);
        auto reply = call(servicePath, serviceInterface, "Unlock", {QVariant::fromValue(locked)});
        showPrompt(pathOf(reply.value(1)));
    }
    // showPrompt() does not tell how the prompt ended, and it also returns if the service quits.
    // The state is therefore asked for afresh.
    auto collection = defaultCollection();
    auto isLocked =
        isNone(collection)
        || call(collection, "org.freedesktop.DBus.Properties", "Get", {collectionInterface, "Locked"})
               .value(0)
               .value<QDBusVariant>()
               .variant()
               .toBool();
    if (isLocked) throw Failure(Failure::Kind::needsPerson, "The person did not open the keychain");
}

QVariantList SecretServiceSecrets::call(const QString& path, const char* interface, const char* method,
                                        const QVariantList& arguments) {
    // Fails without touching the bus. If GetSecret has timed out after 10 seconds, the Session's
    // destructor still calls Close, which would otherwise wait another 10.
    if (steady_clock::now() < m_hangsUntil.load()) {
        throw Failure(Failure::Kind::failed, "The keychain does not answer");
    }
    auto message = QDBusMessage::createMethodCall(service, path, interface, method);
    message.setArguments(arguments);
    auto reply = m_bus.call(message, QDBus::Block, int(m_patience.count()));
    if (reply.type() == QDBusMessage::ReplyMessage) return reply.arguments();
    if (reply.errorName() == "org.freedesktop.DBus.Error.NoReply") {
        m_hangsUntil = steady_clock::now() + std::chrono::minutes(5);
    }
    throw Failure(kindOf(reply.errorName()), "Keychain: " + reply.errorMessage());
}

SecretServiceSecrets::Found SecretServiceSecrets::search(const Attributes& attributes) {
    auto reply = call(servicePath, serviceInterface, "SearchItems", {QVariant::fromValue(attributes)});
    return {qdbus_cast<Paths>(reply.value(0)), qdbus_cast<Paths>(reply.value(1))};
}

SecretServiceSecrets::Paths SecretServiceSecrets::find(const Item& item) {
    auto found = search(attributesOf(item));
    // An unlocked match is enough, even if others are locked. If both lists are empty, the item
    // does not exist and the caller gets an empty list.
    if (found.unlocked.isEmpty() && !found.locked.isEmpty()) {
        throw Failure(Failure::Kind::needsPerson, "The keychain is locked");
    }
    return found.unlocked;
}

QString SecretServiceSecrets::defaultCollection() {
    return pathOf(call(servicePath, serviceInterface, "ReadAlias", {"default"}).value(0));
}

void SecretServiceSecrets::showPrompt(const QString& prompt) {
    if (isNone(prompt)) return;
    QEventLoop answered;
    // Connected before Prompt is called: an answer that came in between would be lost, and the
    // loop would go on waiting. quit() takes no arguments, so the result that the signal carries
    // is dropped.
    m_bus.connect(service, prompt, promptInterface, "Completed", &answered, SLOT(quit()));
    // The wait also ends when the service or Orvane does.
    QDBusServiceWatcher watcher(service, m_bus, QDBusServiceWatcher::WatchForUnregistration);
    QObject::connect(&watcher, &QDBusServiceWatcher::serviceUnregistered, &answered, &QEventLoop::quit);
    QObject::connect(QCoreApplication::instance(), &QCoreApplication::aboutToQuit, &answered,
                     &QEventLoop::quit);
    // No signal reports the end of the bus itself.
    QTimer looking;
    QObject::connect(&looking, &QTimer::timeout, &answered, [&] {
        if (!m_bus.isConnected()) answered.quit();
    });
    looking.start(1000);
    call(prompt, promptInterface, "Prompt", {""});
    // Other events of this thread are handled during the wait, so other code can run before this
    // returns.
    answered.exec();
}

} // namespace orvane
