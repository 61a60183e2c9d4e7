#include "platform/linux/wayland/KdeHotKeys.h"

#include <QDBusConnection>
#include <QDBusMessage>

namespace orvane {

static const QString service = "org.kde.kglobalaccel";
// The portal uses the same name.
static const QString app = "com.orvane.os";

KdeHotKeys::KdeHotKeys() {
    auto bus = QDBusConnection::sessionBus();
    auto path = "/component/" + QString(app).replace('.', '_');
    auto interface = service + ".Component";
    bus.connect(service, path, interface, "globalShortcutPressed", this, SLOT(pressed(QString, QString)));
    bus.connect(service, path, interface, "globalShortcutReleased", this, SLOT(released(QString, QString)));
}

static void tell(const QString& method, const QVariantList& arguments) {
    auto message = QDBusMessage::createMethodCall(service, "/kglobalaccel", "org.kde.KGlobalAccel", method);
    message.setArguments(arguments);
    QDBusConnection::sessionBus().send(message);
}

void KdeHotKeys::take(const QString& name) {
    const auto& owner = m_keys.at(name);
    QStringList action{app, name, "Orvane", owner.purpose};
    // `fromNowOn` does not replace a key that the person has changed.
    constexpr uint byDefault = 8, fromNowOn = 2;
    tell("doRegister", {action});
    for (uint how : {byDefault, fromNowOn})
        tell("setShortcut", {action, QVariant::fromValue(QList<int>{owner.key.toCombined()}), how});
}

void KdeHotKeys::giveBack(const QString& name) { tell("setInactive", {QStringList{app, name, "", ""}}); }

void KdeHotKeys::pressed(const QString&, const QString& name) { goesDown(name); }
void KdeHotKeys::released(const QString&, const QString& name) { comesUp(name); }

} // namespace orvane
