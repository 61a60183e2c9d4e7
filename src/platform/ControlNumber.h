// The numbers that sliders and fields with small buttons hold, as people write them.
#pragma once

#include "platform/ElementRoles.h"

#include <optional>

namespace orvane::ControlNumber {

// Holds a number and no text. Accessibility::setText takes one for it.
inline bool isHeldBy(Role role) { return role == Role::slider || role == Role::incrementor; }

// "70", "2,5" or "800 px": with at most a unit after it.
std::optional<double> in(const QString& text);

} // namespace orvane::ControlNumber
