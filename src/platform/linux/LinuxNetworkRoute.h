// Whether there is a way to the internet: by whatever Qt finds on this desktop, and by the kernel's routes.
#pragma once

#include "base/Descriptor.h"
#include "platform/NetworkRoute.h"

#include <QSocketNotifier>

namespace orvane {

class LinuxNetworkRoute : public NetworkRoute {
public:
    LinuxNetworkRoute();

    bool isAvailable() const override;

    // Whether the kernel has a way to everywhere, by the tables in this folder.
    static bool hasDefaultRoute(const QString& tables = "/proc/net");

private:
    void look();

    // Readable once a route came or went.
    Descriptor m_kernel;
    QSocketNotifier m_routes;
    bool m_last = true;
};

} // namespace orvane
