#include "platform/linux/BubblewrapSandbox.h"

#include <QFileInfo>

#include <algorithm>
#include <set>

namespace orvane {

namespace {

const QString bubblewrap = "/usr/bin/bwrap";

// Where programs leave their sockets and temporary files.
const std::vector<QString> sharedPlaces{"/run", "/tmp", "/var/tmp"};

// Without these no program starts.
bool isOfTheSystem(const QString& path) {
    static const std::set<QString> places{"usr",   "bin", "sbin", "lib",  "lib32",
                                          "lib64", "etc", "dev",  "proc", "sys"};
    return places.contains(path.section('/', 1, 1));
}

bool isInside(const QString& path, const QString& folder) { return (path + "/").startsWith(folder + "/"); }

// In the closed home folder, apart from all that was opened there.
bool isHidden(const QString& path, const SandboxRules& rules) {
    auto touches = [&](const QString& open) { return isInside(path, open) || isInside(open, path); };
    return !rules.home.isEmpty() && isInside(path, rules.home)
           && std::ranges::none_of(rules.readable, touches) && std::ranges::none_of(rules.writable, touches);
}

class Arguments {
public:
    template <class... Texts>
    void add(Texts... texts) {
        (m_all.push_back(texts), ...);
    }

    // An empty folder in memory, in place of what is there. `rights` as chmod writes them.
    void addEmpty(const QString& path, const QString& rights, qint64 size = 4096) {
        add("--size", QString::number(size), "--perms", rights, "--tmpfs", path);
    }

    // A place that can be passed through but neither listed nor, once `seal` was called, written to.
    void close(const QString& path) {
        addEmpty(path, "0111");
        m_closed.push_back(path);
    }
    void seal() {
        for (const auto& path : m_closed) add("--remount-ro", path);
    }

    std::vector<QString> take() { return std::move(m_all); }

private:
    std::vector<QString> m_all;
    std::vector<QString> m_closed;
};

// Later mounts lie over earlier ones, so the order is the order of the rules: closed, opened, blocked.
std::vector<QString> arguments(const Command& command, const SandboxRules& rules) {
    Arguments all;
    all.add("--unshare-user", "--disable-userns", "--unshare-ipc", "--unshare-pid", "--unshare-uts",
            "--unshare-cgroup-try");
    if (!rules.network) all.add("--unshare-net");
    all.add("--cap-drop", "ALL", "--new-session", "--die-with-parent");

    all.add("--ro-bind", "/", "/", "--dev", "/dev", "--remount-ro", "/dev", "--proc", "/proc", "--remount-ro",
            "/proc");
    auto contains = [](const auto& paths, const QString& path) {
        return std::ranges::count(paths, path) > 0;
    };
    for (const auto& place : sharedPlaces) {
        if (contains(rules.scratch, place)) {
            all.addEmpty(place, "0700", rules.scratchSize);
        } else if (QFileInfo(place).isDir()) {
            all.close(place);
        }
    }
    if (QFileInfo(rules.home).isDir()) all.close(rules.home);
    for (const auto& path : rules.readable) all.add("--ro-bind-try", path, path);
    for (const auto& path : rules.writable) all.add("--bind-try", path, path);
    for (const auto& path : rules.unchanged) all.add("--ro-bind-try", path, path);
    for (const auto& path : rules.blocked) {
        if (isOfTheSystem(path) || isHidden(path, rules)) continue;
        QFileInfo info(path);
        if (info.isDir()) {
            all.addEmpty(path, "0000");
            all.add("--remount-ro", path);
        } else if (info.exists()) {
            // A device cannot be opened where none may be: "permission denied".
            all.add("--ro-bind", "/dev/null", path);
        }
    }
    // One that lies in another comes after it.
    std::set<QString> scratch(rules.scratch.begin(), rules.scratch.end());
    for (const auto& folder : scratch) {
        if (!contains(sharedPlaces, folder)) all.addEmpty(folder, "0700", rules.scratchSize);
    }
    all.seal();

    all.add("--chdir", command.folder.isEmpty() ? "/" : command.folder, "--", command.program);
    for (const auto& argument : command.arguments) all.add(argument);
    return all.take();
}

} // namespace

Task<Ended> BubblewrapSandbox::run(Command command, SandboxRules rules, std::stop_token stop) {
    if (!QFileInfo(bubblewrap).isExecutable())
        throw Error("This computer has no sandbox for commands: bubblewrap is not installed.");
    command.arguments = arguments(command, rules);
    command.program = bubblewrap;
    command.folder.clear();
    auto ended = co_await m_processes.run(std::move(command), stop);
    // Its own complaint means that the command was never started.
    if (ended.status == 1 && ended.output.startsWith("bwrap: "))
        throw Error("The sandbox for commands does not work here: "
                    + QString::fromUtf8(ended.output.trimmed()));
    co_return ended;
}

} // namespace orvane
