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

// Does something when it is clicked, and does not only take the choice or the caret.
inline bool acts(const QString& role) {
    return actionable.contains(role) && !editable.contains(role) && role != "AXCell" && role != "AXRow";
}

// Only says something.
inline const std::set<QString> text{"AXStaticText", "AXHeading"};

} // namespace orvane::ElementRoles
