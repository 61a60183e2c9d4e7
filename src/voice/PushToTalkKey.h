// The keys that the person holds to talk: Ctrl+Alt+M. The keyboard's microphone key still mutes the microphone. Main
// thread.
#pragma once

#include "platform/OwnKey.h"

namespace orvane {

class PushToTalkKey {
public:
    PushToTalkKey(HotKeys& keys, Clock& clock) : m_clock(clock), m_key(keys, clock) {}

    // `onBegin` comes after a short hold, `onEnd` when the key is then released. A short press does nothing.
    std::function<void()> onBegin, onEnd;

    // `stop` returns the keys to the desktop.
    void start(const QString& purpose);
    // Called when a hold ends.
    void stop();
    // Absent while another program has the keys.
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
