// Whether the computer has a way to the internet. Main thread.
#pragma once

#include "base/Signal.h"

namespace orvane {

class NetworkRoute {
public:
    virtual ~NetworkRoute() = default;

    // True when unknown: a failed request says more than one that was never tried.
    virtual bool isAvailable() const = 0;

    Signal<bool> changed;
};

} // namespace orvane
