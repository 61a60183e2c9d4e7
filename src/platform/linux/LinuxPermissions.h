// This desktop has no permission prompts: a permission is granted if the service behind it runs.
#pragma once

#include "platform/Permissions.h"
#include "platform/linux/XServer.h"

namespace orvane {

class LinuxPermissions : public Permissions {
public:
    explicit LinuxPermissions(const XServer& server) : m_server(server) {}

    Status status(SystemPermission permission) const override;
    QString reason(SystemPermission permission) const override;
    Task<Status> request(SystemPermission permission) override { co_return status(permission); }
    // There is nothing to open: what is missing must be installed or started.
    void openSettings(SystemPermission) override {}

private:
    const XServer& m_server;
};

} // namespace orvane
