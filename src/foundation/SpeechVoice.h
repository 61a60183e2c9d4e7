// How spoken answers sound: which system voice speaks a language, how fast and how high.
#pragma once

#include "foundation/AppLanguage.h"

namespace orvane {

// The quality of an installed voice, from the voice catalogue. Basic voices are slowed down a little.
enum class VoiceQuality { compact = 1, enhanced, premium };

struct SpeechVoice {
    QString languageCode;
    // 0.5 is a voice's usual speed, 1.0 its usual pitch.
    float rate = 0.5f;
    float pitch = 1.0f;

    static SpeechVoice of(AppLanguage language, VoiceQuality quality = VoiceQuality::premium);
    bool operator==(const SpeechVoice&) const = default;
};

} // namespace orvane
