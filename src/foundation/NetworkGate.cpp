#include "foundation/NetworkGate.h"

namespace orvane {

QString rawValue(NetworkState state) {
    switch (state) {
    case NetworkState::online:
        return "online";
    case NetworkState::offline:
        return "offline";
    case NetworkState::sealed:
        return "sealed";
    }
    return {};
}

NetworkGate NetworkGate::open() {
    return {[](QString) -> Task<bool> { co_return true; }};
}

NetworkGate NetworkGate::closed() {
    return {[](QString) -> Task<bool> { co_return false; }};
}

AirGapError::AirGapError(const QString& missing)
    : Error("airgap", 0,
            "Air-gapped: " + missing
                + " is not on this computer, and sealed mode does not allow downloading it.") {}

} // namespace orvane
