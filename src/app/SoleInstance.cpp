/*
 * Uses ownership of a name on the session bus to decide which instance is the first. The
 * constructor either gets the name or sends its wish to the owner, whose handleMessage() passes it
 * to onActivated and replies. An error reply, as from an owner that is quitting, makes the
 * newcomer try for the name again.
 */
#include "app/SoleInstance.h"

#include "foundation/BuildIdentifier.h"

#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QDBusMessage>
#include <QDeadlineTimer>
#include <QThread>

#include <csignal>

namespace orvane {

// Desktops start apps through this D-Bus interface.
static constexpr auto path = "/com/orvane/os", interface = "org.freedesktop.Application",
                      activate = "Activate", activateAction = "ActivateAction", settings = "settings",
                      quitting = "com.orvane.os.Error.Quitting";

SoleInstance::SoleInstance(Wish wish) {
    auto bus = QDBusConnection::sessionBus();
    const auto service = buildIdentifier();
    if (!bus.isConnected()) return;
    // Comes before the name is taken, so that a call sent to the name finds the object in place.
    bus.registerVirtualObject(path, this);
    bool wantsSettings = wish == Wish::settings;
    auto call =
        QDBusMessage::createMethodCall(service, path, interface, wantsSettings ? activateAction : activate);
    // ActivateAction takes the action's name and a list of parameters before the platform data;
    // Activate takes the platform data alone.
    if (wantsSettings) call << settings << QVariantList();
    call << QVariantMap();
    // An Orvane that is quitting still writes its files, and ends within eight seconds.
    QDeadlineTimer patience(10'000);
    while (!patience.hasExpired()) {
        m_isFirst = bus.registerService(service);
        if (m_isFirst) return;
        auto answer = bus.call(call, QDBus::Block, 5000);
        // Describes the latest attempt only: a silent owner uses up the 5 seconds of a call, while
        // an error reply resets this and leads to another try after 100 ms.
        m_isStuck = QDBusError(answer).type() == QDBusError::NoReply;
        if (answer.type() == QDBusMessage::ReplyMessage) return;
        QThread::msleep(100);
    }
}

void SoleInstance::takeItsPlace() {
    auto bus = QDBusConnection::sessionBus();
    const auto service = buildIdentifier();
    auto process = bus.interface()->servicePid(service);
    // The name becomes free only when the bus notices that its owner is gone, hence the repeated
    // tries below.
    if (process.isValid()) ::kill(pid_t(process.value()), SIGKILL);
    QDeadlineTimer patience(5000);
    while (!m_isFirst && !patience.hasExpired()) {
        QThread::msleep(50);
        m_isFirst = bus.registerService(service);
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
    // False leaves the message to Qt, which answers it with an error.
    if (message.interface() != interface || (message.member() != activate && !wantsSettings)) return false;
    bool isHere = !onActivated || onActivated(wantsSettings ? Wish::settings : Wish::chat);
    connection.send(isHere ? message.createReply()
                           : message.createErrorReply(quitting, "Orvane is quitting"));
    return true;
}

} // namespace orvane
