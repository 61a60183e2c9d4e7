// Keys that a Wayland session brings to Orvane, in whatever way its desktop does that. They are the person's to change, in the
// desktop's own settings, which show what each is for.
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

    // It may be told again and again while the key is held.
    void goesDown(const QString& name);
    void comesUp(const QString& name);

    // By the name that desktops have for the key: "CTRL+ALT+space".
    std::map<QString, Owner> m_keys;
};

} // namespace orvane
