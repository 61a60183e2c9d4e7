// Global shortcuts through the desktop's portal, which first shows the person the purpose of each.
#pragma once

#include "platform/linux/wayland/Portal.h"
#include "platform/linux/wayland/WaylandHotKeys.h"

#include <QTimer>

namespace orvane {

class PortalHotKeys : public WaylandHotKeys {
    Q_OBJECT

public:
    explicit PortalHotKeys(Portal& portal);

protected:
    bool canTakeKeys() const override;
    void take(const QString&) override { m_binding.start(); }
    void giveBack(const QString&) override { m_binding.start(); }

private Q_SLOTS:
    void activated(const QDBusObjectPath& session, const QString& key);
    void deactivated(const QDBusObjectPath& session, const QString& key);

private:
    Task<> bind();

    Portal& m_portal;
    QString m_session;
    bool m_isBeginning = false;
    // Collects keys that are taken in quick succession, because the desktop asks about all keys at once.
    QTimer m_binding;
};

} // namespace orvane
