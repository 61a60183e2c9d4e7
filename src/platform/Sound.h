// The volume of the current sound output. Main thread.
#pragma once

#include "base/Task.h"

namespace orvane {

class Sound {
public:
    struct State {
        // 0 to 1.
        double level = 0;
        bool muted = false;
        bool operator==(const State&) const = default;
    };

    virtual ~Sound() = default;

    virtual Task<std::optional<State>> state() = 0;
    // False when the output does not allow the change. Devices may choose another value than the given one: read `state`
    // back.
    virtual Task<bool> setLevel(double level) = 0;
    virtual Task<bool> setMuted(bool muted) = 0;
};

} // namespace orvane
