/*
 * Starts a program with posix_spawn. The child's descriptors, folder and signals are described
 * beforehand as a list of actions and attributes, which are carried out in the child before the
 * program begins. The actions run in the order in which they are added, so that order matters.
 */
#include "platform/linux/ChildProcess.h"

#include "base/Error.h"

#include <QFile>

#include <csignal>
#include <fcntl.h>
#include <spawn.h>
#include <unistd.h>

namespace orvane {

namespace {

// Owns the texts behind a null-terminated array of pointers, as posix_spawn expects it. The array
// is valid until the next `add` or `data`.
class CStrings {
public:
    void add(const QByteArray& text) { m_texts.push_back(text); }
    char** data() {
        m_pointers.clear();
        for (auto& text : m_texts) m_pointers.push_back(text.data());
        m_pointers.push_back(nullptr);
        return m_pointers.data();
    }

private:
    std::vector<QByteArray> m_texts;
    std::vector<char*> m_pointers;
};

} // namespace

int startChild(const Command& command, int output, int input) {
    // Copies whose numbers lie above those that the child uses.
    int firstFree = 3 + int(command.files.size());
    std::vector<Descriptor> files;
    for (const auto& file : command.files) {
        // With two files, firstFree is 5: the copies get numbers from 5 up, so filling 3 and 4
        // below cannot overwrite a file still to be moved.
        files.emplace_back(::fcntl(file->fd, F_DUPFD_CLOEXEC, firstFree));
        if (files.back().fd < 0) throw Error::fromErrno("Could not start " + command.program);
    }

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    if (input >= 0) {
        posix_spawn_file_actions_adddup2(&actions, input, 0);
    } else {
        posix_spawn_file_actions_addopen(&actions, 0, "/dev/null", O_RDONLY, 0);
    }
    if (output >= 0) {
        posix_spawn_file_actions_adddup2(&actions, output, 1);
    } else {
        posix_spawn_file_actions_addopen(&actions, 1, "/dev/null", O_WRONLY, 0);
    }
    if (command.errors == Command::Errors::together) {
        // Must follow the action for 1, since it copies whatever 1 is at that moment.
        posix_spawn_file_actions_adddup2(&actions, 1, 2);
    } else {
        posix_spawn_file_actions_addopen(&actions, 2, "/dev/null", O_WRONLY, 0);
    }
    // The number made by dup2 stays open in the new program, while the copy behind it closes.
    for (size_t i = 0; i < files.size(); ++i)
        posix_spawn_file_actions_adddup2(&actions, files[i].fd, 3 + int(i));
    posix_spawn_file_actions_addclosefrom_np(&actions, firstFree);
    auto folder = command.folder.isEmpty() ? QByteArray("/") : QFile::encodeName(command.folder);
    posix_spawn_file_actions_addchdir_np(&actions, folder);

    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes,
                             POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK);
    sigset_t signals;
    sigfillset(&signals);
    // Ignored and blocked signals would otherwise be passed on to the program, which might then
    // not react to a request to end.
    posix_spawnattr_setsigdefault(&attributes, &signals);
    sigemptyset(&signals);
    posix_spawnattr_setsigmask(&attributes, &signals);

    CStrings arguments, environment;
    arguments.add(QFile::encodeName(command.program));
    for (const auto& argument : command.arguments) arguments.add(argument.toUtf8());
    if (command.environment) {
        for (const auto& [name, value] : *command.environment) environment.add((name + "=" + value).toUtf8());
    }
    int pid = 0;
    int problem = ::posix_spawn(&pid, QFile::encodeName(command.program), &actions, &attributes,
                                arguments.data(), command.environment ? environment.data() : environ);
    posix_spawn_file_actions_destroy(&actions);
    posix_spawnattr_destroy(&attributes);
    // posix_spawn returns its error number instead of setting errno.
    if (problem != 0) throw Error::fromErrno("Could not start " + command.program, problem);
    return pid;
}

} // namespace orvane
