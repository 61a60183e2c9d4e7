// The processes of this computer, from /proc. Any thread.
#pragma once

#include <QString>

#include <functional>
#include <optional>
#include <vector>

namespace orvane {

struct ProcessInfo {
    int pid = 0;
    // In ticks since the computer was started: tells a process from a later one with the same number.
    qint64 startedAt = 0;
    // Empty for another account's process.
    QString executable;
    // The process that started this one; 1 once that has ended.
    int parent = 0;
};

namespace ProcessTable {
// Nothing if it has ended, even if its parent has not asked for its status yet.
std::optional<ProcessInfo> process(int pid);
// Whether it is this process or another program of Orvane's, whose windows no tool may touch either.
bool isOrvane(int pid);
std::vector<int> children(int pid);
// The display on which it shows its windows, like ":0", as set at its start.
QString display(int pid);
// This person's processes whose executable is wanted, oldest first.
std::vector<ProcessInfo> running(const std::function<bool(const QString& executable)>& isWanted);
} // namespace ProcessTable

} // namespace orvane
