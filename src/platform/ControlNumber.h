// The numbers in sliders and spin boxes, as people write them.
#pragma once

#include "platform/ElementRoles.h"

#include <optional>

namespace orvane::ControlNumber {

// The control holds a number instead of text. Accessibility::setText accepts the number as text.
inline bool isHeldBy(Role role) { return role == Role::slider || role == Role::incrementor; }

// Accepts "70", "2,5" and "800 px": a number and at most a unit.
std::optional<double> in(const QString& text);

} // namespace orvane::ControlNumber
