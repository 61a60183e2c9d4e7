// The desktop's own sounds for what needs attention. Main thread.
#pragma once

#include "base/Subscription.h"

#include <QString>

namespace orvane {

class AlertSounds {
public:
    virtual ~AlertSounds() = default;

    // Plays the sound again and again until the subscription ends. One that this desktop lacks is silent.
    virtual Subscription loop(const QString& name) = 0;
    // Plays it once, and waits for nobody.
    virtual void play(const QString& name) = 0;
};

} // namespace orvane
