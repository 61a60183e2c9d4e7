// A global shortcut of Orvane's own: the first of a few keys that no other program has. While all are taken, it tries again
// until one becomes free. Main thread.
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

    // Replaces the previous key. The other arguments are those of `HotKeys::grab`.
    void take(std::vector<QKeyCombination> choices, const QString& purpose, std::function<void()> pressed,
              std::function<void()> released = {});
    void letGo() { take({}, {}, {}); }
    // Nothing while other programs have all the keys.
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
