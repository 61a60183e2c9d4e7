// The person's settings for the look of the whole desktop. Main thread.
#pragma once

#include "base/Observable.h"

namespace orvane {

class Appearance {
public:
    virtual ~Appearance() = default;

    // Avoid every animation that is not needed.
    Observable<bool> reducesMotion{false};
    // Draw windows opaque.
    Observable<bool> reducesTransparency{false};
    Observable<bool> isDark{true};
};

} // namespace orvane
