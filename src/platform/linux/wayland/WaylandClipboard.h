// The clipboard in a Wayland session of KDE. Writing works through the X server, but X11 apps may read only while they are in
// front: so `wl-paste` reads, where it is installed.
#pragma once

#include "platform/Processes.h"
#include "platform/linux/LinuxClipboard.h"

namespace orvane {

class WaylandClipboard : public LinuxClipboard {
public:
    explicit WaylandClipboard(Processes& processes);

    Task<QString> text() override;
    Task<std::optional<ClipboardForms>> forms() override;

private:
    // Nothing when the content is too large or takes too long.
    using Bytes = std::optional<QByteArray>;
    Task<Bytes> read(QString form);
    Task<Bytes> readText();
    Task<Bytes> run(std::vector<QString> arguments);

    Processes& m_processes;
    const QString m_program;
};

} // namespace orvane
