#include "voice/VoiceListeningGate.h"

#include "voice/AdaptiveVoiceDetector.h"

namespace orvane {

void VoiceListeningGate::take(const Samples& samples, Duration now) {
    auto level = soundLevel(samples);
    const SoundSink* listener = nullptr;
    {
        std::lock_guard lock(m_mutex);
        if (m_isMicMuted) return;
        m_level = level;
        if (m_isSpeaking && !m_isHoldingToTalk) {
            listener = &m_bargeIn;
        } else if (m_isHoldingToTalk || now >= m_echoTailEnds) {
            listener = &m_voice;
        }
    }
    if (listener) listener->send({samples, now});
}

void VoiceListeningGate::setMicMuted(bool muted) {
    std::lock_guard lock(m_mutex);
    m_isMicMuted = muted;
}

void VoiceListeningGate::setHoldingToTalk(bool holding) {
    std::lock_guard lock(m_mutex);
    m_isHoldingToTalk = holding;
}

void VoiceListeningGate::setSpeaking(bool speaking) {
    std::lock_guard lock(m_mutex);
    m_isSpeaking = speaking;
}

void VoiceListeningGate::setEchoTail(Duration end) {
    std::lock_guard lock(m_mutex);
    m_echoTailEnds = end;
}

float VoiceListeningGate::level() const {
    std::lock_guard lock(m_mutex);
    return m_level;
}

void VoiceListeningGate::forgetLevel() {
    std::lock_guard lock(m_mutex);
    m_level = 0;
}

} // namespace orvane
