// Sealed mode: the person's switch that keeps Orvane off the network. The switch is stored, and the ledger records every
// change and every refused use. Main thread.
//
//     NetworkGate gate = airGap.gate();          // for every service that goes online
#pragma once

#include "base/Observable.h"
#include "base/Settings.h"
#include "foundation/NetworkGate.h"
#include "platform/NetworkRoute.h"
#include "safety/AuditLedger.h"

namespace orvane {

class GatedHubDownloader;
class ModelCatalogue;

class AirGap {
public:
    enum class Mode { open, sealed };

    // Without a ledger nothing is recorded.
    AirGap(Settings& settings, NetworkRoute& route, AuditLedger* ledger);

    Mode mode() const { return m_mode; }
    bool isSealed() const { return m_mode == Mode::sealed; }
    void set(Mode mode);

    // Whether the network may be used now for this purpose. A missing connection is not a refusal.
    bool permits(const QString& purpose);
    // The gate asks this switch while it exists, and the stored settings afterwards.
    NetworkGate gate();

    NetworkState networkState() const { return m_state.get(); }
    Subscription observe(std::function<void(const NetworkState&)> observer) const {
        return m_state.observe(std::move(observer));
    }

    // The stored switch. True when the settings cannot be read.
    static bool storedModeIsSealed(const Settings& settings);
    // Whether every model that a sealed assistant needs is installed, so that sealing can be offered.
    static bool modelsArePresent(const ModelCatalogue& catalogue, const GatedHubDownloader& models,
                                 const std::function<bool()>& speechModelsInstalled);

private:
    void refresh();
    void note(const QString& action, JsonObject detail, AuditLedger::Outcome outcome);

    Settings& m_settings;
    NetworkRoute& m_route;
    AuditLedger* m_ledger;
    Mode m_mode;
    Observable<NetworkState> m_state;
    Subscription m_routeChanges;
    std::shared_ptr<AirGap*> m_self;
};

QString rawValue(AirGap::Mode mode);

} // namespace orvane
