// Memory from /proc, and the kernel's own measure of how long programs wait for it.
#pragma once

#include "base/Clock.h"
#include "base/Descriptor.h"
#include "platform/Memory.h"

#include <QSocketNotifier>

#include <memory>

namespace orvane {

class LinuxMemory : public Memory {
public:
    explicit LinuxMemory(Clock& clock, QString pressureFile = "/proc/pressure/memory",
                         QString memoryFile = "/proc/meminfo");

    qint64 physicalBytes() const override;
    std::optional<qint64> availableBytes() const override;
    std::optional<qint64> footprintBytes() const override;
    std::optional<qint64> swapUsedBytes() const override;
    std::optional<Pressure> pressure() const override;

private:
    // Percent of the last ten seconds in which some program waited for memory, and in which all did.
    struct Shares {
        double some = 0, all = 0;
    };
    std::optional<Shares> shares() const;
    // Programs also wait while there is plenty of memory, say for a file that was just opened.
    bool isShort(Pressure pressure) const;
    std::optional<qint64> memoryInfo(const char* name) const;
    // The kernel wakes us when programs waited too long within the last two seconds.
    struct Watch {
        Descriptor file;
        std::unique_ptr<QSocketNotifier> ready;
    };
    // False if the kernel wakes only privileged programs, as it did up to Linux 6.4.
    bool watch(Watch& watch, const char* trigger, Pressure pressure);
    // Polls where the kernel does not wake us.
    void lookAgain(Duration later);

    Clock& m_clock;
    QString m_pressureFile, m_memoryFile;
    Watch m_warning, m_critical;
    Subscription m_look;
};

} // namespace orvane
