// Which app somebody means, in the words of a person or a model: "safari", "Google Chrome.app", a desktop file's
// id, or one word of a longer name.
#pragma once

#include "platform/Apps.h"

namespace orvane::AppFinder {

// Only apps that people open and close; nothing when none fits.
std::optional<App> running(const Apps& apps, const QString& name);
// In full: no word of a name is enough to start something.
std::optional<InstalledApp> installed(const Apps& apps, const QString& name);

// Those that open web pages.
std::vector<App> runningBrowsers(const Apps& apps);

} // namespace orvane::AppFinder
