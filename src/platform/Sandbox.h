// The same runner under rules that the system itself enforces. Main thread.
#pragma once

#include "platform/Processes.h"

namespace orvane {

// What a command may reach. Of the disk it sees the system's own folders (programs, libraries, their settings), its own
// program and what is named here, and can change nothing else. Paths are canonical; one that does not exist is passed
// over. Where one of these folders lies in another, the nearest rule holds: a project can be writable and a folder in
// it readable.
struct SandboxRules {
    // Folders and files. A socket that is named, or lies in such a folder, can be talked to: that is how a helper that
    // runs for long is given its work.
    std::vector<QString> readable;
    std::vector<QString> writable;
    // Closed, whatever the other rules say. Only the system's own stay open, since nothing runs without them.
    std::vector<QString> blocked;
    // Files in these folders that hold something else for the command, and cannot be written.
    std::map<QString, QByteArray> replaced{};
    // Folders of the command's own: empty at its start, gone with it, each with room for so many bytes.
    std::vector<QString> scratch;
    qint64 scratchSize = 64 << 20;
    bool network = false;
    // Whether it may build a sandbox of its own inside this one, as browsers do.
    bool nests = false;
    // What each of its processes may keep in memory, in bytes, and how many may run at once.
    qint64 memory = qint64(2) << 30;
    int processes = 256;
    bool operator==(const SandboxRules&) const = default;
};

class Sandbox {
public:
    virtual ~Sandbox() = default;

    // As Processes::run. Throws an Error where the rules cannot be enforced, and where a path that they name leads
    // elsewhere since it was judged: nothing ever runs without them.
    virtual Task<Ended> run(Command command, SandboxRules rules, std::stop_token stop) = 0;
};

} // namespace orvane
