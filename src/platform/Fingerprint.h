// Confirms the person's identity with a fingerprint reader. Main thread.
#pragma once

#include "base/Task.h"

namespace orvane {

class Fingerprint {
public:
    virtual ~Fingerprint() = default;

    // There is a reader, and this account has a finger enrolled.
    virtual Task<bool> isReady() = 0;
    // Waits for the finger. False when none was recognised, for whatever reason. A stop ends it with Cancelled, once the
    // reader is free again.
    virtual Task<bool> recognise(std::stop_token stop) = 0;
};

} // namespace orvane
