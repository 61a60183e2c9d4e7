#include "voice/PushToTalkKey.h"

#include "foundation/OrvaneLog.h"

namespace orvane {

std::optional<QKeyCombination> PushToTalkKey::start() {
    m_key.end();
    constexpr std::pair<QKeyCombination, const char*> keys[] = {
        {QKeyCombination(Qt::Key_MicMute), "the microphone key"},
        {QKeyCombination(Qt::ControlModifier | Qt::AltModifier, Qt::Key_M), "Ctrl+Alt+M"}};
    for (const auto& [key, name] : keys) {
        m_key = m_keys.grab(
            key, [this] { pressed(); }, [this] { released(); });
        if (!m_key) continue;
        OrvaneLog::voice.info("[PushToTalk] Hold " + QString(name) + " to talk.");
        return key;
    }
    OrvaneLog::voice.info("[PushToTalk] Every key to talk with is taken.");
    return {};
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
    m_key.end();
    released();
}

} // namespace orvane
