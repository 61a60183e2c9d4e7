// The address bar of a browser: what stands there is opened, and it goes online while it is still being typed. So the rules
// for opening addresses hold for every text that gets there, for Return in it, and for what it suggests.
#pragma once

#include "acting/ScreenAgentTools.h"
#include "tools/Leaving.h"

namespace orvane::AddressBar {

bool is(const ScreenSnapshot::Element& field, const ScreenSnapshot& look);

// Nothing when the text may be opened; else what to tell the model.
std::optional<QString> refusal(const QString& text, const ScreenAgentTools::Services& services,
                               const RequestScope& scope);

// What leaves with a text that gets into a field: its page reads it at once, and so does the site that the address bar opens.
Leaving::Parcel parcel(const ScreenSnapshot::Element& field, const ScreenSnapshot& look, const QString& text,
                       const RequestScope& scope);

// As `refusal`, for a click on what the bar suggests while it has the keyboard, and on a link.
std::optional<QString> refusalForClick(const ScreenSnapshot::Element& element, const ScreenSnapshot& look,
                                       const ScreenAgentTools::Services& services, const RequestScope& scope);

} // namespace orvane::AddressBar
