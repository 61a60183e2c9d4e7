#include "voice/PushToTalkKey.h"

#include "foundation/OrvaneLog.h"

namespace orvane {

std::optional<QKeyCombination> PushToTalkKey::start(const QString& purpose) {
    constexpr QKeyCombination key(Qt::ControlModifier | Qt::AltModifier, Qt::Key_M);
    m_taken = m_keys.grab(
        key, purpose, [this] { pressed(); }, [this] { released(); });
    OrvaneLog::voice.info(m_taken ? "[PushToTalk] Hold Ctrl+Alt+M to talk."
                                  : "[PushToTalk] The key to talk with is taken.");
    return m_taken ? std::optional(key) : std::nullopt;
}

void PushToTalkKey::pressed() {
    m_pending = m_clock.after(350ms, [this] {
        m_isHolding = true;
        if (onBegin) onBegin();
    });
}

void PushToTalkKey::released() {
    m_pending.end();
    if (std::exchange(m_isHolding, false) && onEnd) onEnd();
}

void PushToTalkKey::stop() {
    m_taken.end();
    released();
}

} // namespace orvane
