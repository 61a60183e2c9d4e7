/*
 * Follows window activations on the accessibility bus and turns the sender of the latest one into
 * a process id. The constructor starts listen(), which asks the session bus for the address,
 * connects and subscribes. Each signal then starts findProcess(), which publishes the id.
 */
#include "platform/linux/ActiveProcess.h"

#include "platform/linux/Bus.h"

namespace orvane {

ActiveProcess::ActiveProcess() {
    if (qEnvironmentVariable("XDG_SESSION_TYPE") == "wayland")
        spawn(listen(), "Listening for active windows");
}

ActiveProcess::~ActiveProcess() { QDBusConnection::disconnectFromBus(busName); }

Task<> ActiveProcess::listen() {
    // The object may be destroyed during the wait. The pointer is null then, so it is checked
    // before any member is touched.
    QPointer<ActiveProcess> self(this);
    Bus::Object desktop{"org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus"};
    auto address = co_await Bus::call(QDBusConnection::sessionBus(), desktop, "GetAddress", {});
    if (!self || !address) co_return;
    auto bus = QDBusConnection::connectToBus(address->value(0).toString(), busName);
    // GTK 4 writes it small.
    for (auto* name : {"Activate", "activate"})
        bus.connect("", "", "org.a11y.atspi.Event.Window", name, this, SLOT(windowActivated(QDBusMessage)));
    // GTK 3 tells it only when somebody wants to know.
    Bus::Object registry{"org.a11y.atspi.Registry", "/org/a11y/atspi/registry", "org.a11y.atspi.Registry"};
    QVariantList event{"window:activate"};
    co_await Bus::call(bus, registry, "RegisterEvent", event);
}

void ActiveProcess::windowActivated(const QDBusMessage& signal) {
    m_latest = signal.service();
    spawn(findProcess(m_latest), "Finding the active app");
}

// Takes the name by value: a reference to `m_latest` would change with the next signal, and the
// comparison below would always hold.
Task<> ActiveProcess::findProcess(QString app) {
    QPointer<ActiveProcess> self(this);
    Bus::Object bus{"org.freedesktop.DBus", "/", "org.freedesktop.DBus"};
    QVariantList name{app};
    auto pid = co_await Bus::call(QDBusConnection(busName), bus, "GetConnectionUnixProcessID", name);
    // Who went on meanwhile is somewhere else already.
    if (self && pid && app == m_latest) m_pid.set(pid->value(0).toInt());
}

} // namespace orvane
