// Wi-Fi by NetworkManager.
#pragma once

#include "platform/WiFi.h"

namespace orvane {

class LinuxWiFi : public WiFi {
public:
    Task<bool> setOn(bool on) override;
};

} // namespace orvane
