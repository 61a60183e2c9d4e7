// A real desktop for one test program: an X server without a screen, a window manager, a session bus that also serves as
// the system's, a silent sound output, and an empty home. Create it before anything uses them. It ends with this object.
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

    // Starts a program that ends with this desktop.
    QProcess& start(const QString& program, const QStringList& arguments);
    // Runs a program to its end and returns its output.
    QString run(const QString& program, const QStringList& arguments);

private:
    QString firstLine(QProcess& process);

    TemporaryFolder m_folder;
    std::vector<std::unique_ptr<QProcess>> m_processes;
};

} // namespace orvane
