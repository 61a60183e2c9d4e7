// When the person wants to see the orb.
#pragma once

#include "base/Settings.h"

namespace orvane {

// The settings of the orb: when it shows, how long it stays, and its place.
namespace OrbSetting {
inline constexpr auto mode = "orvane.orb.mode", idleSeconds = "orvane.orb.idleSeconds",
                      centre = "orvane.orb.centre";
}

enum class OrbMode { always, autoHide, never };

QString rawValue(OrbMode mode);
OrbMode storedOrbMode(const Settings& settings);
// How many seconds an orb with auto-hide stays after its last use.
double orbIdleSeconds(const Settings& settings);

} // namespace orvane
