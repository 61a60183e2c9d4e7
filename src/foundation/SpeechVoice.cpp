/*
 * Picks fixed values by language and quality: a language other than English gets the Vietnamese
 * voice, and enhanced gets the same values as premium.
 */
#include "foundation/SpeechVoice.h"

namespace orvane {

SpeechVoice SpeechVoice::of(AppLanguage language, VoiceQuality quality) {
    bool compact = quality == VoiceQuality::compact;
    if (language == AppLanguage::en) {
        return compact ? SpeechVoice{"en-US", 0.50f, 1.02f} : SpeechVoice{"en-US", 0.52f, 1.0f};
    }
    return compact ? SpeechVoice{"vi-VN", 0.46f, 1.05f} : SpeechVoice{"vi-VN", 0.50f, 1.0f};
}

} // namespace orvane
