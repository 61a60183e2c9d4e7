#include "platform/linux/BubblewrapSandbox.h"

#include "base/Files.h"

#include <QFileInfo>

#include <algorithm>
#include <map>
#include <set>

#include <linux/audit.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/mman.h>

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

// A filter against the system calls for the kernel's keyrings, which hold keys of the person's session. Their numbers are
// consecutive on every processor.
QByteArray forbiddenCalls() {
#if defined(__x86_64__)
    constexpr quint32 first = 248, ownKind = AUDIT_ARCH_X86_64, firstOfOlder = 286;
#else
    constexpr quint32 first = 217, ownKind = AUDIT_ARCH_AARCH64, firstOfOlder = 309;
#endif
    constexpr quint32 kind = offsetof(seccomp_data, arch), call = offsetof(seccomp_data, nr);
    // Calls of the x32 kind have one more bit.
    constexpr quint32 withoutMark = 0xbfffffff;
    const sock_filter steps[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, kind),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, ownKind, 0, 5),
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, call),
        BPF_STMT(BPF_ALU | BPF_AND | BPF_K, withoutMark),
        BPF_JUMP(BPF_JMP | BPF_JGE | BPF_K, first, 0, 5),
        BPF_JUMP(BPF_JMP | BPF_JGT | BPF_K, first + 2, 4, 0),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | ENOSYS),
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, call),
        BPF_JUMP(BPF_JMP | BPF_JGE | BPF_K, firstOfOlder, 0, 1),
        BPF_JUMP(BPF_JMP | BPF_JGT | BPF_K, firstOfOlder + 2, 0, 1),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | ENOSYS),
    };
    return {reinterpret_cast<const char*>(steps), sizeof steps};
}

// The arguments of bubblewrap. It starts with an empty disk, and later mounts cover earlier ones.
class Arguments {
public:
    template <class... Texts>
    void add(Texts... texts) {
        (m_all.push_back(texts), ...);
    }

    // Shows the path inside the sandbox, if it exists. The folders above can be passed through, but not listed.
    void show(const QString& path, const char* how) {
        // An open file stays the same, even if another one replaces it at its path.
        auto file = std::make_shared<Descriptor>(Files::hold(path));
        if (file->fd < 0) return;
        if (!isInsideOneOf(path, m_shown)) {
            for (qsizetype end = path.indexOf('/', 1); end > 0; end = path.indexOf('/', end + 1))
                add("--perms", "0111", "--dir", path.first(end));
        }
        add(how, handOver(std::move(file)), path);
        m_shown.push_back(path);
    }

    // Puts the bytes into a file, and returns its descriptor's number in bubblewrap.
    QString hold(const QByteArray& bytes) {
        auto file = std::make_shared<Descriptor>(::memfd_create("orvane", MFD_CLOEXEC));
        bool isHeld = ::write(file->fd, bytes.data(), size_t(bytes.size())) == bytes.size()
                      && ::lseek(file->fd, 0, SEEK_SET) == 0;
        if (!isHeld) throw Error::fromErrno("Could not prepare the sandbox");
        return handOver(std::move(file));
    }

    // Covers the path with an empty folder in memory. `rights` is written as for chmod.
    void addEmpty(const QString& path, const QString& rights, qint64 size = 4096) {
        add("--size", QString::number(size), "--perms", rights, "--tmpfs", path);
    }

    void close(const QString& path) {
        QFileInfo info(path);
        if (info.isDir()) {
            addEmpty(path, "0000");
            add("--remount-ro", path);
        } else if (info.exists()) {
            // Devices cannot be opened there, so this gives "permission denied".
            add("--ro-bind", "/dev/null", path);
        }
    }

    // Whether anything at the path or below it is visible.
    bool shows(const QString& path) const {
        return isInsideOneOf(path, m_shown)
               || std::ranges::any_of(m_shown, [&](const QString& shown) { return isInside(shown, path); });
    }

