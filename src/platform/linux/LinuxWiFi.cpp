/*
 * Switches Wi-Fi through NetworkManager on the system bus. It first looks for a Wi-Fi device and
 * gives false if there is none, without touching the switch.
 */
#include "platform/linux/LinuxWiFi.h"

#include "platform/linux/Bus.h"

#include <QDBusArgument>
#include <QDBusObjectPath>

namespace orvane {

static const QString service = "org.freedesktop.NetworkManager";

static Task<bool> hasWiFi(QDBusConnection bus, Bus::Object manager) {
    constexpr uint wifi = 2;
    auto devices = co_await Bus::property(bus, manager, "Devices");
    // The property holds only paths, so each device is asked for its type until one matches.
    for (const auto& device : qdbus_cast<QList<QDBusObjectPath>>(devices)) {
        Bus::Object one{service, device.path(), service + ".Device"};
        auto type = co_await Bus::property(bus, one, "DeviceType");
        if (type.toUInt() == wifi) co_return true;
    }
    co_return false;
}

Task<bool> LinuxWiFi::setOn(bool on) {
    auto bus = QDBusConnection::systemBus();
    Bus::Object manager{service, "/org/freedesktop/NetworkManager", service};
    bool exists = co_await hasWiFi(bus, manager);
    if (!exists) co_return false;
    co_await Bus::setProperty(bus, manager, "WirelessEnabled", on);
    // Reads the switch back, so that true means it really has the wanted state and not just that
    // the request was sent.
    auto now = co_await Bus::property(bus, manager, "WirelessEnabled");
    if (now.toBool() != on) throw Error("The desktop's network service did not switch Wi-Fi.");
    co_return true;
}

} // namespace orvane
