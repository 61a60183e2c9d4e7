// How the computer is doing. Any thread.
#pragma once

#include "base/Clock.h"

#include <optional>

namespace orvane {

class SystemInfo {
public:
    // How much the computer slows itself down to stay cool.
    enum class ThermalState { nominal, fair, serious, critical, unknown };

    virtual ~SystemInfo() = default;

    virtual ThermalState thermalState() const = 0;
    // "AMD Ryzen 7 5800U"; empty when nobody knows.
    virtual QString processor() const = 0;
    // Since the computer was started.
    virtual Duration uptime() const = 0;
    // What the person can still store there, in bytes; nothing when the volume does not say.
    virtual std::optional<qint64> freeSpace(const QString& path) const = 0;
};

} // namespace orvane
