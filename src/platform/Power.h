// The battery, and keeping the computer awake. Main thread.
#pragma once

#include "base/Signal.h"

#include <QString>

#include <optional>

namespace orvane {

struct Battery {
    // Of `full`, in whatever unit the battery counts.
    double charge = 0;
    double full = 100;
    // Or full, with the charger plugged in.
    bool charging = false;
    bool operator==(const Battery&) const = default;
};

class Power {
public:
    virtual ~Power() = default;

    // Nothing on a computer without one.
    virtual std::optional<Battery> battery() const = 0;

    // The computer does not go to sleep by itself until the subscription ends. The screen may turn off.
    virtual Subscription keepAwake(const QString& reason) = 0;

    // The computer has slept and is awake again.
    Signal<> woke;
};

} // namespace orvane
