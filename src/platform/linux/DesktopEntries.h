// The person's installed apps, read from desktop files, and which app opens what. Main thread.
#pragma once

#include "platform/Apps.h"

#include <QDateTime>

#include <map>

namespace orvane {

struct DesktopEntry {
    InstalledApp app;
    QString command;
    // The executable that identifies the app's process; empty when other apps run the same one.
    QString program;
    bool runsInTerminal = false;
    QString folder;
    // The class of the app's windows, if the desktop file names it.
    QString windowClass;
    std::vector<QString> types;

    // The program and its arguments, with the address if the app takes one. Empty when the command is malformed.
    std::vector<QString> commandLine(const QUrl& address = {}) const;
};

class DesktopEntries {
public:
    // The person's own folder first, then those of the system; only apps that a menu would show. Earlier results become
    // invalid when an app was installed or removed since.
    const std::vector<DesktopEntry>& all();
    const DesktopEntry* withId(const QString& id);
    const DesktopEntry* forWindow(const QString& windowClass);
    const DesktopEntry* forProgram(const QString& executable);
    // "Letter — LibreOffice Writer"
    const DesktopEntry* forTitle(const QString& title);
    // The apps for a scheme ("x-scheme-handler/https") or a file type, the person's choice first.
    std::vector<const DesktopEntry*> forType(const QString& type);

private:
    const DesktopEntry* find(const QString& id) const;

    std::vector<DesktopEntry> m_all;
    // The folders' modification times: installing and removing an app changes them.
    std::vector<QDateTime> m_read;
};

} // namespace orvane
