// Opens the vault of secrets, asks the person for the keychain where that is needed, and says where the secrets are
// kept when that is not where one expects them. Main thread.
#pragma once

#include "base/Lifetime.h"
#include "shell/KernelClient.h"
#include "shell/OrvaneCore.h"
#include "ui/island/IslandModel.h"

namespace orvane {

class VaultNotice {
public:
    VaultNotice(OrvaneCore& core, IslandModel& island);

    // Tells how the vault stands, from now on. It may have been tried before there was anywhere to tell it.
    void follow();
    // The person allows the keychain.
    void allow() { spawn(askPerson(), "Asking for the keychain"); }
    // Once, on a desktop without a keyring; and when there is one again.
    void tellWhereSecretsAre(KernelClient& client);

private:
    Task<> askPerson();
    void show(const SecretVault::Status& status);

    OrvaneCore& m_core;
    IslandModel& m_island;
    Subscription m_status;
    Lifetime m_life;
};

} // namespace orvane
