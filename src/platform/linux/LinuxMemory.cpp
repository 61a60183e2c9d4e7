#include "platform/linux/LinuxMemory.h"

#include "base/Files.h"

#include <QDir>
#include <QFile>

#include <algorithm>
#include <cstring>

#include <fcntl.h>

namespace orvane {

namespace {

// Percent of the time in which some program waited for memory, or all did.
constexpr double warningShare = 10;
constexpr double criticalShare = 30;
// Memory is short when less than this share of it is left.
constexpr double warningLeft = 0.2;
constexpr double criticalLeft = 0.1;

// "MemAvailable:    16389216 kB"
std::optional<qint64> kilobytes(const QByteArray& text, const char* name) {
    for (const auto& line : text.split('\n')) {
        if (!line.startsWith(name)) continue;
        return line.mid(qsizetype(std::strlen(name))).trimmed().split(' ').front().toLongLong() * 1024;
    }
    return {};
}

} // namespace

LinuxMemory::LinuxMemory(Clock& clock, QString pressureFile, QString memoryFile)
    : m_clock(clock), m_pressureFile(std::move(pressureFile)), m_memoryFile(std::move(memoryFile)) {
    bool wakes = watch(m_warning, "some 200000 2000000", Pressure::warning)
                 && watch(m_critical, "full 600000 2000000", Pressure::critical);
    if (!wakes && pressure()) lookAgain(1min);
}

bool LinuxMemory::watch(Watch& watch, const char* trigger, Pressure pressure) {
    watch.file = Descriptor(::open(QFile::encodeName(m_pressureFile), O_RDWR | O_NONBLOCK | O_CLOEXEC));
    if (watch.file.fd < 0 || ::write(watch.file.fd, trigger, std::strlen(trigger) + 1) < 0) return false;
    watch.ready = std::make_unique<QSocketNotifier>(watch.file.fd, QSocketNotifier::Exception);
    QObject::connect(watch.ready.get(), &QSocketNotifier::activated, watch.ready.get(), [this, pressure] {
        // At the start of a watch, kernels also report old pressure once. Lasting pressure wakes us again two seconds later, and
        // shows in the averages by then.
        auto now = shares();
        if (now && (pressure == Pressure::critical ? now->all : now->some) >= 1 && isShort(pressure))
            pressed.send(pressure);
    });
    return true;
}

void LinuxMemory::lookAgain(Duration later) {
    m_look = m_clock.after(later, [this] {
        auto now = pressure().value_or(Pressure::normal);
        // A computer at rest is not woken more often than once a minute.
        lookAgain(now == Pressure::normal ? 1min : 5s);
        if (now != Pressure::normal) pressed.send(now);
    });
}

std::optional<qint64> LinuxMemory::memoryInfo(const char* name) const {
    return kilobytes(Files::read(m_memoryFile).value_or(""), name);
}

bool LinuxMemory::isShort(Pressure pressure) const {
    auto available = memoryInfo("MemAvailable:"), total = memoryInfo("MemTotal:");
    if (!available || !total) return true;
    // The kernel counts the model that we read from the disk as available, but we need it in memory.
    auto ours = kilobytes(Files::read("/proc/self/status").value_or(""), "RssFile:").value_or(0);
    double least = pressure == Pressure::critical ? criticalLeft : warningLeft;
    return double(*available - ours) < least * double(*total);
}

// Counts the installed blocks: "MemTotal" lacks what the kernel and the graphics processor keep for themselves.
qint64 LinuxMemory::physicalBytes() const {
    const QString folder = "/sys/devices/system/memory";
    auto blockSize = Files::read(folder + "/block_size_bytes").value_or("").trimmed().toLongLong(nullptr, 16);
    qint64 blocks = 0;
    for (const auto& block : QDir(folder).entryList({"memory*"}, QDir::Dirs))
        blocks += Files::read(folder + "/" + block + "/online").value_or("").trimmed() == "1";
    return std::max(blocks * blockSize, memoryInfo("MemTotal:").value_or(0));
}

std::optional<qint64> LinuxMemory::availableBytes() const { return memoryInfo("MemAvailable:"); }

std::optional<qint64> LinuxMemory::footprintBytes() const {
    auto status = Files::read("/proc/self/status").value_or("");
    auto resident = kilobytes(status, "VmRSS:");
    if (!resident) return {};
    return *resident + kilobytes(status, "VmSwap:").value_or(0);
}

std::optional<qint64> LinuxMemory::swapUsedBytes() const {
    auto total = memoryInfo("SwapTotal:"), free = memoryInfo("SwapFree:");
    if (!total || !free) return {};
    return *total - *free;
}

std::optional<LinuxMemory::Shares> LinuxMemory::shares() const {
    // "some avg10=0.12 avg60=…", then the same for "full".
    auto lines = Files::read(m_pressureFile).value_or("").split('\n');
    if (lines.size() < 2) return {};
    auto share = [](const QByteArray& line) {
        return line.split('=').value(1).split(' ').front().toDouble();
    };
    return Shares{.some = share(lines[0]), .all = share(lines[1])};
}

std::optional<Memory::Pressure> LinuxMemory::pressure() const {
    auto now = shares();
    if (!now) return {};
    if (now->all >= criticalShare && isShort(Pressure::critical)) return Pressure::critical;
    return now->some >= warningShare && isShort(Pressure::warning) ? Pressure::warning : Pressure::normal;
}

} // namespace orvane
