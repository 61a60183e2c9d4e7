// Runs all commands that Orvane starts: never through a shell, each in its own process group, which always ends with the
// command. Main thread.
//
//     Command status{.program = "/usr/bin/git", .arguments = {"status"}, .folder = project};
//     auto ended = co_await processes.run(status, scope.stop);
//     if (ended.succeeded()) show(ended.output);
#pragma once

#include "base/Clock.h"
#include "base/Descriptor.h"

#include <map>
#include <memory>

namespace orvane {

struct Command {
    enum class Errors { together, dropped };

    // An absolute path.
    QString program;
    std::vector<QString> arguments;
    // Exactly these variables; when absent, Orvane's own.
    std::optional<std::map<QString, QString>> environment;
    // The working folder; "/" when empty.
    QString folder;
    // Open files for the command, as its descriptors 3, 4 and on.
    std::vector<std::shared_ptr<const Descriptor>> files{};
    // The command is ended after this time, or after this many bytes of output.
    Duration timeLimit = 30s;
    qint64 outputLimit = 256'000;
    // Whether the output includes standard error.
    Errors errors = Errors::together;
};

// Only those of Orvane's own variables that a command needs. Temporary files go to the given folder.
std::map<QString, QString> plainEnvironment(const QString& temporary);

struct Ended {
    // The exit code, or the number of the signal that ended it.
    int status = -1;
    // At most `outputLimit` bytes.
    QByteArray output;
    bool timedOut = false;

    bool succeeded() const { return status == 0 && !timedOut; }
};

class Processes {
public:
    virtual ~Processes() = default;

    // The command's standard input is empty. Throws an Error when the command cannot be started, and Cancelled once a stopped
    // command has ended.
    virtual Task<Ended> run(Command command, std::stop_token stop) = 0;
};

} // namespace orvane
