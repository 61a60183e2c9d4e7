// A real desktop for one test program: an X server without a screen, a window manager, a session bus that also
// stands for the system's, a sound output that nobody hears, and an empty home. Made once, before anything uses
// them; gone with this object.
#pragma once

#include "support/TemporaryFolder.h"

#include <QProcess>

#include <memory>
#include <vector>

namespace orvane {

class RealDesktop {
public:
    RealDesktop();
    ~RealDesktop();

    QString home() const { return m_folder.path("home"); }

    // Starts a program on this desktop; it ends with it.
    QProcess& start(const QString& program, const QStringList& arguments);
    // Runs one to its end and gives its output.
    QString run(const QString& program, const QStringList& arguments);

private:
    QString firstLine(QProcess& process);

    TemporaryFolder m_folder;
    std::vector<std::unique_ptr<QProcess>> m_processes;
};

} // namespace orvane
