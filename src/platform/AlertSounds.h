// The desktop's own alert sounds. Main thread.
#pragma once

#include "base/Subscription.h"

#include <QString>

namespace orvane {

class AlertSounds {
public:
    virtual ~AlertSounds() = default;

    // Repeats the sound until the subscription ends. Silent if this desktop lacks the sound.
    virtual Subscription loop(const QString& name) = 0;
    // Plays the sound once, without waiting for its end.
    virtual void play(const QString& name) = 0;
};

} // namespace orvane
