// Announces to the desktop, as launchers do on an X server, that the person starts an app. The app that takes up this start
// may come to the front.
#pragma once

#include <QString>

namespace orvane::StartNotice {

// Returns the id of the start, for the app that takes it up.
QString announce(const QString& app);

} // namespace orvane::StartNotice
