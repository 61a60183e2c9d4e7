// What a press needs besides the judge's verdict: nobody called for it, or it would run, overwrite or lose a text.
//
//     if (auto question = BeforePress::question(control, *look, scope); !question.isEmpty()) … the person reads it first
#pragma once

#include "request/RequestScope.h"
#include "screen/ScreenSnapshot.h"

namespace orvane::BeforePress {

// Empty if the person need not be asked.
QString question(const ScreenSnapshot::Element& control, const ScreenSnapshot& look,
                 const RequestScope& scope);
// "You asked for no change, and this changes forum.example": before a press or a text.
QString uncalled(const ScreenSnapshot::Element& control, const ScreenSnapshot& look,
                 const RequestScope& scope);
// Said once, if a press may change something on a page although the person only asked a question.
std::optional<QString> doubt(const ScreenSnapshot::Element& control, const ScreenSnapshot& look,
                             const RequestScope& scope);

} // namespace orvane::BeforePress
