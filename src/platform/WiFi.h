// The switch of the wireless network. Main thread.
#pragma once

#include "base/Task.h"

namespace orvane {

class WiFi {
public:
    virtual ~WiFi() = default;

    // Returns once it is so. False when the computer has no Wi-Fi, or nothing that manages it; throws an
    // Error when the switch fails.
    virtual Task<bool> setOn(bool on) = 0;
};

} // namespace orvane
