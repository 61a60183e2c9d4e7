// The keys that the person holds to talk: Ctrl+Alt+M. The microphone key of their keyboard mutes it, and stays theirs.
// Main thread.
#pragma once

#include "platform/OwnKey.h"

namespace orvane {

class PushToTalkKey {
public:
    PushToTalkKey(HotKeys& keys, Clock& clock) : m_clock(clock), m_key(keys, clock) {}

    // Once the key was held for a moment, and when it comes up after that. A short press does nothing.
    std::function<void()> onBegin, onEnd;

    // The desktop has the keys back after `stop`.
    void start(const QString& purpose);
    // A hold ends.
    void stop();
    // Nothing while another program has them.
    const Observable<std::optional<QKeyCombination>>& key() const { return m_key.key(); }

private:
    void pressed();
    void released();

    Clock& m_clock;
    OwnKey m_key;
    Subscription m_pending;
    bool m_isHolding = false;
};

} // namespace orvane
