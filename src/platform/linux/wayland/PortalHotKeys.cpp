#include "platform/linux/wayland/PortalHotKeys.h"

#include <QDBusArgument>
#include <QDBusMetaType>
#include <QPointer>

namespace orvane {

static const QString portalName = "GlobalShortcuts";

// The D-Bus form.
struct Shortcut {
    QString name;
    QVariantMap facts;
};

static QDBusArgument& operator<<(QDBusArgument& argument, const Shortcut& shortcut) {
    argument.beginStructure();
    argument << shortcut.name << shortcut.facts;
    argument.endStructure();
    return argument;
}

static const QDBusArgument& operator>>(const QDBusArgument& argument, Shortcut& shortcut) {
    argument.beginStructure();
    argument >> shortcut.name >> shortcut.facts;
    argument.endStructure();
    return argument;
}

PortalHotKeys::PortalHotKeys(Portal& portal) : m_portal(portal) {
    qDBusRegisterMetaType<Shortcut>();
    qDBusRegisterMetaType<QList<Shortcut>>();
    portal.listen(portalName, "Activated", this, SLOT(activated(QDBusObjectPath, QString)));
    portal.listen(portalName, "Deactivated", this, SLOT(deactivated(QDBusObjectPath, QString)));
    // The session may end, and the portals may start long after Orvane.
    connect(&portal, &Portal::closed, this, [this](const QString& session) {
        if (session != m_session) return;
        m_session.clear();
        m_binding.start();
    });
    connect(&portal, &Portal::begun, &m_binding, [this] {
        if (m_session.isEmpty() && !m_isBeginning) m_binding.start();
    });
    m_binding.setSingleShot(true);
    m_binding.setInterval(500);
    connect(&m_binding, &QTimer::timeout, this, [this] { spawn(bind(), "Taking keys"); });
}

bool PortalHotKeys::canTakeKeys() const { return Portal::exists(portalName); }

// Binds all keys anew: a session takes keys only once. The desktop does not ask again about keys that it knows.
Task<> PortalHotKeys::bind() {
    QPointer<PortalHotKeys> self(this);
    // The call that is under way binds all current keys once it has a session.
    if (m_isBeginning) co_return;
    if (auto old = std::exchange(m_session, {}); !old.isEmpty()) m_portal.end(old);
    if (m_keys.empty()) co_return;
    m_isBeginning = true;
    QString session;
    try {
        session = co_await m_portal.begin(portalName);
    } catch (const Error&) {
        // The portal has just ended; `Portal::begun` starts the next attempt.
    }
    if (!self) co_return;
    m_isBeginning = false;
    if (session.isEmpty()) co_return;
    m_session = session;
    QList<Shortcut> all;
    for (const auto& [name, owner] : m_keys)
        all.append({name, {{"description", owner.purpose}, {"preferred_trigger", name}}});
    QVariantList arguments{Portal::session(session), QVariant::fromValue(all), ""};
    try {
        co_await m_portal.request(portalName, "BindShortcuts", arguments);
    } catch (const Error&) {
        // GNOME reports an error, but delivers the keys all the same.
    }
}

void PortalHotKeys::activated(const QDBusObjectPath&, const QString& key) { goesDown(key); }
void PortalHotKeys::deactivated(const QDBusObjectPath&, const QString& key) { comesUp(key); }

} // namespace orvane
