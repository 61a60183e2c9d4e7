#include "app/SoleInstance.h"

#include "foundation/BuildIdentifier.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDeadlineTimer>
#include <QThread>

namespace orvane {

// As desktops start apps over the bus.
static constexpr auto path = "/com/orvane/os", interface = "org.freedesktop.Application",
                      activate = "Activate", activateAction = "ActivateAction", settings = "settings",
                      quitting = "com.orvane.os.Error.Quitting";

SoleInstance::SoleInstance(Wish wish) {
    auto bus = QDBusConnection::sessionBus();
    const auto service = buildIdentifier();
    if (!bus.isConnected()) return;
    bus.registerVirtualObject(path, this);
    bool wantsSettings = wish == Wish::settings;
    auto call =
        QDBusMessage::createMethodCall(service, path, interface, wantsSettings ? activateAction : activate);
    if (wantsSettings) call << settings << QVariantList();
    call << QVariantMap();
    // One that is quitting still writes its files: it has ended within eight seconds.
    QDeadlineTimer patience(10'000);
    while (!patience.hasExpired()) {
        m_isFirst = bus.registerService(service);
        if (m_isFirst) return;
        if (bus.call(call, QDBus::Block, 5000).type() == QDBusMessage::ReplyMessage) return;
        QThread::msleep(100);
    }
}

QString SoleInstance::introspect(const QString&) const {
    return R"(<interface name="org.freedesktop.Application">
  <method name="Activate"><arg type="a{sv}" name="platform_data" direction="in"/></method>
  <method name="ActivateAction"><arg type="s" name="action_name" direction="in"/><arg type="av" name="parameter" direction="in"/><arg type="a{sv}" name="platform_data" direction="in"/></method>
</interface>)";
}

bool SoleInstance::handleMessage(const QDBusMessage& message, const QDBusConnection& connection) {
    bool wantsSettings =
        message.member() == activateAction && message.arguments().value(0).toString() == settings;
    if (message.interface() != interface || (message.member() != activate && !wantsSettings)) return false;
    bool isHere = !onActivated || onActivated(wantsSettings ? Wish::settings : Wish::chat);
    connection.send(isHere ? message.createReply()
                           : message.createErrorReply(quitting, "Orvane is quitting"));
    return true;
}

} // namespace orvane
