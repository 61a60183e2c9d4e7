/*
 * Sorts a permission into one of three cases: the desktop has no portal for it, the portal exists
 * but the person has not agreed, or neither holds and LinuxPermissions decides. Status and reason
 * test the cases in that order, so a missing portal hides a missing consent. A request asks the
 * person only where a portal exists, then reports the status.
 */
#include "platform/linux/wayland/WaylandPermissions.h"

namespace orvane {

static bool isMissing(SystemPermission permission) {
    // Looked up once, on the first call; later calls reuse the answer for as long as the program
    // runs.
    static const bool hasKeys = Portal::exists("RemoteDesktop"), hasPictures = Portal::exists("Screenshot");
    return (permission == SystemPermission::inputMonitoring && !hasKeys)
           || (permission == SystemPermission::screenRecording && !hasPictures);
}

bool WaylandPermissions::isOpen(SystemPermission permission) const {
    return (permission == SystemPermission::inputMonitoring && !m_remote.isAllowed())
           || (permission == SystemPermission::screenRecording && !m_pictures.isAllowed());
}

QString WaylandPermissions::reason(SystemPermission permission) const {
    if (isMissing(permission))
        return "This Wayland session keeps it from apps; choose an X11 session when you log in.";
    if (isOpen(permission)) return "The person has not allowed it yet; they can in Settings › Permissions.";
    return LinuxPermissions::reason(permission);
}

Permissions::Status WaylandPermissions::status(SystemPermission permission) const {
    if (isMissing(permission)) return Status::denied;
    return isOpen(permission) ? Status::notDetermined : LinuxPermissions::status(permission);
}

Task<Permissions::Status> WaylandPermissions::request(SystemPermission permission) {
    if (!isMissing(permission)) {
        if (permission == SystemPermission::inputMonitoring) co_await m_remote.start();
        if (permission == SystemPermission::screenRecording && !m_pictures.isAllowed())
            co_await m_pictures.ask();
    }
    // Read again after the wait, because the person's answer may have changed it.
    co_return status(permission);
}

} // namespace orvane
