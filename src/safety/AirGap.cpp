#include "safety/AirGap.h"

#include "models/GatedHubDownloader.h"
#include "models/ModelCatalogue.h"

namespace orvane {

static constexpr auto settingsKey = "orvane.airgap.mode";

QString rawValue(AirGap::Mode mode) { return mode == AirGap::Mode::sealed ? "sealed" : "open"; }

AirGap::AirGap(Settings& settings, NetworkRoute& route, AuditLedger* ledger)
    : m_settings(settings),
      m_route(route),
      m_ledger(ledger),
      m_mode(storedModeIsSealed(settings) ? Mode::sealed : Mode::open),
      m_self(std::make_shared<AirGap*>(this)) {
    if (isSealed() && !settings.text(settingsKey)) {
        // The unreadable settings are replaced, so the seal must be stored in the new ones for the next start.
        settings.set(settingsKey, rawValue(m_mode));
        settings.flush();
        note("sealed", {{"mode", rawValue(m_mode)}, {"reason", "the settings could not be read"}},
             AuditLedger::Outcome::succeeded);
    }
    refresh();
    m_routeChanges = route.changed.connect([this](bool) { refresh(); });
}

void AirGap::set(Mode mode) {
    if (mode == m_mode) return;
    m_mode = mode;
    m_settings.set(settingsKey, rawValue(mode));
    note(isSealed() ? "sealed" : "opened", {{"mode", rawValue(mode)}}, AuditLedger::Outcome::succeeded);
    refresh();
}

bool AirGap::permits(const QString& purpose) {
    if (!isSealed()) return true;
    note("blocked_network", {{"purpose", purpose}}, AuditLedger::Outcome::blocked);
    return false;
}

void AirGap::note(const QString& action, JsonObject detail, AuditLedger::Outcome outcome) {
    if (m_ledger) m_ledger->note("airgap", action, std::move(detail), outcome);
}

static Task<bool> answer(bool permitted) { co_return permitted; }

NetworkGate AirGap::gate() {
    return {[self = std::weak_ptr(m_self), &settings = m_settings](const QString& purpose) {
        auto alive = self.lock();
        return answer(alive ? (*alive)->permits(purpose) : !storedModeIsSealed(settings));
    }};
}

void AirGap::refresh() {
    m_state.set(isSealed()              ? NetworkState::sealed
                : m_route.isAvailable() ? NetworkState::online
                                        : NetworkState::offline);
}

bool AirGap::storedModeIsSealed(const Settings& settings) {
    auto stored = settings.text(settingsKey);
    return stored ? *stored == "sealed" : settings.damagedFile().has_value();
}

bool AirGap::modelsArePresent(const ModelCatalogue& catalogue, const GatedHubDownloader& models,
                              const std::function<bool()>& speechModelsInstalled) {
    auto text = catalogue.text();
    // A small computer reads pictures with text recognition alone, without a vision model.
    bool canSee = ModelCatalogue::handlesVision(text)
                  || ModelCatalogue::usesOCROnlyVision(catalogue.physicalGiB(), text)
                  || models.isCached(catalogue.vision());
    return canSee && models.isCached(text) && speechModelsInstalled();
}

} // namespace orvane
