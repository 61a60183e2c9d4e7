// The roles of elements in other apps' windows, by the names that the accessibility port gives them.
#pragma once

#include <QString>

#include <set>

namespace orvane::ElementRoles {

// Takes typed text.
inline const std::set<QString> editable{"AXTextField", "AXTextArea", "AXComboBox", "AXSearchField"};

// Can be clicked, chosen or typed into.
inline const std::set<QString> actionable{
    "AXButton",   "AXLink",        "AXTextField",          "AXTextArea",    "AXSearchField", "AXComboBox",
    "AXCheckBox", "AXRadioButton", "AXPopUpButton",        "AXMenuItem",    "AXMenuButton",  "AXTab",
    "AXCell",     "AXRow",         "AXDisclosureTriangle", "AXIncrementor", "AXSlider"};

// Only says something.
inline const std::set<QString> text{"AXStaticText", "AXHeading"};

} // namespace orvane::ElementRoles
