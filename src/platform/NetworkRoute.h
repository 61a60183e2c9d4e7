// Whether the computer has a way to the internet. Main thread.
#pragma once

#include "base/Signal.h"

namespace orvane {

class NetworkRoute {
public:
    virtual ~NetworkRoute() = default;

    // Unknown counts as there: a request that fails says more than one that was never tried.
    virtual bool isAvailable() const = 0;

    // With the new answer.
    Signal<bool> changed;
};

} // namespace orvane
