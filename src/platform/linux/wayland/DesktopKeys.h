// The keys that a Wayland desktop keeps for itself, as its own settings say. It gives them to nobody, and tells nobody so.
#pragma once

#include <QKeyCombination>
#include <QString>

namespace orvane::DesktopKeys {

// "CTRL+ALT+space", as desktops write them down for each other; empty for a key that has no name here.
QString name(QKeyCombination key);
// Blocks for a moment, for the main thread before the person uses anything.
bool isTaken(QKeyCombination key);

// From "<Primary><Alt>space", as GNOME writes them; empty for a key that is off.
QString fromGnome(const QString& accelerator);

} // namespace orvane::DesktopKeys
