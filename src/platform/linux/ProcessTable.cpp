#include "platform/linux/ProcessTable.h"

#include "base/Files.h"

#include <QDir>

#include <algorithm>

#include <sys/stat.h>
#include <unistd.h>

namespace orvane {

std::optional<ProcessInfo> ProcessTable::process(int pid) {
    auto folder = "/proc/" + QString::number(pid);
    auto state = Files::read(folder + "/stat").value_or("");
    // The name stands in brackets and may hold brackets itself; the state follows.
    auto fields = state.mid(state.lastIndexOf(')') + 2).split(' ');
    if (fields.size() < 20 || fields[0] == "Z" || fields[0] == "X") return {};
    ProcessInfo info{.pid = pid, .parent = fields[1].toInt(), .startedAt = fields[19].toLongLong()};
    info.executable = QFile::symLinkTarget(folder + "/exe");
    auto arguments = Files::read(folder + "/cmdline").value_or("").split('\0');
    if (arguments.value(1).startsWith('/')) info.script = QFile::decodeName(arguments[1]);
    return info;
}

std::vector<ProcessInfo> ProcessTable::own() {
    std::vector<ProcessInfo> all;
    for (const auto& name : QDir("/proc").entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        int pid = name.toInt();
        struct stat owner {};
        if (pid <= 0 || ::stat("/proc/" + name.toLatin1(), &owner) != 0 || owner.st_uid != ::getuid())
            continue;
        if (auto info = process(pid)) all.push_back(std::move(*info));
    }
    std::ranges::stable_sort(all, {}, &ProcessInfo::startedAt);
    return all;
}

} // namespace orvane
