// The voices that can read answers aloud, best first, and the one that the person chose for each language.
#pragma once

#include "base/Settings.h"
#include "foundation/SpeechVoice.h"
#include "platform/SpeechOutput.h"

namespace orvane::VoiceCatalog {

using Voice = SpeechOutput::Voice;

// Of all that are installed, those for the language.
std::vector<Voice> voices(const std::vector<Voice>& installed, AppLanguage language);
// The person's choice as long as it is installed, else the first; nothing when there is none.
std::optional<Voice> best(const std::vector<Voice>& installed, AppLanguage language,
                          const Settings& settings);
// Whether any of them sounds better than a plain one.
bool hasNaturalVoice(const std::vector<Voice>& installed, AppLanguage language);

VoiceQuality quality(const Voice& voice);
// "orvane.voice.en", where the choice is kept by its id.
QString key(AppLanguage language);

} // namespace orvane::VoiceCatalog
