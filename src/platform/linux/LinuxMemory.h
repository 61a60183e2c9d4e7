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
    // Of the last ten seconds, in percent: how long some program waited for memory, and how long all did.
    struct Shares {
        double some = 0, all = 0;
    };
    std::optional<Shares> shares() const;
    // Programs also wait where there is plenty, say for a file that was just opened.
    bool isShort(Pressure pressure) const;
    std::optional<qint64> memoryInfo(const char* name) const;
    // The kernel wakes us when programs waited longer than this share of the last two seconds.
    struct Watch {
        Descriptor file;
        std::unique_ptr<QSocketNotifier> ready;
    };
    // False when the kernel wakes only programs of the system, as it did up to Linux 6.4.
    bool watch(Watch& watch, const char* trigger, Pressure pressure);
    // In place of that.
    void lookAgain(Duration later);

    Clock& m_clock;
    QString m_pressureFile, m_memoryFile;
    Watch m_warning, m_critical;
    Subscription m_look;
};

} // namespace orvane
