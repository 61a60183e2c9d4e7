// The kind of the person's desktop session.
#pragma once

#include <QByteArray>

namespace orvane::Session {

// There the desktop, not an X server, provides keys, pictures and positions. Our own windows still use XWayland.
inline bool isWayland() { return qgetenv("XDG_SESSION_TYPE") == "wayland"; }

enum class Desktop { gnome, kde, other };
inline Desktop desktop() {
    auto names = qgetenv("XDG_CURRENT_DESKTOP");
    if (names.contains("GNOME")) return Desktop::gnome;
    return names.contains("KDE") ? Desktop::kde : Desktop::other;
}

} // namespace orvane::Session
