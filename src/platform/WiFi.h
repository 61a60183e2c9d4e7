// Turns Wi-Fi on and off. Main thread.
#pragma once

#include "base/Task.h"

namespace orvane {

class WiFi {
public:
    virtual ~WiFi() = default;

    // Returns once the switch took effect. False when the computer has no Wi-Fi or nothing that manages it; throws an Error
    // when switching fails.
    virtual Task<bool> setOn(bool on) = 0;
};

} // namespace orvane
