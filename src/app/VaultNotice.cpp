/*
 * Mirrors the vault's state on the island: an open vault clears the notice, while a state other
 * than open or closed raises it and starts timed attempts to open the vault.
 */
#include "app/VaultNotice.h"

#include "foundation/OrvaneLog.h"

namespace orvane {

using State = SecretVault::State;

static Task<> signHeldEntries(AuditLedger& ledger) { co_await ledger.signHeldEntries(); }

void VaultNotice::follow() {
    m_status = m_core.vault.observe([this](const SecretVault::Status& status) { show(status); });
    // The subscription is made first and the present state shown by hand, so that an earlier
    // change isn't missed.
    show(m_core.vault.status());
}

Task<> VaultNotice::askPerson() {
    auto life = m_life.stop();
    auto state = co_await m_core.vault.openAskingPerson();
    throwIfStopped(life);
    if (state != State::open)
        m_island.show(L10n::text(L10n::Key::stepFailed, m_core.kernel->languageMode().language()));
}

void VaultNotice::show(const SecretVault::Status& status) {
    if (status.state == State::failed)
        OrvaneLog::app.warning("[Vault] Secrets unavailable this session: " + status.failure);
    if (status.state == State::open) {
        m_island.apply(IslandState::Clear{IslandState::Notice::keychain});
        if (auto* ledger = m_core.kernel->ledger()) spawn(signHeldEntries(*ledger), "Ledger");
        // The exchange sets the flag as it reads it, so the damage is told once however often the
        // vault reports open.
        if (status.wasDamaged && !std::exchange(m_hasToldOfDamage, true))
            m_client.tell(L10n::Key::vaultDamaged);
    } else if (status.state != State::closed) {
        m_island.apply(IslandState::Raise{IslandState::Notice::keychain});
        tryAgain(5s);
    }
}

void VaultNotice::tryAgain(Duration pause) {
    m_nextTry = m_core.clock.after(pause, [this, pause] { spawn(open(pause), "Opening the vault again"); });
}

Task<> VaultNotice::open(Duration pause) {
    auto life = m_life.stop();
    auto state = co_await m_core.vault.open();
    throwIfStopped(life);
    // Doubles up to a limit: 5, 10, 20, 40, 80 and 160 seconds, then 300 in place of 320.
    if (state != State::open) tryAgain(std::min<Duration>(2 * pause, 5min));
}

} // namespace orvane
