#include "app/VaultNotice.h"

#include "foundation/OrvaneLog.h"

namespace orvane {

static Task<> signHeldEntries(AuditLedger& ledger) { co_await ledger.signHeldEntries(); }

VaultNotice::VaultNotice(OrvaneCore& core, IslandModel& island) : m_core(core), m_island(island) {}

void VaultNotice::follow() {
    m_status = m_core.vault.observe([this](const SecretVault::Status& status) { show(status); });
    show(m_core.vault.status());
}

Task<> VaultNotice::askPerson() {
    auto life = m_life.stop();
    auto state = co_await m_core.vault.openAskingPerson();
    throwIfStopped(life);
    if (state != SecretVault::State::open)
        m_island.show(L10n::text(L10n::Key::stepFailed, m_core.kernel->languageMode().language()));
}

void VaultNotice::show(const SecretVault::Status& status) {
    if (status.state == SecretVault::State::failed) {
        OrvaneLog::app.warning("[Vault] Secrets unavailable this session: " + status.failure);
    }
    if (status.state == SecretVault::State::needsPermission || status.state == SecretVault::State::failed) {
        m_island.apply(IslandState::Raise{IslandState::Notice::keychain});
    } else if (status.state == SecretVault::State::open) {
        m_island.apply(IslandState::Clear{IslandState::Notice::keychain});
        if (auto* ledger = m_core.kernel->ledger()) spawn(signHeldEntries(*ledger), "Ledger");
    }
}

void VaultNotice::tellWhereSecretsAre(KernelClient& client) {
    if (m_core.vault.status().wasDamaged) client.tell(L10n::Key::vaultDamaged);
    constexpr auto toldOfFile = "orvane.vault.toldOfLocalFile";
    bool inFile = m_core.vault.status().backend == SecretVault::StorageBackend::localFileVault;
    if (inFile == m_core.settings.boolean(toldOfFile).value_or(false)) return;
    m_core.settings.set(toldOfFile, inFile);
    auto language = m_core.kernel->languageMode().language();
    client.say(L10n::text(inFile ? L10n::Key::vaultInFile : L10n::Key::vaultInKeyring, language));
}

} // namespace orvane
