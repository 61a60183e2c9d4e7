// What kind of session the person has logged in to.
#pragma once

#include <QByteArray>

namespace orvane::Session {

// There the desktop, and no X server, brings keys, pictures and places; Orvane's own windows still go by XWayland.
inline bool isWayland() { return qgetenv("XDG_SESSION_TYPE") == "wayland"; }

enum class Desktop { gnome, kde, other };
inline Desktop desktop() {
    auto names = qgetenv("XDG_CURRENT_DESKTOP");
    if (names.contains("GNOME")) return Desktop::gnome;
    return names.contains("KDE") ? Desktop::kde : Desktop::other;
}

} // namespace orvane::Session
