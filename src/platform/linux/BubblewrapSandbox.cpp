#include "platform/linux/BubblewrapSandbox.h"

#include <QFileInfo>

#include <algorithm>
#include <map>
#include <set>

namespace orvane {

namespace {

const QString bubblewrap = "/usr/bin/bwrap";
const QString limiter = "/usr/bin/prlimit";

// Without these no program starts.
const std::vector<QString> systemFolders{"/usr",   "/bin",    "/sbin", "/lib", "/lib32",
                                         "/lib64", "/libx32", "/etc",  "/sys"};

bool isInside(const QString& path, const QString& folder) {
    return folder == "/" || (path + "/").startsWith(folder + "/");
}

template <class Paths>
bool isInsideOneOf(const QString& path, const Paths& folders) {
    return std::ranges::any_of(folders, [&](const QString& folder) { return isInside(path, folder); });
}

bool isOfTheSystem(const QString& path) {
    return isInsideOneOf(path, systemFolders) || isInside(path, "/dev") || isInside(path, "/proc");
}

// The words by which bubblewrap is told what to do. It starts with an empty disk, and later mounts lie over earlier
// ones.
class Arguments {
public:
    template <class... Texts>
    void add(Texts... texts) {
        (m_all.push_back(texts), ...);
    }

    // Shows what lies there. The folders above can be passed through, but not listed.
    void show(const QString& path, const char* how) {
        if (!isInsideOneOf(path, m_shown)) {
            for (qsizetype end = path.indexOf('/', 1); end > 0; end = path.indexOf('/', end + 1))
                add("--perms", "0111", "--dir", path.first(end));
        }
        add(how, path, path);
        m_shown.push_back(path);
    }

    // An empty folder in memory, in place of what is there. `rights` as chmod writes them.
    void addEmpty(const QString& path, const QString& rights, qint64 size = 4096) {
        add("--size", QString::number(size), "--perms", rights, "--tmpfs", path);
    }

    void close(const QString& path) {
        QFileInfo info(path);
        if (info.isDir()) {
            addEmpty(path, "0000");
            add("--remount-ro", path);
        } else if (info.exists()) {
            // A device cannot be opened where none may be: "permission denied".
            add("--ro-bind", "/dev/null", path);
        }
    }

    // Whether anything can be seen at the path, or below it.
    bool shows(const QString& path) const {
        return isInsideOneOf(path, m_shown)
               || std::ranges::any_of(m_shown, [&](const QString& shown) { return isInside(shown, path); });
    }

    std::vector<QString> take() { return std::move(m_all); }

private:
    std::vector<QString> m_all;
    std::vector<QString> m_shown;
};

std::vector<QString> arguments(const Command& command, const SandboxRules& rules) {
    Arguments all;
    all.add("--unshare-user", "--unshare-ipc", "--unshare-pid", "--unshare-uts", "--unshare-cgroup-try");
    if (!rules.nests) all.add("--disable-userns");
    if (!rules.network) all.add("--unshare-net");
    all.add("--cap-drop", "ALL", "--new-session", "--die-with-parent");

    // A folder comes before what lies in it.
    std::map<QString, const char*> open;
    if (!isOfTheSystem(command.program)) open[command.program] = "--ro-bind";
    for (const auto& path : rules.readable) open[path] = "--ro-bind-try";
    for (const auto& path : rules.writable) open[path] = "--bind-try";
    if (!open.contains("/")) {
        for (const auto& folder : systemFolders) all.add("--ro-bind-try", folder, folder);
    }
    for (const auto& [path, how] : open) {
        if (QFileInfo::exists(path)) all.show(path, how);
    }
    all.add("--dev", "/dev", "--remount-ro", "/dev", "--proc", "/proc");
    // A sandbox inside this one writes there who is who in it.
    if (!rules.nests) all.add("--remount-ro", "/proc");

    for (const auto& path : rules.blocked) {
        if (!isOfTheSystem(path) && all.shows(path)) all.close(path);
    }
    // One that lies in another comes after it.
    for (const auto& folder : std::set<QString>(rules.scratch.begin(), rules.scratch.end()))
        all.addEmpty(folder, "0700", rules.scratchSize);
    all.add("--remount-ro", "/");

    all.add("--chdir", command.folder.isEmpty() ? "/" : command.folder, "--");
    // Counted from inside: outside, the person's other programs would count too.
    all.add(limiter, "--data=" + QString::number(rules.memory), "--nproc=" + QString::number(rules.processes),
            "--core=0", "--", command.program);
    for (const auto& argument : command.arguments) all.add(argument);
    return all.take();
}

// The rules were made for what lay there a moment ago.
void checkForLinks(const std::vector<QString>& paths) {
    for (const auto& path : paths) {
        auto now = QFileInfo(path).canonicalFilePath();
        if (!now.isEmpty() && now != path)
            throw Error(path + " is another file now than the one that was asked for.");
    }
}

} // namespace

Task<Ended> BubblewrapSandbox::run(Command command, SandboxRules rules, std::stop_token stop) {
    if (!QFileInfo(bubblewrap).isExecutable())
        throw Error("This computer has no sandbox for commands: bubblewrap is not installed.");
    if (!QFileInfo(command.program).isExecutable()) throw Error("Could not start " + command.program);
    checkForLinks(rules.readable);
    checkForLinks(rules.writable);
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
