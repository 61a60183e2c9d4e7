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
        bool operator==(const Status&) const = default;
    };

    SecretVault(Secrets& keychain, Secrets& localFile, Settings& settings);
    ~SecretVault();

    // Main thread.
    const Status& status() const { return m_status.get(); }
    Subscription observe(std::function<void(const Status&)> observer) const {
        return m_status.observe(std::move(observer));
    }

    // Never prompts.
    Task<State> open();
    Task<State> openAskingPerson();
    // Both carry the open secrets over.
    Task<State> useLocalFileVaultFallback();
    // Asks the person if it must. When they refuse, the file stays in use.
    Task<State> useKeychainPrimary();
    // Forgets and deletes every secret, in the keychain and in the file.
    Task<> resetForFactoryReset();

    // For services on workers of their own. Both open the vault if they can, never prompt, and block until
    // the store has answered. They throw a Secrets::Failure.
    std::optional<QByteArray> data(const QString& name);
    // Removes the secret when there is no value.
    void set(const QString& name, std::optional<QByteArray> value);

private:
    struct Store;
    std::shared_ptr<Store> m_store;
    Observable<Status> m_status;
    Worker m_worker{"vault"};
};

} // namespace orvane
