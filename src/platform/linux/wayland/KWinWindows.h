// The windows of a KDE session, reported by a small script that runs in KDE's window manager.
#pragma once

#include "base/Task.h"
#include "platform/linux/wayland/WaylandWindows.h"

#include <QTimer>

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
    static QString newName();
    static Task<> run(QString name, QString script);
    static void forget(const QString& name);

    const XServer m_server;
    QString m_watching;
    QTimer m_untilTold;
};

} // namespace orvane
