#include "platform/linux/LinuxLoginItem.h"

#include "base/Error.h"
#include "base/Files.h"

#include <QFileInfo>

namespace orvane {

LinuxLoginItem::LinuxLoginItem(QString program, QString folder)
    : m_program(std::move(program)), m_file(folder + "/orvane.desktop") {}

LoginItem::Status LinuxLoginItem::status() const {
    if (!QFileInfo(m_program).isExecutable()) return Status::notFound;
    auto entry = Files::read(m_file);
    // Desktops write one of these lines when the person switches the entry off in their settings.
    if (!entry || entry->contains("Hidden=true") || entry->contains("X-GNOME-Autostart-enabled=false"))
        return Status::off;
    return Status::on;
}

void LinuxLoginItem::set(bool on) {
    if (!on) {
        if (!Files::remove(m_file)) throw Error("Could not remove " + m_file);
        return;
    }
    Files::write(m_file, entry(m_program));
}

QByteArray LinuxLoginItem::entry(const QString& program) {
    auto path = QString(program).replace('\\', "\\\\");
    auto word = QString(path).replace('"', "\\\"").replace('%', "%%");
    // TryExec makes desktops skip the entry once Orvane is removed. StartupWMClass ties its windows to it.
    return ("[Desktop Entry]\nType=Application\nName=Orvane\nTryExec=" + path + "\nExec=\"" + word
            + "\"\nStartupWMClass=Orvane\n")
        .toUtf8();
}

} // namespace orvane
