/*
 * Names saved files by time and shows them through the desktop's D-Bus file manager interface,
 * with opening the folder as the fallback.
 */
#include "ui/settings/SavedFile.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QFileInfo>
#include <QUrl>

namespace orvane::SavedFile {

// Hyphens replace the colons of the time, which some file systems refuse in names.
QString stamp(const Clock& clock) { return clock.now().toString("yyyy-MM-ddTHH-mm-ssZ"); }

void reveal(const QString& file, Apps& apps) {
    auto call =
        QDBusMessage::createMethodCall("org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
                                       "org.freedesktop.FileManager1", "ShowItems");
    call << QStringList{QUrl::fromLocalFile(file).toString()} << QString();
    // The call does not block. The watcher deletes itself after the answer, and apps must still
    // exist by then.
    auto* answer = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(call));
    auto folder = QUrl::fromLocalFile(QFileInfo(file).path());
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, answer, [answer, folder, &apps] {
        // If the file manager cannot select a file, this opens its folder.
        if (answer->isError()) spawn(apps.open(folder), "Showing a folder");
        answer->deleteLater();
    });
}

} // namespace orvane::SavedFile
