// Tells the desktop, as launchers do on an X server, that the person starts something now. What takes up the start may come to
// the front.
#pragma once

#include <QString>

namespace orvane::StartNotice {

// Gives the name of the start, for whoever takes it up.
QString announce(const QString& app);

} // namespace orvane::StartNotice
