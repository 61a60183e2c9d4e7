// The computer's state from the kernel.
#pragma once

#include "platform/SystemInfo.h"

namespace orvane {

// Reads everything anew for each question and keeps only the folder of the sensors, which a caller
// can replace to have temperatures read from elsewhere.
class LinuxSystemInfo : public SystemInfo {
public:
    explicit LinuxSystemInfo(QString sensors = "/sys/class/thermal") : m_sensors(std::move(sensors)) {}

    ThermalState thermalState() const override;
    QString processor() const override;
    Duration uptime() const override;
    std::optional<qint64> freeSpace(const QString& path) const override;

private:
    QString m_sensors;
};

} // namespace orvane
