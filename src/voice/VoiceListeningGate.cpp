/*
 * Sends each piece of microphone sound to one of two streams: to m_bargeIn while Orvane speaks,
 * otherwise or while the key is held to m_voice. The setters and take share their state under
 * m_mutex. Sound for m_voice is held back until the echo tail is over.
 */
#include "voice/VoiceListeningGate.h"

namespace orvane {

void VoiceListeningGate::take(const Samples& samples, Duration now) {
    auto level = soundLevel(samples);
    std::vector<SoundPiece> pieces;
    bool isForVoice = false;
    {
        std::lock_guard lock(m_mutex);
        if (m_isMicMuted) return;
        m_level = level;
        isForVoice = m_isHoldingToTalk || !m_isSpeaking;
        if (isForVoice) {
            constexpr float quietest = 0.015f;
            if (m_detector.isSpeech(samples, quietest)) m_lastSpeech = now;
            m_heldBack.push_back({samples, now});
            if (!m_isHoldingToTalk && now < m_echoTailEnds) return;
            pieces = std::exchange(m_heldBack, {});
            // If someone is in the middle of a sentence when the tail ends, all held sound goes
            // out, so its beginning is kept. Otherwise only the newest piece does.
            if (!isInSentence(now)) pieces.erase(pieces.begin(), pieces.end() - 1);
        } else {
            m_heldBack.clear();
            pieces.push_back({samples, now});
        }
    }
    // Sending happens after the lock is released, so receivers do not run under it.
    for (auto& piece : pieces) (isForVoice ? m_voice : m_bargeIn).send(std::move(piece));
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

bool VoiceListeningGate::hearsSpeech(Duration now) const {
    std::lock_guard lock(m_mutex);
    return isInSentence(now);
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
