// The keys that the person holds to talk: Ctrl+Alt+M. The microphone key of their keyboard mutes it, and stays theirs.
// Main thread.
#pragma once

#include "base/Clock.h"
#include "platform/HotKeys.h"

namespace orvane {

class PushToTalkKey {
public:
    PushToTalkKey(HotKeys& keys, Clock& clock) : m_keys(keys), m_clock(clock) {}

    // Once the key was held for a moment, and when it comes up after that. A short press does nothing.
    std::function<void()> onBegin, onEnd;

    // Gives the keys to name; nothing where another program has them. The desktop has them back after `stop`.
    std::optional<QKeyCombination> start(const QString& purpose);
    // A hold ends.
    void stop();

private:
    void pressed();
    void released();

    HotKeys& m_keys;
    Clock& m_clock;
    Subscription m_taken;
    Subscription m_pending;
    bool m_isHolding = false;
};

} // namespace orvane
