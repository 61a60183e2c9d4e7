// What kind of session the person has logged in to.
#pragma once

#include <QByteArray>

namespace orvane::Session {

// There the desktop, and no X server, brings keys, pictures and places; Orvane's own windows still go by XWayland.
inline bool isWayland() { return qgetenv("XDG_SESSION_TYPE") == "wayland"; }

} // namespace orvane::Session
