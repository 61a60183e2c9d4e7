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
    // Empty for a process of somebody else.
    QString executable;
    // Who started it; 1 once that one has ended.
    int parent = 0;
};

namespace ProcessTable {
// Nothing when it has ended, also while nobody has asked for its status yet.
std::optional<ProcessInfo> process(int pid);
// Whether it is Orvane: this process or another one of its programs, whose windows no tool may touch either.
bool isOrvane(int pid);
// Those that it started itself and that still run.
std::vector<int> children(int pid);
// On which display it shows its windows, as it was told at its start: ":0".
QString display(int pid);
// Those of this person whose executable is wanted, oldest first.
std::vector<ProcessInfo> running(const std::function<bool(const QString& executable)>& isWanted);
} // namespace ProcessTable

} // namespace orvane
