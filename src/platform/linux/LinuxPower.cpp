#include "platform/linux/LinuxPower.h"

#include "base/Files.h"
#include "platform/linux/Bus.h"

#include <QDBusUnixFileDescriptor>
#include <QDir>

namespace orvane {

LinuxPower::LinuxPower(QString supplies) : m_supplies(std::move(supplies)) {
    auto bus = QDBusConnection::systemBus();
    // Listening on a bus that is gone would end the program.
    if (!bus.isConnected()) return;
    bus.connect("org.freedesktop.login1", "/org/freedesktop/login1", "org.freedesktop.login1.Manager",
                "PrepareForSleep", this, SLOT(sleeps(bool)));
}

// Some laptops have two batteries, which are reported as one.
std::optional<Battery> LinuxPower::battery() const {
    std::optional<Battery> all;
    for (const auto& name : QDir(m_supplies).entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        auto value = [&](const QString& key) {
            return QString::fromUtf8(Files::read(m_supplies + "/" + name + "/" + key).value_or("")).trimmed();
        };
        // A mouse has a battery too.
        if (value("type") != "Battery" || value("scope") == "Device") continue;
        // "Full" and "Not charging" mean that the charger is plugged in.
        auto status = value("status");
        Battery battery{.charge = value("capacity").toDouble(),
                        .charging = status == "Charging" || status == "Full" || status == "Not charging"};
        for (const auto& unit : {QString("energy"), QString("charge")}) {
            if (value(unit + "_full").toDouble() <= 0) continue;
            battery.charge = value(unit + "_now").toDouble();
            battery.full = value(unit + "_full").toDouble();
            break;
        }
        if (all) {
            battery.charge += all->charge;
            battery.full += all->full;
            // While one battery drains, the other rests.
            battery.charging &= all->charging;
        }
        all = battery;
    }
    return all;
}

namespace {

// Held until the subscription ends. Some desktops listen to one and some to the other.
struct Inhibitors {
    bool ended = false;
    QDBusUnixFileDescriptor login;
    QString portal;
};

const QString portalService = "org.freedesktop.portal.Desktop";

Task<> closePortal(QString path) {
    Bus::Object request{portalService, path, "org.freedesktop.portal.Request"};
    co_await Bus::call(QDBusConnection::sessionBus(), request, "Close", {});
}

Task<> inhibit(std::shared_ptr<Inhibitors> held, QString reason) {
    Bus::Object login{"org.freedesktop.login1", "/org/freedesktop/login1", "org.freedesktop.login1.Manager"};
    QVariantList idle{"idle", "Orvane", reason, "block"};
    auto answer = co_await Bus::call(QDBusConnection::systemBus(), login, "Inhibit", idle);
    if (held->ended) co_return;
    if (answer) held->login = answer->value(0).value<QDBusUnixFileDescriptor>();

    Bus::Object portal{portalService, "/org/freedesktop/portal/desktop", "org.freedesktop.portal.Inhibit"};
    constexpr uint suspend = 4;
    static int requests = 0;
    auto token = "orvane" + QString::number(++requests);
    QVariantList suspending{"", suspend, QVariantMap{{"reason", reason}, {"handle_token", token}}};
    auto bus = QDBusConnection::sessionBus();
    co_await Bus::call(bus, portal, "Inhibit", suspending);
    // Built here instead of read from the answer: a portal that is still starting may inhibit long after we gave up.
    held->portal =
        "/org/freedesktop/portal/desktop/request/" + bus.baseService().mid(1).replace('.', '_') + "/" + token;
    if (held->ended) co_await closePortal(held->portal);
}

} // namespace

Subscription LinuxPower::keepAwake(const QString& reason) {
    auto held = std::make_shared<Inhibitors>();
    spawn(inhibit(held, reason), "keep awake");
    return Subscription([held] {
        held->ended = true;
        held->login = {};
        if (!held->portal.isEmpty()) spawn(closePortal(held->portal), "keep awake");
    });
}

} // namespace orvane
