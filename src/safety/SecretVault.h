// The secrets of Orvane by name, above all the key of the ledger. One item of the desktop's keychain holds
// them all, or a private file where there is no keychain or the person wants it so.
#pragma once

#include "base/Observable.h"
#include "base/Settings.h"
#include "base/Worker.h"
#include "platform/Secrets.h"

namespace orvane {

class SecretVault {
public:
    enum class State {
        closed,
        open,
        // The keychain is locked, and the person was not asked or said no.
        needsPermission,
        failed,
    };
    enum class StorageBackend { keychain, localFileVault };

    struct Status {
        State state = State::closed;
        StorageBackend backend = StorageBackend::keychain;
        // Why it failed, in one English sentence.
        QString failure;
        // What was stored could not be read, or not all of it. A copy lies aside.
        bool wasDamaged = false;
        bool operator==(const Status&) const = default;
    };

    // A build under another identifier keeps secrets of its own.
    SecretVault(Secrets& keychain, Secrets& localFile, Settings& settings,
                const QString& identifier = "com.orvane.os");

    // Main thread. The status changes before the tasks below end.
    const Status& status() const { return m_status.get(); }
    Subscription observe(std::function<void(const Status&)> observer) const {
        return m_status.observe(std::move(observer));
    }

    // Never prompts. A desktop that has no keychain gets the file at its first start.
    Task<State> open();
    Task<State> openAskingPerson();
    // The open secrets move along. When the other store cannot be opened, the one in use stays.
    Task<State> useLocalFileVaultFallback();
    Task<State> useKeychainPrimary();
    // Deletes every secret, in the keychain and in the file. False when something could not be deleted.
    Task<bool> resetForFactoryReset();

    // For services on workers of their own. These open the vault if nobody has to be asked for that, and block
    // until the store has answered. They throw a Secrets::Failure.
    std::optional<QByteArray> data(const QString& name);
    // Removes the secret when there is no value.
    void set(const QString& name, const std::optional<QByteArray>& value);
    // Stores the value a little later; of several for one name, the last. Blocks nobody and reports no
    // failure.
    void setSoon(const QString& name, const QByteArray& value);

private:
    using Map = std::map<QString, QByteArray>;
    using Changes = std::map<QString, std::optional<QByteArray>>;
    struct Contents {
        Status status;
        Map secrets;
    };

    // Has the vault to itself, and in the end tells the main thread how it stands. What came between is not
    // worth telling: a store that can be read and not written opens and fails each time.
    class Use {
    public:
        explicit Use(SecretVault& vault) : m_vault(vault), m_lock(vault.m_mutex) {}
        ~Use() { m_vault.announce(); }

    private:
        SecretVault& m_vault;
        std::lock_guard<std::mutex> m_lock;
    };

    template <class Work>
    auto run(Work work) -> Task<std::invoke_result_t<Work>>;

    // All of these inside a Use.
    Secrets& store() const;
    State load();
    void save(Map secrets);
    Secrets::Item damagedCopy(int number) const;
    void keepDamaged(const QByteArray& stored);
    bool removeAll(Secrets& store) const;
    void change(const Changes& changes);
    void requireOpen();
    void fail(const Secrets::Failure& failure);
    void announce();

    State moveTo(StorageBackend backend);

    Secrets& m_keychain;
    Secrets& m_localFile;
    Settings& m_settings;
    const Secrets::Item m_item;
    // Where an earlier version kept the ledger's key.
    const Secrets::Item m_earlierKey;

    // Held while a store works, but not while the person is asked: the ledger's worker then learns at once
    // that the vault is shut.
    std::mutex m_mutex;
    Contents m_contents;

    std::mutex m_soonMutex;
    Changes m_soon;

    Observable<Status> m_status;
    std::shared_ptr<SecretVault*> m_self;
    Worker m_worker{"vault"};
};

} // namespace orvane
