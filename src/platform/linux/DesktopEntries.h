// The apps that are installed for this person, from their desktop files, and which of them opens what. Main
// thread.
#pragma once

#include "platform/Apps.h"

#include <QDateTime>

#include <map>

namespace orvane {

struct DesktopEntry {
    InstalledApp app;
    QString command;
    // The executable by which its process is known; empty when other apps run the same one.
    QString program;
    // Its window is that of a terminal.
    bool runsInTerminal = false;
    QString folder;
    // The class of its windows, where it says so.
    QString windowClass;
    std::vector<QString> types;

    // The program and its arguments, with the address where the app takes one. Empty when the line is
    // damaged.
    std::vector<QString> commandLine(const QUrl& address = {}) const;
};

class DesktopEntries {
public:
    // The person's own folder first, then those of the system; only apps that a menu would show. What was given
    // before is void when an app was installed or removed since.
    const std::vector<DesktopEntry>& all();
    // Nothing when no app fits.
    const DesktopEntry* withId(const QString& id);
    const DesktopEntry* forWindow(const QString& windowClass);
    const DesktopEntry* forProgram(const QString& executable);
    // "Letter — LibreOffice Writer"
    const DesktopEntry* forTitle(const QString& title);
    // For a scheme ("x-scheme-handler/https") or a kind of file, the person's choice first.
    std::vector<const DesktopEntry*> forType(const QString& type);

private:
    const DesktopEntry* find(const QString& id) const;

    std::vector<DesktopEntry> m_all;
    // The folders' times when they were read: installing and removing an app changes them.
    std::vector<QDateTime> m_read;
};

} // namespace orvane
