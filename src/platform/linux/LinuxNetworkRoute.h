// Whether there is a way to the internet, according to Qt and to the kernel's routes.
#pragma once

#include "base/Descriptor.h"
#include "platform/NetworkRoute.h"

#include <QSocketNotifier>

namespace orvane {

class LinuxNetworkRoute : public NetworkRoute {
public:
    LinuxNetworkRoute();

    bool isAvailable() const override;

    // Reads the kernel's routes from the files in `tables`.
    static bool hasDefaultRoute(const QString& tables = "/proc/net");

private:
    void look();

    // Readable once a route came or went.
    Descriptor m_kernel;
    QSocketNotifier m_routes;
    bool m_last = true;
};

} // namespace orvane
