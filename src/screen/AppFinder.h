// Finds the app that somebody means: "safari", "Google Chrome.app", a desktop file's id, or one word of a longer name.
#pragma once

#include "platform/Apps.h"

namespace orvane::AppFinder {

// Only finds apps that people open and close; nothing when none fits.
std::optional<App> running(const Apps& apps, const QString& name);
// One word of a name is enough where a single app has it: "Writer" is "LibreOffice Writer".
std::optional<InstalledApp> installed(const Apps& apps, const QString& name);

std::vector<App> runningBrowsers(const Apps& apps);

} // namespace orvane::AppFinder
