// When the person wants to see the orb.
#pragma once

#include "base/Settings.h"

namespace orvane {

enum class OrbMode { always, autoHide, never };

QString rawValue(OrbMode mode);
OrbMode storedOrbMode(const Settings& settings);
// How long an orb that hides stays after its last use, in seconds.
double orbIdleSeconds(const Settings& settings);

} // namespace orvane
