// Every part asks this before it goes online, and names its purpose.
//
//     if (!co_await gate.permits("download model " + id)) throw AirGapError("the model " + id);
#pragma once

#include "base/Task.h"

#include <functional>

namespace orvane {

enum class NetworkState { online, offline, sealed };
QString rawValue(NetworkState state);

struct NetworkGate {
    std::function<Task<bool>(QString purpose)> permits;

    // For tests and for programs without a switch.
    static NetworkGate open();
    static NetworkGate closed();
};

// Sealed mode forbids the request. `missing` names what it needed ("the model x").
class AirGapError : public Error {
public:
    explicit AirGapError(const QString& missing);
};

} // namespace orvane
