// Asks the person for access to the keychain when the vault needs it, and tells them of a damaged vault. Main thread.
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

    // Shows the state of the vault from now on, including what happened before this call.
    void follow();
    void allow() { spawn(askPerson(), "Asking for the keychain"); }

private:
    Task<> askPerson();
    void show(const SecretVault::Status& status);
    // The keychain may start after Orvane, or be unlocked for another app, so this tries again after ever longer pauses.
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
