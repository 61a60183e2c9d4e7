#include "platform/linux/LinuxAppearance.h"

#include "platform/linux/Bus.h"

#include <QPointer>

namespace orvane {

static const Bus::Object portal{"org.freedesktop.portal.Desktop", "/org/freedesktop/portal/desktop",
                                "org.freedesktop.portal.Settings"};

static const QString animations = "enable-animations", contrast = "contrast", scheme = "color-scheme",
                     theme = "gtk-theme";

static Task<> ask(QString group, QString key, std::function<void(const QDBusVariant&)> apply) {
    QVariantList arguments{group, key};
    auto answer = co_await Bus::call(QDBusConnection::sessionBus(), portal, "Read", arguments);
    if (answer) apply(answer->value(0).value<QDBusVariant>());
}

LinuxAppearance::LinuxAppearance() {
    auto bus = QDBusConnection::sessionBus();
    if (!bus.isConnected()) return;
    // The first slot with this type would otherwise stay unconnected, because Qt does not know the type's name yet.
    qRegisterMetaType<QDBusVariant>();
    bus.connect(portal.service, portal.path, portal.interface, "SettingChanged", this,
                SLOT(apply(QString, QString, QDBusVariant)));
    // After a login the portal may start later than Orvane, and it does not announce existing settings.
    m_portal.setConnection(bus);
    m_portal.addWatchedService(portal.service);
    QObject::connect(&m_portal, &QDBusServiceWatcher::serviceRegistered, this, &LinuxAppearance::askAll);
    askAll();
}

void LinuxAppearance::askAll() {
    for (const auto& [group, key] : {std::pair("org.gnome.desktop.interface", animations),
                                     {"org.freedesktop.appearance", contrast},
                                     {"org.freedesktop.appearance", scheme},
                                     {"org.gnome.desktop.interface", theme}}) {
        auto take = [self = QPointer(this), group = QString(group), key = key](const QDBusVariant& value) {
            if (self) self->apply(group, key, value);
        };
        spawn(ask(group, key, take), "Appearance");
    }
}

void LinuxAppearance::apply(const QString&, const QString& key, const QDBusVariant& value) {
    // The portal's answer is wrapped once more than its signal.
    auto plain = value.variant();
    if (plain.canConvert<QDBusVariant>()) plain = plain.value<QDBusVariant>().variant();
    if (key == animations) reducesMotion.set(!plain.toBool());
    // These desktops have one setting for contrast and transparency.
    if (key == contrast) reducesTransparency.set(plain.toUInt() == 1);
    if (key == scheme) m_scheme = plain.toUInt();
    if (key == theme) m_hasDarkTheme = plain.toString().endsWith("-dark", Qt::CaseInsensitive);
    // 1 means dark windows, 2 light ones. 0 leaves it to the theme; GNOME also sends 0 for its light look.
    if (key == scheme || key == theme) isDark.set(m_scheme == 1 || (m_scheme == 0 && m_hasDarkTheme));
}

} // namespace orvane
