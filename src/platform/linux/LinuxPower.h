// The battery from the kernel; staying awake by the desktop's own inhibitors.
#pragma once

#include "platform/Power.h"

namespace orvane {

class LinuxPower : public Power {
public:
    explicit LinuxPower(QString supplies = "/sys/class/power_supply") : m_supplies(std::move(supplies)) {}

    std::optional<Battery> battery() const override;
    Subscription keepAwake(const QString& reason) override;

private:
    QString m_supplies;
};

} // namespace orvane
