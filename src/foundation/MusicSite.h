// The web site on which the person listens to music, from the setting "orvane.music.template": an address in which
// "{query}" stands for what to search.
#pragma once

#include "base/Settings.h"

#include <QUrl>

namespace orvane::MusicSite {

constexpr const char* setting = "orvane.music.template";

// The address that searches for the words, or the site's own when it takes none; nothing without a usable one.
std::optional<QUrl> address(const QString& query, const Settings& settings);
bool isConfigured(const Settings& settings);
// Whether the site's address says how to search it.
bool searches(const Settings& settings);

} // namespace orvane::MusicSite
