// Runs commands under restrictions that the system enforces. Main thread.
#pragma once

#include "platform/Processes.h"

namespace orvane {

// The access of a command. It can read the system's own folders (programs, libraries, their settings), its own program and
// the paths below, and can write only where a rule says so. Paths are canonical; missing ones are ignored. Where folders are
// nested, the innermost rule holds: a project can be writable and a folder in it readable.
struct SandboxRules {
    // Folders and files. The command can also connect to sockets named here or inside these folders: long-running helpers
    // receive their work that way.
    std::vector<QString> readable;
    std::vector<QString> writable;
    // Blocked, whatever the other rules say. Only the system's own folders stay open, since nothing runs without them.
    std::vector<QString> blocked;
    // Files in the folders above whose content is replaced for the command. Read-only.
    std::map<QString, QByteArray> replaced{};
    // Private folders of the command: empty at its start, deleted at its end, each with room for this many bytes.
    std::vector<QString> scratch;
    qint64 scratchSize = 64 << 20;
    bool network = false;
    // Whether it may build a sandbox of its own inside this one, as browsers do.
    bool nests = false;
    // The memory limit of each process, in bytes, and the most processes at once.
    qint64 memory = qint64(2) << 30;
    int processes = 256;
    bool operator==(const SandboxRules&) const = default;
};

class Sandbox {
public:
    virtual ~Sandbox() = default;

    // As Processes::run. Throws an Error when the rules cannot be enforced, or when a path in them has come to lead elsewhere
    // since it was checked: nothing ever runs without the rules.
    virtual Task<Ended> run(Command command, SandboxRules rules, std::stop_token stop) = 0;
};

} // namespace orvane
