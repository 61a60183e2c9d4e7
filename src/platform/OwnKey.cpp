#include "platform/OwnKey.h"

namespace orvane {

// Desktops send no signal when a key becomes free.
static constexpr Duration betweenAttempts = 5s;

void OwnKey::take(std::vector<QKeyCombination> choices, const QString& purpose, std::function<void()> pressed,
                  std::function<void()> released) {
    // Frees the old key first, since `choices` may contain it.
    m_taken.end();
    m_choices = std::move(choices);
    m_grab = [=, this](QKeyCombination key) { return m_keys.grab(key, purpose, pressed, released); };
    attempt();
}

void OwnKey::attempt() {
    m_nextAttempt.end();
    for (auto key : m_choices) {
        m_taken = m_grab(key);
        if (m_taken) return m_key.set(key);
    }
    if (!m_choices.empty()) m_nextAttempt = m_clock.after(betweenAttempts, [this] { attempt(); });
    m_key.set({});
}

} // namespace orvane
