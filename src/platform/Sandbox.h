// The same runner under rules that the system itself enforces. Main thread.
#pragma once

#include "platform/Processes.h"

namespace orvane {

// What a command may reach. Programs, libraries and whatever else anyone may read stays readable; nothing can
// be changed but what is named here, and the sockets of other programs are out of reach. Paths are canonical;
// one that does not exist is passed over.
struct SandboxRules {
    // Closed, but for the readable folders that lie in it.
    QString home;
    std::vector<QString> readable;
    // Closed, wherever they lie: folders and files. Only the system's own stay open, since nothing runs without
    // them.
    std::vector<QString> blocked;
    std::vector<QString> writable;
    // These lie in writable folders and stay as they are.
    std::vector<QString> unchanged;
    // Folders of the command's own: empty at its start, gone with it, each with room for so many bytes.
    std::vector<QString> scratch;
    qint64 scratchSize = 64 << 20;
    bool network = false;
    bool operator==(const SandboxRules&) const = default;
};

class Sandbox {
public:
    virtual ~Sandbox() = default;

    // As Processes::run. Throws an Error where the rules cannot be enforced: nothing ever runs without them.
    virtual Task<Ended> run(Command command, SandboxRules rules, std::stop_token stop) = 0;
};

} // namespace orvane
