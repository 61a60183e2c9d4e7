// The same runner under rules that the system itself enforces. Main thread.
#pragma once

#include "platform/Processes.h"

namespace orvane {

// What a command may reach. Everything that is no rule stays as it is for reading: programs, libraries,
// system settings. All paths are canonical; one that does not exist is passed over.
struct SandboxRules {
    // The person's home folder is closed but for these folders.
    QString home;
    std::vector<QString> readable;
    // Closed, wherever they lie.
    std::vector<QString> blocked;
    // All other places cannot be changed.
    std::vector<QString> writable;
    // The most that it may write there, in bytes.
    qint64 writeLimit = 64 << 20;
    bool network = false;
};

class Sandbox {
public:
    virtual ~Sandbox() = default;

    // As Processes::run. Throws an Error where the rules cannot be enforced: nothing ever runs without them.
    virtual Task<Ended> run(Command command, SandboxRules rules, std::stop_token stop) = 0;
};

} // namespace orvane
