// The one runner of all commands that Orvane starts: never through a shell, each in a process group that ends
// with it, whatever happens. Main thread.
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
    // These variables and no others; absent: Orvane's own.
    std::optional<std::map<QString, QString>> environment;
    // Where it runs; "/" when empty.
    QString folder;
    // Open files that it is handed, as its descriptors 3, 4 and on.
    std::vector<std::shared_ptr<const Descriptor>> files{};
    // It is ended when this time has passed, or once it has written so many bytes.
    Duration timeLimit = 30s;
    qint64 outputLimit = 256'000;
    // Whether what it writes to its standard error stands in the output too.
    Errors errors = Errors::together;
};

// Of Orvane's own variables only those that a command needs, without what else may stand there. The folder takes
// its temporary files.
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

    // Reads nothing from the keyboard: the command's input is empty. Throws an Error when it cannot be
    // started, and Cancelled once a stopped command has ended.
    virtual Task<Ended> run(Command command, std::stop_token stop) = 0;
};

} // namespace orvane
