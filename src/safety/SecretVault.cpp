/*
 * Keeps named secrets in memory and as one JSON item in either of two stores, and moves them
 * between the two. Work on the contents happens inside a Use, which locks m_mutex and at its end
 * queues the status for the main thread; the tasks do this on the worker, while data() and set()
 * block their caller. First load() opens the vault, or tries again after a failure, and then
 * change() writes the whole map back through save(). The queue of setSoon() has its own
 * m_soonMutex, taken after m_mutex where both are held.
 */
#include "safety/SecretVault.h"

#include "foundation/OrvaneLog.h"

namespace orvane {

using Failure = Secrets::Failure;

// Unset and false both begin with the keychain, but only unset lets load() turn to the file.
static constexpr auto useLocalFile = "orvane.vault.useLocalFileVault";
static constexpr auto ledgerKey = "audit.chain-key";

// JSON text cannot hold arbitrary bytes, so each secret is written in Base64: the bytes "key"
// become "a2V5".
static QByteArray encoded(const std::map<QString, QByteArray>& secrets) {
    JsonObject object;
    for (const auto& [name, secret] : secrets) object.set(name, QString::fromLatin1(secret.toBase64()));
    return JsonValue(object).toJson({.sortKeys = true, .escapeSlashes = true});
}

namespace {

struct Decoded {
    std::map<QString, QByteArray> secrets;
    // False when some secrets are missing.
    bool isWhole = true;
};

} // namespace

// One unreadable entry costs only itself; the others are still returned. Text that is no JSON
// object gives an empty map that is not whole.
static Decoded decoded(const QByteArray& stored) {
    auto json = JsonValue::parse(stored);
    if (!json || !json->object()) return {.isWhole = false};
    Decoded read;
    for (const auto& [name, value] : *json->object()) {
        // The "?" stands in for a value that is no string. It is not valid Base64, so the entry
        // counts as damaged.
        auto secret = QByteArray::fromBase64Encoding(value.stringValue().value_or("?").toLatin1(),
                                                     QByteArray::AbortOnBase64DecodingErrors);
        if (secret) {
            read.secrets[name] = *secret;
        } else {
            read.isWhole = false;
        }
    }
    return read;
}

static void askToUnlock(Secrets& store) {
    try {
        store.unlock();
    } catch (const Failure&) {
        // Opening the store fails in the same way, and handles the failure.
    }
}

// An item that is already missing counts as removed.
static bool isRemoved(Secrets& store, const Secrets::Item& item) {
    try {
        store.remove(item);
        return true;
    } catch (const Failure& failure) {
        return failure.kind == Failure::Kind::missing;
    }
}

SecretVault::SecretVault(Secrets& keychain, Secrets& localFile, Settings& settings, const QString& identifier)
    : m_keychain(keychain),
      m_localFile(localFile),
      m_settings(settings),
      m_item{identifier + ".vault", "secrets"},
      m_earlierKey{identifier + ".audit", "chain-key"},
      m_self(std::make_shared<SecretVault*>(this)) {
    if (settings.boolean(useLocalFile).value_or(false)) {
        m_contents.status.backend = StorageBackend::localFileVault;
    }
    m_status.set(m_contents.status);
}

// Ends after all observers were told of the change.
template <class Work>
auto SecretVault::run(Work work) -> Task<std::invoke_result_t<Work>> {
    auto result = co_await m_worker.run(std::move(work));
    // The status was queued before the work returned, so it is delivered during this turn.
    co_await nextTurn();
    co_return result;
}

Task<SecretVault::State> SecretVault::open() {
    return run([this] {
        Use use(*this);
        return load();
    });
}

Task<SecretVault::State> SecretVault::openAskingPerson() {
    return run([this] {
        std::unique_lock lock(m_mutex);
        bool isOpen = m_contents.status.state == State::open;
        auto& store = this->store();
        // Use locks the same mutex below, and a std::mutex cannot be locked twice by one thread.
        lock.unlock();
        if (!isOpen) askToUnlock(store);
        Use use(*this);
        return load();
    });
}

Task<SecretVault::State> SecretVault::useLocalFileVaultFallback() {
    return run([this] { return moveTo(StorageBackend::localFileVault); });
}

Task<SecretVault::State> SecretVault::useKeychainPrimary() {
    auto state = co_await run([this] { return moveTo(StorageBackend::keychain); });
    // After a failed move the state is that of the file, which may be open too. Without the check
    // of the backend, the only copy would be deleted.
    if (status().backend == StorageBackend::keychain && state == State::open) {
        // Delete the unencrypted copy only after the setting is on the disk, so that the next start looks in the keychain.
        m_settings.flush();
        co_await run([this] { return isRemoved(m_localFile, m_item); });
    }
    co_return state;
}

Task<bool> SecretVault::resetForFactoryReset() {
    bool removed = co_await run([this] {
        Use use(*this);
        std::lock_guard soon(m_soonMutex);
        // A job that setSoon() has already posted then finds nothing to store, and cannot bring a
        // deleted secret back.
        m_soon.clear();
        m_contents = {};
        // A single & runs all three removals even when one of them fails.
        return removeAll(m_keychain) & isRemoved(m_keychain, m_earlierKey) & removeAll(m_localFile);
    });
    m_settings.remove(useLocalFile);
    co_return removed;
}

std::optional<QByteArray> SecretVault::data(const QString& name) {
    Use use(*this);
    requireOpen();
    auto found = m_contents.secrets.find(name);
    return found == m_contents.secrets.end() ? std::nullopt : std::optional(found->second);
}

void SecretVault::set(const QString& name, const std::optional<QByteArray>& value) {
    Use use(*this);
    {
        std::lock_guard soon(m_soonMutex);
        // Otherwise a queued older value would later overwrite this one.
        m_soon.erase(name);
    }
    change({{name, value}});
}

void SecretVault::setSoon(const QString& name, const QByteArray& value) {
    std::lock_guard lock(m_soonMutex);
    // Read before the value goes in: only the first value of a batch posts a job, and later ones
    // join it.
    bool isQueued = !m_soon.empty();
    m_soon[name] = value;
    if (isQueued) return;
    m_worker.post([this] {
        Use use(*this);
        std::unique_lock soon(m_soonMutex);
        // Leaves the queue empty, so the next setSoon() posts a new job.
        auto changes = std::exchange(m_soon, {});
        soon.unlock();
        try {
            if (!changes.empty()) change(changes);
        } catch (const Failure&) {
            // The status reports the failure, and the next value comes soon.
        }
    });
}

void SecretVault::change(const Changes& changes) {
    requireOpen();
    // Works on a copy, so a failed write leaves the secrets in memory as they were.
    auto secrets = m_contents.secrets;
    for (const auto& [name, value] : changes) {
        if (value) {
            secrets[name] = *value;
        } else {
            secrets.erase(name);
        }
    }
    try {
        save(std::move(secrets));
    } catch (const Failure& failure) {
        // The vault no longer counts as open, so the next use reads the store again.
        fail(failure);
        throw;
    }
}

Secrets& SecretVault::store() const {
    return m_contents.status.backend == StorageBackend::keychain ? m_keychain : m_localFile;
}

SecretVault::State SecretVault::load() {
    auto& status = m_contents.status;
    if (status.state == State::open) return status.state;
    bool inKeychain = status.backend == StorageBackend::keychain;
    try {
        bool isWhole = true;
        if (auto stored = store().read(m_item)) {
            auto read = decoded(*stored);
            isWhole = read.isWhole;
            // A vault that stayed closed would stop the activity log for good.
            if (!isWhole) {
                // The copy must come first, because save() overwrites the damaged item. If the
                // copy fails, the exception skips save() and the item stays as it is.
                keepDamaged(*stored);
                save(read.secrets);
            }
            m_contents.secrets = std::move(read.secrets);
        } else {
            Map first;
            // The first vault takes over the ledger's key from its earlier place in the keychain.
            if (auto key = inKeychain ? m_keychain.read(m_earlierKey) : std::nullopt) first[ledgerKey] = *key;
            save(std::move(first));
        }
        status = {State::open, status.backend, {}, status.wasDamaged || !isWhole};
    } catch (const Failure& failure) {
        bool isFirstStart = !m_settings.boolean(useLocalFile);
        // On later starts a missing keychain is a failure; falling back then would open a
        // different set of secrets. The second load() sees the file as its backend, so this
        // happens once at most.
        if (inKeychain && failure.kind == Failure::Kind::missing && isFirstStart) {
            status.backend = StorageBackend::localFileVault;
            return load();
        }
        fail(failure);
    }
    return status.state;
}

void SecretVault::save(Map secrets) {
    // Write first: if it throws, m_contents still holds the old secrets.
    store().write(m_item, encoded(secrets));
    m_contents.secrets = std::move(secrets);
}

Secrets::Item SecretVault::damagedCopy(int number) const {
    return {m_item.service, m_item.account + ".damaged-" + QString::number(number)};
}

// Takes the first free number, so with "secrets.damaged-1" present the new copy becomes
// "secrets.damaged-2".
void SecretVault::keepDamaged(const QByteArray& stored) {
    int number = 1;
    while (store().read(damagedCopy(number))) ++number;
    store().write(damagedCopy(number), stored);
    OrvaneLog::kernel.fault("[Security] The stored secrets could not be read; they are kept as "
                            + damagedCopy(number).account + ".");
}

// Also removes the copies of damaged items.
bool SecretVault::removeAll(Secrets& store) const {
    try {
        for (int number = 1; store.read(damagedCopy(number)); ++number) store.remove(damagedCopy(number));
    } catch (const Failure& failure) {
        if (failure.kind != Failure::Kind::missing) return false;
    }
    return isRemoved(store, m_item);
}

void SecretVault::requireOpen() {
    switch (load()) {
    case State::open:
        return;
    case State::needsPermission:
        throw Failure(Failure::Kind::needsPerson, m_contents.status.failure);
    default:
        throw Failure(Failure::Kind::failed, m_contents.status.failure);
    }
}

void SecretVault::fail(const Failure& failure) {
    bool isLocked = failure.kind == Failure::Kind::needsPerson;
    m_contents.status.state = isLocked ? State::needsPermission : State::failed;
    m_contents.status.failure = failure.description;
}

SecretVault::State SecretVault::moveTo(StorageBackend backend) {
    if (backend == StorageBackend::keychain) askToUnlock(m_keychain);
    Use use(*this);
    auto before = m_contents;
    // The state must be closed, or load() would return at once without reading the other store.
    m_contents = {{State::closed, backend, {}}, {}};
    if (load() == State::open) {
        auto secrets = m_contents.secrets;
        for (const auto& [name, secret] : before.secrets) {
            // If "k" is A here and B in the other store, the result is "k" = A and "k.replaced" =
            // B. An empty or equal value there gets no copy.
            auto& there = secrets[name];
            // The secret in use wins, but the other one is kept: old entries may need it.
            if (!there.isEmpty() && there != secret) secrets[name + ".replaced"] = there;
            there = secret;
        }
        try {
            save(std::move(secrets));
        } catch (const Failure& failure) {
            fail(failure);
        }
    }
    // Covers a store that did not open as well as a failed save. Status and secrets return
    // together.
    if (m_contents.status.state != State::open) m_contents = std::move(before);
    return m_contents.status.state;
}

void SecretVault::announce() {
    QMetaObject::invokeMethod(
        QCoreApplication::instance(),
        [self = std::weak_ptr(m_self), status = m_contents.status] {
            // The vault may be gone before the main thread gets here; the weak pointer then ends
            // the call.
            auto alive = self.lock();
            if (!alive) return;
            auto& vault = **alive;
            // Only a store that opened is remembered as the choice for the next start.
            if (status.state == State::open) {
                vault.m_settings.set(useLocalFile, status.backend == StorageBackend::localFileVault);
            }
            vault.m_status.set(status);
        },
        Qt::QueuedConnection);
}

} // namespace orvane
