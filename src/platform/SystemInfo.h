// The state of the computer. Any thread.
#pragma once

#include "base/Clock.h"

#include <optional>

namespace orvane {

class SystemInfo {
public:
    // How much the computer throttles itself to stay cool.
    enum class ThermalState { nominal, fair, serious, critical, unknown };

    virtual ~SystemInfo() = default;

    virtual ThermalState thermalState() const = 0;
    // "AMD Ryzen 7 5800U"; empty when unknown.
    virtual QString processor() const = 0;
    virtual Duration uptime() const = 0;
    // The bytes that the person can still store there; nothing when the volume does not say.
    virtual std::optional<qint64> freeSpace(const QString& path) const = 0;
};

} // namespace orvane