    std::vector<QString> take() { return std::move(m_all); }
    std::vector<std::shared_ptr<const Descriptor>> takeFiles() { return std::move(m_files); }

private:
    QString handOver(std::shared_ptr<const Descriptor> file) {
        m_files.push_back(std::move(file));
        return QString::number(2 + m_files.size());
    }

    std::vector<QString> m_all;
    std::vector<std::shared_ptr<const Descriptor>> m_files;
    std::vector<QString> m_shown;
};

Command sandboxed(Command command, const SandboxRules& rules) {
    Arguments all;
    all.add("--unshare-user", "--unshare-ipc", "--unshare-pid", "--unshare-uts", "--unshare-cgroup-try");
    if (!rules.nests) all.add("--disable-userns");
    if (!rules.network) all.add("--unshare-net");
    all.add("--cap-drop", "ALL", "--new-session", "--die-with-parent");
    all.add("--seccomp", all.hold(forbiddenCalls()));

    // Sorted: a folder comes before its contents.
    std::map<QString, const char*> open;
    if (!isOfTheSystem(command.program)) open[command.program] = "--ro-bind-fd";
    for (const auto& path : rules.readable) open[path] = "--ro-bind-fd";
    for (const auto& path : rules.writable) open[path] = "--bind-fd";
    if (!open.contains("/")) {
        for (const auto& folder : systemFolders) all.add("--ro-bind-try", folder, folder);
    }
    for (const auto& [path, how] : open) all.show(path, how);
    all.add("--dev", "/dev", "--remount-ro", "/dev", "--proc", "/proc");
    // A nested sandbox writes its user ids there.
    if (!rules.nests) all.add("--remount-ro", "/proc");

    for (const auto& path : rules.blocked) {
        if (!isOfTheSystem(path) && all.shows(path)) all.close(path);
    }
    for (const auto& [path, bytes] : rules.replaced) {
        if (all.shows(path) && !isInsideOneOf(path, rules.blocked))
            all.add("--ro-bind-data", all.hold(bytes), path);
    }
    // Sorted: an outer folder comes before an inner one.
    for (const auto& folder : std::set<QString>(rules.scratch.begin(), rules.scratch.end()))
        all.addEmpty(folder, "0700", rules.scratchSize);
    all.add("--remount-ro", "/");

    all.add("--chdir", command.folder.isEmpty() ? "/" : command.folder, "--");
#ifdef __SANITIZE_ADDRESS__
    // With the address sanitizer, our own programs reserve terabytes at their start.
    bool isLimited = isOfTheSystem(command.program);
#else
    constexpr bool isLimited = true;
#endif
    // Set inside the sandbox: outside, the person's other programs would count too.
    all.add(limiter, "--data=" + (isLimited ? QString::number(rules.memory) : "unlimited"),
            "--nproc=" + QString::number(rules.processes), "--core=0", "--", command.program);
    for (const auto& argument : command.arguments) all.add(argument);
    command.program = bubblewrap;
    command.arguments = all.take();
    command.folder.clear();
    command.files = all.takeFiles();
    return command;
}

} // namespace

Task<Ended> BubblewrapSandbox::run(Command command, SandboxRules rules, std::stop_token stop) {
    if (!QFileInfo(bubblewrap).isExecutable())
        throw Error("This computer has no sandbox for commands: bubblewrap is not installed.");
    if (!QFileInfo(command.program).isExecutable()) throw Error("Could not start " + command.program);
    auto inside = sandboxed(std::move(command), rules);
    auto ended = co_await m_processes.run(std::move(inside), stop);
    // An error of bubblewrap itself means that the command never started.
    if (ended.status == 1 && ended.output.startsWith("bwrap: "))
        throw Error("The sandbox for commands does not work here: "
                    + QString::fromUtf8(ended.output.trimmed()));
    co_return ended;
}

} // namespace orvane
