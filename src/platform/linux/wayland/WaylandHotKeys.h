// Global shortcuts in a Wayland session, in the way that its desktop offers. The person can change them in the desktop's
// settings, which show the purpose of each.
#pragma once

#include "platform/HotKeys.h"

#include <QObject>
#include <QString>

#include <map>

namespace orvane {

class WaylandHotKeys : public QObject, public HotKeys {
    Q_OBJECT

public:
    Subscription grab(QKeyCombination key, const QString& purpose, std::function<void()> pressed,
                      std::function<void()> released) override;

protected:
    struct Owner {
        QKeyCombination key;
        QString purpose;
        std::function<void()> pressed, released;
        bool isDown = false;
    };
    virtual bool canTakeKeys() const { return true; }
    virtual void take(const QString& name) = 0;
    virtual void giveBack(const QString& name) = 0;

    // May be called repeatedly while the key is held.
    void goesDown(const QString& name);
    void comesUp(const QString& name);

    // By the desktop's name for the key: "CTRL+ALT+space".
    std::map<QString, Owner> m_keys;
};

} // namespace orvane
