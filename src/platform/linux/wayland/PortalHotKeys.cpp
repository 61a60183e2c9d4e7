#include "platform/linux/wayland/PortalHotKeys.h"

#include "platform/linux/wayland/DesktopKeys.h"

#include <QDBusArgument>
#include <QDBusMetaType>
#include <QPointer>

namespace orvane {

static const QString portalName = "GlobalShortcuts";

// As it travels.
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
    m_binding.setSingleShot(true);
    m_binding.setInterval(500);
    connect(&m_binding, &QTimer::timeout, this, [this] { spawn(bind(), "Taking keys"); });
}

Subscription PortalHotKeys::grab(QKeyCombination key, const QString& purpose, std::function<void()> pressed,
                                 std::function<void()> released) {
    auto name = DesktopKeys::name(key);
    if (name.isEmpty() || m_keys.contains(name) || !Portal::exists(portalName) || DesktopKeys::isTaken(key))
        return {};
    m_keys.emplace(name, Owner{purpose, std::move(pressed), std::move(released)});
    m_binding.start();
    return Subscription([self = QPointer(this), name] {
        if (!self) return;
        self->m_keys.erase(name);
        self->m_binding.start();
    });
}

// All of them anew: a session takes its keys once. Those that the desktop knows from earlier it gives without a question.
Task<> PortalHotKeys::bind() {
    QPointer<PortalHotKeys> self(this);
    if (auto old = std::exchange(m_session, {}); !old.isEmpty()) m_portal.end(old);
    if (m_keys.empty()) co_return;
    auto session = co_await m_portal.begin(portalName);
    if (!self || session.isEmpty()) co_return;
    m_session = session;
    QList<Shortcut> all;
    for (const auto& [name, owner] : m_keys)
        all.append({name, {{"description", owner.purpose}, {"preferred_trigger", name}}});
    QVariantList arguments{Portal::session(session), QVariant::fromValue(all), ""};
    try {
        co_await m_portal.request(portalName, "BindShortcuts", arguments);
    } catch (const Error&) {
        // GNOME says so, and brings them all the same.
    }
}

// Told again and again while the key is held. A window that opens meanwhile would take it for a key of its own, and never hear
// that it came up: so who does not wait for that is told only then.
void PortalHotKeys::activated(const QDBusObjectPath&, const QString& key) {
    auto found = m_keys.find(key);
    if (found == m_keys.end() || std::exchange(found->second.isDown, true) || !found->second.released) return;
    auto pressed = found->second.pressed;
    pressed();
}

void PortalHotKeys::deactivated(const QDBusObjectPath&, const QString& key) {
    auto found = m_keys.find(key);
    if (found == m_keys.end() || !std::exchange(found->second.isDown, false)) return;
    auto comesUp = found->second.released ? found->second.released : found->second.pressed;
    comesUp();
}

} // namespace orvane
