#include "platform/linux/LinuxNetworkRoute.h"

#include <QNetworkInformation>

namespace orvane {

LinuxNetworkRoute::LinuxNetworkRoute() {
    if (!QNetworkInformation::loadBackendByFeatures(QNetworkInformation::Feature::Reachability)) return;
    QObject::connect(QNetworkInformation::instance(), &QNetworkInformation::reachabilityChanged, &m_watching,
                     [this, last = isAvailable()]() mutable {
                         if (std::exchange(last, isAvailable()) != isAvailable()) changed.send(isAvailable());
                     });
}

bool LinuxNetworkRoute::isAvailable() const {
    auto* network = QNetworkInformation::instance();
    return !network || network->reachability() != QNetworkInformation::Reachability::Disconnected;
}

} // namespace orvane
