// Whether it is the person themselves: a finger on the reader. Main thread.
#pragma once

#include "base/Task.h"

namespace orvane {

class Fingerprint {
public:
    virtual ~Fingerprint() = default;

    // There is a reader, and it knows a finger of this account.
    virtual Task<bool> isReady() = 0;
    // Waits for the finger. False when none was recognised, whatever the reason. Ends with Cancelled after a stop; the reader
    // is free again by then.
    virtual Task<bool> recognise(std::stop_token stop) = 0;
};

} // namespace orvane
