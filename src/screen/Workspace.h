// What the person has open, as a short text for the model.
//
//     Active: Mail — "Inbox"
//     Open apps: Mail ("Inbox"), Notes
#pragma once

#include "platform/Platform.h"
#include "screen/FocusMemory.h"

#include <vector>

namespace orvane::Workspace {

// The title of the app's front window; empty if there is none.
QString windowTitle(const Platform& computer, const App& app);

// `active` is the app that the request is about. `browserTabs` are lines of their own about the browsers' tabs.
// Empty when nothing is open.
QString describe(const Platform& computer, const std::optional<App>& active,
                 const std::vector<QString>& browserTabs = {});

} // namespace orvane::Workspace
