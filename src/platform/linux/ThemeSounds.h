// The sounds of the desktop's sound theme. Each is played by a thread of its own: a sound service that hangs blocks only that
// thread, and an alarm is still shown.
#pragma once

#include "platform/AlertSounds.h"

namespace orvane {

class ThemeSounds : public AlertSounds {
public:
    Subscription loop(const QString& name) override;
    void play(const QString& name) override;
};

} // namespace orvane
