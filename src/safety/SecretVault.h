// Orvane's secrets by name, above all the key of the ledger. One item of the desktop's keychain holds them all. A private
// file replaces it if there is no keychain or the person prefers the file.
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
        // The stored secrets were damaged, wholly or in part. A copy was kept.
        bool wasDamaged = false;
        bool operator==(const Status&) const = default;
    };

    // A build with another identifier has its own secrets.
    SecretVault(Secrets& keychain, Secrets& localFile, Settings& settings,
                const QString& identifier = "com.orvane.os");

    // Main thread. The status changes before the tasks below end.
    const Status& status() const { return m_status.get(); }
    Subscription observe(std::function<void(const Status&)> observer) const {
        return m_status.observe(std::move(observer));
    }

    // Never prompts. Without a keychain, the first start uses the file.
    Task<State> open();
    Task<State> openAskingPerson();
    // The open secrets move to the other store. If that cannot be opened, the current one stays in use.
    Task<State> useLocalFileVaultFallback();
    Task<State> useKeychainPrimary();
    // Deletes every secret, in the keychain and in the file. False when something could not be deleted.
    Task<bool> resetForFactoryReset();

    // For services on their own workers. These open the vault if that needs no prompt, and block until the store has
    // answered. They throw a Secrets::Failure.
    std::optional<QByteArray> data(const QString& name);
    // An absent value removes the secret.
    void set(const QString& name, const std::optional<QByteArray>& value);
    // Stores the value a little later. Of several values for one name, only the last is stored. Does not block and reports
    // no failure.
    void setSoon(const QString& name, const QByteArray& value);

private:
    using Map = std::map<QString, QByteArray>;
    using Changes = std::map<QString, std::optional<QByteArray>>;
    struct Contents {
        Status status;
        Map secrets;
    };

    // Locks the vault, and at the end tells the main thread the status. Intermediate states are not reported: a store that
    // can be read but not written would alternate between open and failed.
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

    // Call these only inside a Use.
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

    // Held while a store works, but not while the person is asked. So the ledger's worker learns at once that the vault is
    // closed.
    std::mutex m_mutex;
    Contents m_contents;

    std::mutex m_soonMutex;
    Changes m_soon;

    Observable<Status> m_status;
    std::shared_ptr<SecretVault*> m_self;
    Worker m_worker{"vault"};
};

} // namespace orvane
