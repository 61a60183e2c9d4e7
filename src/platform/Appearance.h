// What the person has set for the windows of their whole desktop. Main thread.
#pragma once

#include "base/Observable.h"

namespace orvane {

class Appearance {
public:
    virtual ~Appearance() = default;

    // Nothing is to move that could as well stand still.
    Observable<bool> reducesMotion{false};
    // Nothing is to shine through what lies in front of it.
    Observable<bool> reducesTransparency{false};
    Observable<bool> isDark{true};
};

} // namespace orvane
