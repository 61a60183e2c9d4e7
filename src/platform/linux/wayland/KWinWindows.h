// The windows of a KDE session, as its window manager tells them: it runs small scripts for programs of the person.
#pragma once

#include "base/Task.h"
#include "platform/linux/wayland/WaylandWindows.h"

namespace orvane {

class KWinWindows : public WaylandWindows {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "com.orvane.os.Windows")

public:
    KWinWindows();
    ~KWinWindows() override;

    void request(const QString& what, xcb_window_t window) override;

public Q_SLOTS:
    // Called by the script, whenever something changes.
    Q_SCRIPTABLE void tell(const QString& windows);

private:
    const XServer m_server;

    // One after the other: each takes the place of the last of its name.
    static Task<> run(QString name, QString script);
};

} // namespace orvane
