#include "voice/PushToTalkKey.h"

#include "foundation/OrvaneLog.h"

namespace orvane {

std::optional<QKeyCombination> PushToTalkKey::start() {
    m_taken.clear();
    std::optional<QKeyCombination> named;
    constexpr std::pair<QKeyCombination, const char*> keys[] = {
        {QKeyCombination(Qt::ControlModifier | Qt::AltModifier, Qt::Key_M), "Ctrl+Alt+M"},
        {QKeyCombination(Qt::Key_MicMute), "the microphone key"}};
    for (const auto& [key, name] : keys) {
        auto taken = m_keys.grab(
            key, [this] { pressed(); }, [this] { released(); });
        if (!taken) continue;
        m_taken.push_back(std::move(taken));
        if (!named) named = key;
        OrvaneLog::voice.info("[PushToTalk] Hold " + QString(name) + " to talk.");
    }
    if (!named) OrvaneLog::voice.info("[PushToTalk] Every key to talk with is taken.");
    return named;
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
    m_taken.clear();
    released();
}

} // namespace orvane
