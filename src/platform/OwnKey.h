// A key of ours that works while another app is in front: the first of a few that no other program has. Where they have all of
// them, it is tried again until one comes free. Main thread.
//
//     m_chatKey.take({Qt::ALT | Qt::Key_Space}, "Open the chat", [this] { openChat(); });
#pragma once

#include "base/Clock.h"
#include "base/Observable.h"
#include "platform/HotKeys.h"

#include <optional>
#include <vector>

namespace orvane {

class OwnKey {
public:
    OwnKey(HotKeys& keys, Clock& clock) : m_keys(keys), m_clock(clock) {}

    // In place of the one before. The rest is as for `HotKeys::grab`.
    void take(std::vector<QKeyCombination> choices, const QString& purpose, std::function<void()> pressed,
              std::function<void()> released = {});
    void letGo() { take({}, {}, {}); }
    // Nothing while others have them all.
    const Observable<std::optional<QKeyCombination>>& key() const { return m_key; }

private:
    void attempt();

    HotKeys& m_keys;
    Clock& m_clock;
    std::vector<QKeyCombination> m_choices;
    std::function<Subscription(QKeyCombination)> m_grab;
    Subscription m_taken, m_nextAttempt;
    Observable<std::optional<QKeyCombination>> m_key;
};

} // namespace orvane
