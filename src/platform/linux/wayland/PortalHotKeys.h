// Keys that a Wayland session brings to Orvane. Once it has shown the person what each is for, they are theirs to change, in the
// desktop's own settings.
#pragma once

#include "platform/HotKeys.h"
#include "platform/linux/wayland/Portal.h"

#include <QTimer>

#include <map>

namespace orvane {

class PortalHotKeys : public QObject, public HotKeys {
    Q_OBJECT

public:
    explicit PortalHotKeys(Portal& portal);

    Subscription grab(QKeyCombination key, const QString& purpose, std::function<void()> pressed,
                      std::function<void()> released) override;

private Q_SLOTS:
    void activated(const QDBusObjectPath& session, const QString& key);
    void deactivated(const QDBusObjectPath& session, const QString& key);

private:
    struct Owner {
        QString purpose;
        std::function<void()> pressed, released;
        bool isDown = false;
    };
    Task<> bind();

    Portal& m_portal;
    // By the name that the desktop has for the key: "CTRL+ALT+space".
    std::map<QString, Owner> m_keys;
    QString m_session;
    // The desktop asks about all keys at once, so those that are taken one after the other wait for each other.
    QTimer m_binding;
};

} // namespace orvane
