// The memory of the computer, the part that is available, and Orvane's own use. Any thread. Nothing where the system does not
// tell.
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
    // Free memory, and memory that the system would reclaim for us.
    virtual std::optional<qint64> availableBytes() const = 0;
    virtual std::optional<qint64> footprintBytes() const = 0;
    // Of all programs.
    virtual std::optional<qint64> swapUsedBytes() const = 0;
    virtual std::optional<Pressure> pressure() const = 0;

    // Programs wait for memory. Repeats every few seconds while that lasts, with `warning` or `critical`. Main thread.
    Signal<Pressure> pressed;
};

} // namespace orvane
