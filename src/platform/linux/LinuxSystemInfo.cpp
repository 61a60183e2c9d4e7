/*
 * Answers questions about the computer from the kernel's files and system calls, reading anew each
 * time. What cannot be read becomes an unknown, empty or missing value instead of an error.
 */
#include "platform/linux/LinuxSystemInfo.h"

#include "base/Files.h"

#include <QDir>

#include <ctime>

#include <sys/statvfs.h>

namespace orvane {

// Each sensor names the temperatures at which the kernel slows the computer down, and at which it shuts it off.
SystemInfo::ThermalState LinuxSystemInfo::thermalState() const {
    auto state = ThermalState::unknown;
    for (const auto& zone : QDir(m_sensors).entryList({"thermal_zone*"}, QDir::Dirs)) {
        auto value = [&](const QString& key) {
            return Files::read(m_sensors + "/" + zone + "/" + key).value_or("").trimmed();
        };
        // A missing or unreadable file gives 0, so its zone is skipped. If that is so for all
        // zones, the state stays unknown.
        auto temperature = value("temp").toInt();
        if (temperature <= 0) continue;
        if (state == ThermalState::unknown) state = ThermalState::nominal;
        for (int point = 0;; ++point) {
            auto name = "trip_point_" + QString::number(point);
            auto kind = value(name + "_type");
            // Points are numbered from 0 without gaps, so the first missing one ends the zone.
            if (kind.isEmpty()) break;
            auto limit = value(name + "_temp").toInt();
            if (limit <= 0 || temperature < limit) continue;
            auto reached = kind == "critical"  ? ThermalState::critical
                           : kind == "hot"     ? ThermalState::serious
                           : kind == "passive" ? ThermalState::fair
                                               : ThermalState::nominal;
            // The worst point of all zones wins. At 85000, with a passive point at 80000 and a
            // critical one at 100000, the result is fair.
            state = std::max(state, reached);
        }
    }
    return state;
}

QString LinuxSystemInfo::processor() const {
    for (const auto& line : Files::read("/proc/cpuinfo").value_or("").split('\n')) {
        if (line.startsWith("model name"))
            return QString::fromUtf8(line.mid(line.indexOf(':') + 1)).simplified();
    }
    return {};
}

Duration LinuxSystemInfo::uptime() const {
    timespec time{};
    ::clock_gettime(CLOCK_BOOTTIME, &time);
    // This clock also counts the time the computer was suspended.
    return std::chrono::seconds(time.tv_sec);
}

std::optional<qint64> LinuxSystemInfo::freeSpace(const QString& path) const {
    struct statvfs volume {};
    if (::statvfs(QFile::encodeName(path), &volume) != 0) return {};
    // Counts blocks open to ordinary users, without those reserved for root.
    return qint64(volume.f_bavail) * qint64(volume.f_frsize);
}

} // namespace orvane
