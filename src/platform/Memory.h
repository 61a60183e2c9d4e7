// The computer's memory, in bytes. Any thread reads.
#pragma once

#include "base/Signal.h"

#include <QtGlobal>

#include <optional>

namespace orvane {

class Memory {
public:
    enum class Pressure { normal, warning, critical };

    virtual ~Memory() = default;

    virtual qint64 physical() const = 0;
    // What a program can still take without making others swap.
    virtual qint64 available() const = 0;
    // What this process occupies, and all of the swap in use; nothing where the system does not say.
    virtual std::optional<qint64> footprint() const = 0;
    virtual std::optional<qint64> swapUsed() const = 0;
    virtual std::optional<Pressure> pressure() const = 0;

    // Programs wait for memory: `warning` or `critical`, again at most every few seconds while it lasts. Main
    // thread.
    Signal<Pressure> pressed;
};

} // namespace orvane
