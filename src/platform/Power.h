// The battery, and keeping the computer awake. Main thread.
#pragma once

#include "base/Signal.h"

#include <QString>

#include <optional>

namespace orvane {

struct Battery {
    // In the battery's own unit, relative to `full`.
    double charge = 0;
    double full = 100;
    // Also true when full with the charger plugged in.
    bool charging = false;
    bool operator==(const Battery&) const = default;
};

class Power {
public:
    virtual ~Power() = default;

    virtual std::optional<Battery> battery() const = 0;

    // Prevents automatic sleep until the subscription ends. The screen may turn off.
    virtual Subscription keepAwake(const QString& reason) = 0;

    Signal<> woke;
};

} // namespace orvane
