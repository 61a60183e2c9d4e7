/*
 * Looks up a role's accessibility name in a table, with the role's enum value as the index.
 */
#include "platform/ElementRoles.h"

namespace orvane {

// In the order of the roles.
static constexpr const char* names[] = {
    "AXGroup",       "AXButton",     "AXCell",        "AXCheckBox",  "AXComboBox",    "AXDialog",
    "AXHeading",     "AXImage",      "AXIncrementor", "AXLink",      "AXList",        "AXMenu",
    "AXMenuBar",     "AXMenuButton", "AXMenuItem",    "AXOutline",   "AXPopUpButton", "AXProgressIndicator",
    "AXRadioButton", "AXRow",        "AXScrollArea",  "AXScrollBar", "AXSearchField", "AXSlider",
    "AXSplitGroup",  "AXStaticText", "AXTab",         "AXTabGroup",  "AXTable",       "AXTextArea",
    "AXTextField",   "AXToolbar",    "AXWebArea",     "AXWindow",
};
// Stops the build when a role is added without a name, as long as `window` stays the last role.
// Two swapped names would still compile.
static_assert(std::size(names) == size_t(Role::window) + 1);

QString ElementRoles::name(Role role) { return names[int(role)]; }

} // namespace orvane
