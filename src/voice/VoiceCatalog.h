// The voices that can read answers aloud, best first, and the person's choice for each language.
#pragma once

#include "base/Settings.h"
#include "foundation/SpeechVoice.h"
#include "platform/SpeechOutput.h"

namespace orvane::VoiceCatalog {

using Voice = SpeechOutput::Voice;

std::vector<Voice> voices(const std::vector<Voice>& installed, AppLanguage language);
// The person's choice if it is installed, else the first voice. Absent when there is none.
std::optional<Voice> best(const std::vector<Voice>& installed, AppLanguage language,
                          const Settings& settings);
// Whether a voice sounds better than a basic one.
bool hasNaturalVoice(const std::vector<Voice>& installed, AppLanguage language);

VoiceQuality quality(const Voice& voice);
// "orvane.voice.en": the setting with the id of the chosen voice.
QString key(AppLanguage language);

} // namespace orvane::VoiceCatalog
