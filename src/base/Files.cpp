/*
 * Replaces files in one step, so that a reader finds either the old bytes or the new ones. `write`
 * and `writeForPerson` both go through `put`, which fills and flushes a temporary file before that
 * takes the target's name; `replace` does the last step when a stamp was given. The bytes must
 * reach the disk before the rename, and the folder after it. One mutex guards the temporary names
 * within this process. `appendLine` instead works on the file itself and cuts it back on failure.
 */
#include "base/Files.h"

#include "base/Descriptor.h"
#include "base/Error.h"

#include <QDebug>
#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <mutex>

#include <cstdio>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace orvane::Files {

namespace {

void writeAll(int fd, QByteArrayView bytes, const QString& path) {
    while (!bytes.isEmpty()) {
        auto written = ::write(fd, bytes.data(), size_t(bytes.size()));
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) throw Error::fromErrno("Could not write " + path);
        bytes = bytes.sliced(written);
    }
}

// The temporary file lies beside its target and always has the same name, so the next write removes what a crash left.
// Names have at most 255 bytes, and some come close.
QByteArray temporaryName(const QString& path) {
    auto name = path.section('/', -1), folder = path.chopped(name.size());
    while (QFile::encodeName(name).size() > 240) name.chop(1);
    // At most 240 bytes of the name, a dot and the 11 bytes of the ending make 252.
    return QFile::encodeName(folder + "." + name + ".orvane-tmp");
}

Error changed() { return Error("it was changed or replaced since the person was asked, and stays as it is"); }

struct stat statusOf(const QByteArray& path) {
    // Zeros mean that nothing is there, since the mode of an existing file has type bits.
    struct stat status {};
    if (::lstat(path, &status) != 0) status = {};
    return status;
}

// Swaps the two names, so that nothing is lost if the file is not the one that was seen. Some file systems cannot swap.
void replace(const QByteArray& name, const QByteArray& path, const QString& seen) {
    // Taken before the stamp is compared, so that a later change shows either in the stamp or
    // after the swap.
    auto before = statusOf(path);
    if (stamp(QFile::decodeName(path)) != seen) throw changed();
    // An empty `seen` means that there was no file: one that has appeared gives EEXIST. Otherwise,
    // one that has vanished gives ENOENT.
    unsigned how = seen.isEmpty() ? RENAME_NOREPLACE : RENAME_EXCHANGE;
    if (::renameat2(AT_FDCWD, name, AT_FDCWD, path, how) != 0) {
        if (errno == EEXIST || errno == ENOENT) throw changed();
        // EINVAL means that the flag is not supported. The plain rename leaves nothing under
        // `name` to compare.
        if (errno != EINVAL || ::rename(name, path) != 0)
            throw Error::fromErrno("Could not replace " + QFile::decodeName(path));
        return;
    }
    if (seen.isEmpty()) return;
    // `name` now holds the former file. Its change time is not compared, because the swap itself
    // may set it.
    auto old = statusOf(name);
    bool isSame = old.st_ino == before.st_ino && old.st_size == before.st_size
                  && old.st_mtim.tv_sec == before.st_mtim.tv_sec
                  && old.st_mtim.tv_nsec == before.st_mtim.tv_nsec;
    if (!isSame) ::renameat2(AT_FDCWD, name, AT_FDCWD, path, RENAME_EXCHANGE);
    ::unlink(name);
    if (!isSame) throw changed();
}

