// How much memory the computer has, how much of it a program could have now, and how much Orvane takes. Any
// thread. Nothing where the system does not tell.
#pragma once

#include "base/Signal.h"

#include <QtGlobal>

#include <optional>

namespace orvane {

class Memory {
public:
    enum class Pressure { normal, warning, critical };

    virtual ~Memory() = default;

    virtual qint64 physicalBytes() const = 0;
    // Free, and what the system would give up for us.
    virtual std::optional<qint64> availableBytes() const = 0;
    // What this process occupies.
    virtual std::optional<qint64> footprintBytes() const = 0;
    // By all programs.
    virtual std::optional<qint64> swapUsedBytes() const = 0;
    virtual std::optional<Pressure> pressure() const = 0;

    // Programs wait for memory: `warning` or `critical`, again every few seconds while it lasts. Main thread.
    Signal<Pressure> pressed;
};

} // namespace orvane
