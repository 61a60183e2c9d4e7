// The keys that a Wayland desktop reserves, according to its settings. It gives them to no program, and reports no error.
#pragma once

#include <QKeyCombination>
#include <QString>

namespace orvane::DesktopKeys {

// "CTRL+ALT+space", the notation that desktops share; empty for a key that is not supported here.
QString name(QKeyCombination key);
// Blocks for a moment: call it on the main thread only before the person uses anything.
bool isTaken(QKeyCombination key);

// Converts GNOME's notation, "<Primary><Alt>space"; empty for a disabled shortcut.
QString fromGnome(const QString& accelerator);

} // namespace orvane::DesktopKeys