// Makes sure that the disk also has the file's new name.
void flushFolder(const QString& path) {
    Descriptor folder(
        ::open(QFile::encodeName(QFileInfo(path).absolutePath()), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    // A failure is not thrown: the new file is already in place, while an Error promises that the
    // old one is.
    if (folder.fd >= 0) ::fsync(folder.fd);
}

} // namespace

std::optional<QByteArray> read(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return {};
    auto bytes = file.readAll();
    // After a failed read, `bytes` may hold only a part, which must not pass for the whole file.
    if (file.error() != QFile::NoError) return {};
    return bytes;
}

std::optional<QByteArray> readOwn(const QString& path) {
    ::unlink(temporaryName(path));
    auto bytes = read(path);
    if (!bytes && QFileInfo::exists(path)) setAside(path);
    return bytes;
}

// `seen`: see writeForPerson.
static void put(const QString& path, const QByteArray& bytes, int rights,
                const std::optional<QString>& seen) {
    auto folder = QFileInfo(path).absolutePath();
    makeFolder(folder);
    auto name = temporaryName(path);
    // Two writers of one file share its temporary name.
    static std::mutex naming;
    // A nameless file is filled and flushed without the lock, so that only its naming waits for
    // others. The fallback holds the lock from creation on.
    std::unique_lock lock(naming, std::defer_lock);
    auto takeName = [&] {
        lock.lock();
        ::unlink(name);
    };
    // The file has no name until it is whole, so a crash leaves no half file. Some file systems cannot do that.
    Descriptor file(::open(QFile::encodeName(folder), O_TMPFILE | O_WRONLY | O_CLOEXEC, rights));
    bool isNameless = file.fd >= 0;
    if (!isNameless) {
        takeName();
        file = ::open(name, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, rights);
    }
    if (file.fd < 0) throw Error::fromErrno("Could not create " + path);
    try {
        writeAll(file.fd, bytes, path);
        if (::fsync(file.fd) != 0) throw Error::fromErrno("Could not write " + path);
        if (isNameless) {
            takeName();
            // This gives the nameless file its name. `linkat` does not overwrite, so `takeName`
            // has to clear the name first.
            auto self = "/proc/self/fd/" + QByteArray::number(file.fd);
            if (::linkat(AT_FDCWD, self, AT_FDCWD, name, AT_SYMLINK_FOLLOW) != 0)
                throw Error::fromErrno("Could not create " + path);
        }
        if (seen) {
            replace(name, QFile::encodeName(path), *seen);
        } else if (::rename(name, QFile::encodeName(path)) != 0) {
            throw Error::fromErrno("Could not replace " + path);
        }
    } catch (...) {
        // Without the lock, the name may belong to another thread's write.
        if (lock) ::unlink(name);
        throw;
    }
    flushFolder(path);
}

void write(const QString& path, const QByteArray& bytes, int rights) { put(path, bytes, rights, {}); }

QString stamp(const QString& path) {
    auto now = statusOf(QFile::encodeName(path));
    if (now.st_mode == 0) return {};
    // The time of the last change of any kind, which nobody can set back.
    auto stamp = QString("%1:%2:%3:%4.%5")
                     .arg(quint64(now.st_dev))
                     .arg(quint64(now.st_ino))
                     .arg(now.st_size)
                     .arg(now.st_ctim.tv_sec)
                     .arg(now.st_ctim.tv_nsec);
    // A link's stamp is its own, a blank and its target's. A link to nothing has only its own.
    bool isLink = S_ISLNK(now.st_mode) && QFileInfo::exists(path);
    return isLink ? stamp + " " + Files::stamp(QFileInfo(path).canonicalFilePath()) : stamp;
}

Descriptor hold(const QString& path) {
    Descriptor held(::open(QFile::encodeName(path), O_PATH | O_CLOEXEC));
    // The system reports the real path of what was opened, which differs from `path` if a link was
    // followed.
    if (held.fd >= 0 && QFile::symLinkTarget(pathOf(held)) != path)
        throw Error(path + " leads elsewhere now than when it was asked for.");
    return held;
}

QString pathOf(const Descriptor& held) { return "/proc/self/fd/" + QString::number(held.fd); }

void writeForPerson(const QString& path, const QByteArray& bytes, const QString& seen) {
    auto folder = path.section('/', 0, -2), name = path.section('/', -1);
    QDir().mkpath(folder);
    try {
        auto held = hold(folder);
        // If the folder could not be opened, `put` tries the plain path and reports why it fails.
        auto place = held.fd < 0 ? path : pathOf(held) + "/" + name;
        auto existing = statusOf(QFile::encodeName(place));
        // A swap would also exchange a folder for the new file, so this must come before `put`.
        if (S_ISDIR(existing.st_mode)) throw Error::fromErrno(path, EISDIR);
        put(place, bytes, existing.st_mode == 0 ? 0666 : int(existing.st_mode & 0777), seen);
    } catch (const Error& error) {
        // Messages from `put` can name the `/proc` path, so only the part after the last ": " is
        // kept.
        throw Error("Could not write " + path + ": " + error.description.section(": ", -1));
    }
}

void appendLine(const QString& path, const QByteArray& line, Flush flush, int rights) {
    makeFolder(QFileInfo(path).absolutePath());
    Descriptor file(::open(QFile::encodeName(path), O_RDWR | O_CREAT | O_APPEND | O_CLOEXEC, rights));
    if (file.fd < 0) throw Error::fromErrno("Could not open " + path);
    auto end = ::lseek(file.fd, 0, SEEK_END);
    // An empty file counts as ending in a line feed. A file with "abc" and the line "x" becomes
    // "abc", "x", each with a line feed.
    char last = '\n';
    if (end > 0 && ::pread(file.fd, &last, 1, end - 1) != 1) throw Error::fromErrno("Could not read " + path);
    try {
        writeAll(file.fd, (last == '\n' ? QByteArray() : QByteArray("\n")) + line + '\n', path);
        if (flush == Flush::yes && ::fdatasync(file.fd) != 0)
            throw Error::fromErrno("Could not write " + path);
    } catch (...) {
        [[maybe_unused]] int cutBack = ::ftruncate(file.fd, end);
        throw;
    }
    // Only a file that was empty may be new, with a name that the disk lacks.
    if (flush == Flush::yes && end == 0) flushFolder(path);
}

void makeFolder(const QString& path) {
    if (QFileInfo(path).isDir()) return;
    auto parent = QFileInfo(path).absolutePath();
    if (parent != path) makeFolder(parent);
    if (::mkdir(QFile::encodeName(path), 0700) == 0) return;
    // Saved at once, because the check below may change `errno`.
    int reason = errno;
    // Another process may just have made it. A link to a missing disk is no folder.
    if (!QFileInfo(path).isDir()) throw Error::fromErrno("Could not create the folder " + path, reason);
}

bool makePrivate(const QString& path) {
    auto name = QFile::encodeName(path);
    ::mkdir(name, 0700);
    // `lstat` does not follow a link, so a link fails the folder test. Rights of 0755 pass, 0775
    // do not.
    struct stat folder {};
    return ::lstat(name, &folder) == 0 && S_ISDIR(folder.st_mode) && folder.st_uid == ::getuid()
           && (folder.st_mode & 0022) == 0;
}

QString setAside(const QString& path) {
    auto aside = path + ".damaged";
    for (int number = 2; QFileInfo::exists(aside); ++number)
        aside = path + ".damaged-" + QString::number(number);
    bool moved = QFile::rename(path, aside);
    qWarning().noquote() << (moved ? "Damaged file set aside:" : "Damaged file could not be set aside:")
                         << aside;
    return aside;
}

bool removeSetAside(const QString& path) {
    QFileInfo file(path);
    bool isGone = true;
    // `&=` still calls `remove` for the remaining copies after one has failed.
    for (const auto& name : file.dir().entryList({file.fileName() + ".damaged*"}, QDir::AllEntries))
        isGone &= remove(file.dir().filePath(name));
    return isGone;
}

bool remove(const QString& path) {
    QFileInfo info(path);
    if (info.isDir() && !info.isSymLink()) return QDir(path).removeRecursively();
    ::unlink(temporaryName(path));
    // A file that was missing from the start also counts as removed. `exists` is false for a link
    // to nothing, hence the second test.
    return QFile::remove(path) || !(info.exists() || info.isSymLink());
}

} // namespace orvane::Files
