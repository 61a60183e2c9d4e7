// The key that the person holds to talk: the keyboard's microphone key where it has one that nobody else uses, else
// Ctrl+Alt+M. Main thread.
#pragma once

#include "base/Clock.h"
#include "platform/HotKeys.h"

namespace orvane {

class PushToTalkKey {
public:
    PushToTalkKey(HotKeys& keys, Clock& clock) : m_keys(keys), m_clock(clock) {}

    // Once the key was held for a moment, and when it comes up after that. A short press does nothing.
    std::function<void()> onBegin, onEnd;

    // Takes the key; nothing where every one is taken. The desktop has it back after `stop`.
    std::optional<QKeyCombination> start();
    // A hold ends.
    void stop();

private:
    void pressed();
    void released();

    HotKeys& m_keys;
    Clock& m_clock;
    Subscription m_key;
    Subscription m_pending;
    bool m_isHolding = false;
};

} // namespace orvane
