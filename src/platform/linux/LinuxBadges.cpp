#include "platform/linux/LinuxBadges.h"

#include <QDBusConnection>

namespace orvane {

LinuxBadges::LinuxBadges(const Apps& apps) : m_apps(apps) {
    QDBusConnection::sessionBus().connect("", "", "com.canonical.Unity.LauncherEntry", "Update", this,
                                          SLOT(update(QString, QVariantMap)));
}

// `app` is like "application://thunderbird.desktop", and `changes` holds only new values.
void LinuxBadges::update(const QString& app, const QVariantMap& changes) {
    auto& badge = m_byId[app.section('/', -1).remove(".desktop")];
    badge.count = changes.value("count", badge.count).toInt();
    badge.isVisible = changes.value("count-visible", badge.isVisible).toBool();
    changed.send();
}

// The badge of an app that has ended no longer counts.
std::map<QString, int> LinuxBadges::all() const {
    std::map<QString, int> counts;
    for (const auto& app : m_apps.running()) {
        auto badge = m_byId.find(app.id);
        if (badge != m_byId.end() && badge->second.isVisible && badge->second.count > 0)
            counts[app.name] = badge->second.count;
    }
    return counts;
}

} // namespace orvane
