// Decides who gets each piece of sound: the voice input, the listener for "stop" while Orvane speaks, or nobody. Any
// thread: the sound service calls `take`, the main thread sets the rest.
#pragma once

#include "voice/AdaptiveVoiceDetector.h"
#include "voice/SoundPiece.h"

namespace orvane {

class VoiceListeningGate {
public:
    VoiceListeningGate(SoundSink voice, SoundSink bargeIn)
        : m_voice(std::move(voice)), m_bargeIn(std::move(bargeIn)) {}

    void take(const Samples& samples, Duration now);

    void setMicMuted(bool muted);
    // While the person holds the key, everything is meant for Orvane.
    void setHoldingToTalk(bool holding);
    void setSpeaking(bool speaking);
    // Until then the room echoes Orvane's voice. Only a person who speaks past this time is heard, from their first word.
    void setEchoTail(Duration end);
    // Whether the person is in the middle of a sentence.
    bool hearsSpeech(Duration now) const;

    // The loudness of the latest sound. 0 after `forgetLevel` until the next sound.
    float level() const;
    void forgetLevel();

private:
    bool isInSentence(Duration now) const { return m_lastSpeech && now - *m_lastSpeech < 150ms; }

    mutable std::mutex m_mutex;
    bool m_isMicMuted = false;
    bool m_isHoldingToTalk = false;
    bool m_isSpeaking = false;
    Duration m_echoTailEnds{0};
    // The sound since the echo tail began.
    std::vector<SoundPiece> m_heldBack;
    AdaptiveVoiceDetector m_detector;
    std::optional<Duration> m_lastSpeech;
    float m_level = 0;

    const SoundSink m_voice, m_bargeIn;
};

} // namespace orvane
