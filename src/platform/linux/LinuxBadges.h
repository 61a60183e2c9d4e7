// The numbers on the icons of docks and task bars, as apps announce them on the session bus.
#pragma once

#include "platform/Apps.h"
#include "platform/Badges.h"

#include <QObject>
#include <QVariantMap>

namespace orvane {

class LinuxBadges : public QObject, public Badges {
    Q_OBJECT

public:
    explicit LinuxBadges(const Apps& apps);

    std::map<QString, int> all() const override;

private Q_SLOTS:
    void update(const QString& app, const QVariantMap& changes);

private:
    struct Badge {
        int count = 0;
        bool isVisible = false;
    };

    const Apps& m_apps;
    // By the app's desktop file.
    std::map<QString, Badge> m_byId;
};

} // namespace orvane
