// Asks the person for the keychain where the vault of secrets needs it, and tells them of a damaged vault. Main thread.
#pragma once

#include "base/Lifetime.h"
#include "shell/KernelClient.h"
#include "shell/OrvaneCore.h"
#include "ui/island/IslandModel.h"

namespace orvane {

class VaultNotice {
public:
    VaultNotice(OrvaneCore& core, KernelClient& client, IslandModel& island)
        : m_core(core), m_client(client), m_island(island) {}

    // Tells how the vault stands, from now on. It may have been tried before there was anywhere to tell it.
    void follow();
    // The person allows the keychain.
    void allow() { spawn(askPerson(), "Asking for the keychain"); }

private:
    Task<> askPerson();
    void show(const SecretVault::Status& status);
    // A keychain can begin after Orvane, and be unlocked for another app. So it is tried again, at ever longer pauses.
    void tryAgain(Duration pause);
    Task<> open(Duration pause);

    OrvaneCore& m_core;
    KernelClient& m_client;
    IslandModel& m_island;
    Subscription m_status, m_nextTry;
    bool m_hasToldOfDamage = false;
    Lifetime m_life;
};

} // namespace orvane
