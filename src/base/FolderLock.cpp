/*
 * Holds an exclusive `flock` on a file in the folder for as long as its descriptor stays open.
 */
#include "base/FolderLock.h"

#include "base/Files.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QThread>

#include <fcntl.h>
#include <sys/file.h>

namespace orvane {

FolderLock::FolderLock(const QString& folder, std::chrono::milliseconds patience) {
    try {
        Files::makeFolder(folder);
    } catch (const Error&) {
        // The first write there reports the error.
        return;
    }
    m_file = ::open(QFile::encodeName(folder + "/.lock"), O_RDWR | O_CREAT | O_CLOEXEC, Files::ownerOnly);
    QDeadlineTimer end(patience);
    // Only EWOULDBLOCK means that somebody else has the lock; other failures end the loop without
    // one. With no patience, one try decides.
    while (::flock(m_file.fd, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
        if (end.hasExpired()) throw FolderInUse("Another process uses " + folder);
        QThread::msleep(50);
    }
}

} // namespace orvane
