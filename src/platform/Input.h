// Keys and pointer: what the person does with them, and what Orvane presses. Main thread.
#pragma once

#include "base/Clock.h"

namespace orvane {

enum class MediaKey { playPause, next, previous };

class Input {
public:
    virtual ~Input() = default;

    // For whatever plays now, in any app. False when there is no player.
    virtual Task<bool> press(MediaKey key) = 0;

    // Since the person last touched keyboard or pointer. What Orvane presses does not count.
    virtual Duration sinceLastInput() const = 0;
};

} // namespace orvane
