/*
 * Picks the installed voices for a language, ranks them and finds the one to use. The other
 * functions build on the order that voices gives, so its first entry is also the fallback in best.
 */
#include "voice/VoiceCatalog.h"

#include <algorithm>

namespace orvane::VoiceCatalog {

std::vector<Voice> voices(const std::vector<Voice>& installed, AppLanguage language) {
    std::vector<Voice> voices;
    for (const auto& voice : installed) {
        if (voice.language.section('-', 0, 0) == rawValue(language)) voices.push_back(voice);
    }
    // American English is what most people expect.
    auto rank = [](const Voice& voice) { return std::pair(voice.quality, voice.language == "en-US"); };
    // Quality counts first, then American English: an "en-GB" voice of quality 2 comes before an
    // "en-US" voice of quality 1. Equal voices keep their installed order.
    std::ranges::stable_sort(voices, std::greater(), rank);
    return voices;
}

std::optional<Voice> best(const std::vector<Voice>& installed, AppLanguage language,
                          const Settings& settings) {
    auto all = voices(installed, language);
    if (all.empty()) return {};
    auto chosen = std::ranges::find(all, settings.text(key(language)).value_or(""), &Voice::id);
    return chosen == all.end() ? all.front() : *chosen;
}

bool hasNaturalVoice(const std::vector<Voice>& installed, AppLanguage language) {
    return std::ranges::any_of(voices(installed, language),
                               [](const Voice& voice) { return quality(voice) > VoiceQuality::compact; });
}

// Clamping keeps the cast within 1 to 3, so 0 becomes 1 and 5 becomes 3.
VoiceQuality quality(const Voice& voice) { return VoiceQuality(std::clamp(voice.quality, 1, 3)); }

QString key(AppLanguage language) { return "orvane.voice." + rawValue(language); }

} // namespace orvane::VoiceCatalog
