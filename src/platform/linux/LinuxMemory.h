// Memory from /proc, and the kernel's own measure of how long programs wait for it.
#pragma once

#include "base/Descriptor.h"
#include "platform/Memory.h"

#include <QSocketNotifier>

#include <memory>

namespace orvane {

class LinuxMemory : public Memory {
public:
    LinuxMemory();

    qint64 physicalBytes() const override;
    std::optional<qint64> availableBytes() const override;
    std::optional<qint64> footprintBytes() const override;
    std::optional<qint64> swapUsedBytes() const override;
    std::optional<Pressure> pressure() const override;

private:
    // The kernel wakes us when programs waited longer than this share of the last two seconds.
    struct Watch {
        Descriptor file;
        std::unique_ptr<QSocketNotifier> ready;
    };
    void watch(Watch& watch, const char* trigger, Pressure pressure);

    Watch m_warning, m_critical;
};

} // namespace orvane
