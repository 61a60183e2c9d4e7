// In a Wayland session the desktop asks the person before Orvane may press keys in other apps, and see the screen.
#pragma once

#include "platform/linux/LinuxPermissions.h"
#include "platform/linux/wayland/PortalScreenPictures.h"
#include "platform/linux/wayland/RemoteControl.h"

namespace orvane {

class WaylandPermissions : public LinuxPermissions {
public:
    WaylandPermissions(const XServer& server, RemoteControl& remote, PortalScreenPictures& pictures)
        : LinuxPermissions(server), m_remote(remote), m_pictures(pictures) {}

    Status status(SystemPermission permission) const override;
    QString reason(SystemPermission permission) const override;
    Task<Status> request(SystemPermission permission) override;

private:
    // The person was not asked yet, or has not agreed.
    bool isOpen(SystemPermission permission) const;

    RemoteControl& m_remote;
    PortalScreenPictures& m_pictures;
};

} // namespace orvane
