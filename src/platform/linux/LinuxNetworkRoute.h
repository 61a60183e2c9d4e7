// Whether there is a way to the internet, by whatever Qt finds on this desktop.
#pragma once

#include "platform/NetworkRoute.h"

#include <QObject>

namespace orvane {

class LinuxNetworkRoute : public NetworkRoute {
public:
    LinuxNetworkRoute();

    bool isAvailable() const override;

private:
    QObject m_watching;
};

} // namespace orvane
