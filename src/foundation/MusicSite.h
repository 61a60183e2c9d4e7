// The web site where the person listens to music, from the setting "orvane.music.template": an address in which "{query}"
// stands for the search words.
#pragma once

#include "base/Settings.h"

#include <QUrl>

namespace orvane::MusicSite {

constexpr const char* setting = "orvane.music.template";

// The address that searches for the words, or the plain site without a "{query}". Absent if the setting is unusable.
std::optional<QUrl> address(const QString& query, const Settings& settings);
bool isConfigured(const Settings& settings);
// Whether the address has a place for search words.
bool searches(const Settings& settings);

} // namespace orvane::MusicSite
