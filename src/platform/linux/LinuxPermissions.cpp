/*
 * Turns the state of the desktop's services into permissions. reason checks what a permission
 * needs and gives an empty text if it is there, or else tells what is missing. status builds on
 * that: an empty text means granted, any other denied, and a permission without a check here is
 * granted.
 */
#include "platform/linux/LinuxPermissions.h"

#include "platform/linux/EvolutionServer.h"
#include "platform/linux/V4L2Cameras.h"

#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QFileInfo>
#include <QStandardPaths>

namespace orvane {

static bool accessibilityRuns() {
    auto* bus = QDBusConnection::sessionBus().interface();
    if (!bus) return false;
    const QString service = "org.a11y.Bus";
    // A service that the bus can start on demand counts as well, even if it does not run yet.
    return bus->isServiceRegistered(service) || bus->activatableServiceNames().value().contains(service);
}

static bool soundRuns() {
    // Only the presence of the variable or the socket is checked; no connection is made.
    return qEnvironmentVariableIsSet("PULSE_SERVER")
           || QFileInfo::exists(QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation)
                                + "/pulse/native");
}

QString LinuxPermissions::reason(SystemPermission permission) const {
    switch (permission) {
    case SystemPermission::accessibility:
        return accessibilityRuns() ? "" : "The accessibility service (at-spi2-core) is not installed.";
    case SystemPermission::microphone:
        return soundRuns() ? "" : "No sound service (PipeWire or PulseAudio) runs.";
    case SystemPermission::camera:
        return V4L2Cameras::mayOpen() ? ""
                                      : "This account may not use the camera; add it to the group \"video\".";
    case SystemPermission::screenRecording:
    case SystemPermission::inputMonitoring:
        return m_server.isConnected() ? "" : "There is no display.";
    case SystemPermission::contacts:
    case SystemPermission::reminders:
    case SystemPermission::calendars:
        return EvolutionServer::isInstalled()
                   ? ""
                   : "The calendar service (evolution-data-server) is not installed.";
    default:
        return "";
    }
}

Permissions::Status LinuxPermissions::status(SystemPermission permission) const {
    // Named with its class, so a derived class that overrides reason does not change this answer.
    return LinuxPermissions::reason(permission).isEmpty() ? Status::granted : Status::denied;
}

} // namespace orvane
