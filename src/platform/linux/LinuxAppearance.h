// The desktop's settings, as its portal hands them to apps.
#pragma once

#include "platform/Appearance.h"

#include <QDBusServiceWatcher>
#include <QDBusVariant>
#include <QObject>

namespace orvane {

class LinuxAppearance : public QObject, public Appearance {
    Q_OBJECT

public:
    LinuxAppearance();

private Q_SLOTS:
    void apply(const QString& group, const QString& key, const QDBusVariant& value);

private:
    void askAll();

    QDBusServiceWatcher m_portal;
    uint m_scheme = 0;
    bool m_hasDarkTheme = false;
};

} // namespace orvane
