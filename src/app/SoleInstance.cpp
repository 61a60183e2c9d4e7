#include "app/SoleInstance.h"

#include <QDBusConnection>
#include <QDBusMessage>

namespace orvane {

// As desktops start apps over the bus.
static constexpr auto service = "com.orvane.os", path = "/com/orvane/os",
                      interface = "org.freedesktop.Application", activate = "Activate";

SoleInstance::SoleInstance() {
    auto bus = QDBusConnection::sessionBus();
    if (!bus.isConnected()) return;
    bus.registerVirtualObject(path, this);
    m_isFirst = bus.registerService(service);
    if (m_isFirst) return;
    auto call = QDBusMessage::createMethodCall(service, path, interface, activate);
    call << QVariantMap();
    bus.call(call);
}

QString SoleInstance::introspect(const QString&) const {
    return R"(<interface name="org.freedesktop.Application">
  <method name="Activate"><arg type="a{sv}" name="platform_data" direction="in"/></method>
</interface>)";
}

bool SoleInstance::handleMessage(const QDBusMessage& message, const QDBusConnection& connection) {
    if (message.interface() != interface || message.member() != activate) return false;
    connection.send(message.createReply());
    if (onActivated) onActivated();
    return true;
}

} // namespace orvane
