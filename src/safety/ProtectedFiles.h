// Files that commands must leave alone, wherever they lie. No sandbox knows them by name, so they are looked for and
// closed one by one.
#pragma once

#include <QString>

#include <stop_token>
#include <vector>

namespace orvane {

struct ProtectedFiles {
    // Passwords and keys: ".env", ".env.local". Not even to be read.
    std::vector<QString> secrets;
    // What git keeps of a project's past. Not to be written to.
    std::vector<QString> histories;

    // Below these folders. Off the main thread.
    static ProtectedFiles in(const std::vector<QString>& folders, const std::stop_token& stop);
};

} // namespace orvane
