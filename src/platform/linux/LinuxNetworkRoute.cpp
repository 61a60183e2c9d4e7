#include "platform/linux/LinuxNetworkRoute.h"

#include "base/Files.h"

#include <QNetworkInformation>

#include <linux/netlink.h>
#include <linux/route.h>
#include <linux/rtnetlink.h>
#include <sys/socket.h>

namespace orvane {

static int listenToRoutes() {
    int socket = ::socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC | SOCK_NONBLOCK, NETLINK_ROUTE);
    sockaddr_nl address{};
    address.nl_family = AF_NETLINK;
    address.nl_groups = RTMGRP_IPV4_ROUTE | RTMGRP_IPV6_ROUTE;
    ::bind(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address);
    return socket;
}

LinuxNetworkRoute::LinuxNetworkRoute()
    : m_kernel(listenToRoutes()), m_routes(m_kernel.fd, QSocketNotifier::Read) {
    QObject::connect(&m_routes, &QSocketNotifier::activated, &m_routes, [this] {
        // The messages are dropped: the tables tell what changed.
        char message[8192];
        while (::recv(m_kernel.fd, message, sizeof message, 0) > 0) {
        }
        look();
    });
    if (QNetworkInformation::loadBackendByFeatures(QNetworkInformation::Feature::Reachability)) {
        QObject::connect(QNetworkInformation::instance(), &QNetworkInformation::reachabilityChanged,
                         &m_routes, [this] { look(); });
    }
    m_last = isAvailable();
}

void LinuxNetworkRoute::look() {
    if (std::exchange(m_last, isAvailable()) != m_last) changed.send(m_last);
}

// The desktop's network service knows only its own connections, and says "disconnected" if another program manages the network.
bool LinuxNetworkRoute::isAvailable() const {
    auto* network = QNetworkInformation::instance();
    return !network || network->reachability() != QNetworkInformation::Reachability::Disconnected
           || hasDefaultRoute();
}

bool LinuxNetworkRoute::hasDefaultRoute(const QString& tables) {
    auto isUsed = [](const QByteArray& flags) {
        return (flags.toUInt(nullptr, 16) & (RTF_UP | RTF_REJECT)) == RTF_UP;
    };
    // Interface, destination, gateway, flags, three numbers, mask.
    for (const auto& line : Files::read(tables + "/route").value_or("").split('\n')) {
        auto fields = line.simplified().split(' ');
        if (fields.size() > 7 && fields[1] == "00000000" && fields[7] == "00000000" && isUsed(fields[3]))
            return true;
    }
    // Destination, length of its prefix, source, length of its prefix, next hop, three numbers, flags, interface.
    for (const auto& line : Files::read(tables + "/ipv6_route").value_or("").split('\n')) {
        auto fields = line.simplified().split(' ');
        if (fields.size() > 9 && fields[1] == "00" && fields[0] == QByteArray(32, '0') && isUsed(fields[8])
            && fields[9] != "lo")
            return true;
    }
    return false;
}

} // namespace orvane
