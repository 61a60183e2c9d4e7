// A browser's address bar goes online while somebody is still typing. So the rules for opening addresses hold for every
// text written there, for Return in it, and for its suggestions.
#pragma once

#include "acting/ScreenAgentTools.h"
#include "tools/Leaving.h"

namespace orvane::AddressBar {

bool is(const ScreenSnapshot::Element& field, const ScreenSnapshot& look);

// The refusal for the model; nothing when the text may be opened.
std::optional<QString> refusal(const QString& text, const ScreenAgentTools::Services& services,
                               const RequestScope& scope);

// What would leave with a text in this field: its page reads it at once, and so does the site that an address opens.
Leaving::Parcel parcel(const ScreenSnapshot::Element& field, const ScreenSnapshot& look, const QString& text,
                       const RequestScope& scope);

// Like `refusal`, for a click on a link, or on a suggestion while the bar has the keyboard.
std::optional<QString> refusalForClick(const ScreenSnapshot::Element& element, const ScreenSnapshot& look,
                                       const ScreenAgentTools::Services& services, const RequestScope& scope);

} // namespace orvane::AddressBar
