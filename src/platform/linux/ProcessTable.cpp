#include "platform/linux/ProcessTable.h"

#include "base/Files.h"

#include <QFile>

#include <algorithm>
#include <climits>
#include <filesystem>

#include <sys/stat.h>
#include <unistd.h>

namespace orvane {

static QString executableOf(const std::string& folder) {
    char target[PATH_MAX];
    auto length = ::readlink((folder + "/exe").c_str(), target, sizeof target);
    return length > 0 ? QFile::decodeName(QByteArray(target, length)) : QString();
}

std::optional<ProcessInfo> ProcessTable::process(int pid) {
    auto folder = "/proc/" + std::to_string(pid);
    auto state = Files::read(QString::fromStdString(folder) + "/stat").value_or("");
    // The name stands in brackets and may hold brackets itself; the state follows.
    auto fields = state.mid(state.lastIndexOf(')') + 2).split(' ');
    if (fields.size() < 20 || fields[0] == "Z" || fields[0] == "X") return {};
    return ProcessInfo{.pid = pid,
                       .startedAt = fields[19].toLongLong(),
                       .executable = executableOf(folder),
                       .parent = fields[1].toInt()};
}

bool ProcessTable::isOrvane(int pid) {
    static const auto own = executableOf("/proc/self");
    auto program = executableOf("/proc/" + std::to_string(pid));
    return program == own || program.section('/', -1).startsWith("orvane");
}

std::vector<int> ProcessTable::children(int pid) {
    auto number = QString::number(pid);
    std::vector<int> all;
    for (const auto& child : Files::read("/proc/" + number + "/task/" + number + "/children")
                                 .value_or("")
                                 .simplified()
                                 .split(' ')) {
        if (!child.isEmpty()) all.push_back(child.toInt());
    }
    return all;
}

QString ProcessTable::display(int pid) {
    for (const auto& variable :
         Files::read("/proc/" + QString::number(pid) + "/environ").value_or("").split('\0')) {
        if (variable.startsWith("DISPLAY=")) return QString::fromUtf8(variable.mid(8));
    }
    return {};
}

std::vector<ProcessInfo> ProcessTable::running(const std::function<bool(const QString&)>& isWanted) {
    std::vector<ProcessInfo> all;
    std::error_code error;
    // There are hundreds of processes, so most are skipped after one or two cheap checks.
    for (std::filesystem::directory_iterator entry("/proc", error), end; !error && entry != end;
         entry.increment(error)) {
        int pid = std::atoi(entry->path().filename().c_str());
        struct stat owner {};
        if (pid <= 0 || ::stat(entry->path().c_str(), &owner) != 0 || owner.st_uid != ::getuid()) continue;
        if (!isWanted(executableOf(entry->path()))) continue;
        // A process may have become another program since the check, as a freshly forked app does.
        auto info = process(pid);
        if (info && isWanted(info->executable)) all.push_back(std::move(*info));
    }
    std::ranges::stable_sort(all, {}, &ProcessInfo::startedAt);
    return all;
}

} // namespace orvane
