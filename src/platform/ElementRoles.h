// The roles of elements in other apps' windows.
#pragma once

#include <QString>

#include <set>

namespace orvane {

enum class Role {
    // A container without a more specific role.
    group,
    button,
    cell,
    checkBox,
    comboBox,
    // A dialog inside a window; one with a window of its own is a `window` with Subrole::dialog.
    dialog,
    heading,
    image,
    // A spin box.
    incrementor,
    link,
    list,
    menu,
    menuBar,
    menuButton,
    menuItem,
    outline,
    popUpButton,
    progressIndicator,
    radioButton,
    row,
    scrollArea,
    scrollBar,
    searchField,
    slider,
    splitGroup,
    staticText,
    tab,
    tabGroup,
    table,
    textArea,
    textField,
    toolbar,
    webArea,
    window,
};

enum class Subrole {
    none,
    // Asks the person something.
    dialog,
    // The fields that a web page submits together.
    form,
    password,
    terminal,
    // Closes, minimises or maximises the app's own window.
    windowButton,
};

namespace ElementRoles {

// "AXButton": the name that models read.
QString name(Role role);

inline const std::set<Role> editable{Role::textField, Role::textArea, Role::comboBox, Role::searchField};

// Can be clicked, chosen or typed into.
inline const std::set<Role> actionable{
    Role::button,   Role::link,        Role::textField,   Role::textArea, Role::searchField, Role::comboBox,
    Role::checkBox, Role::radioButton, Role::popUpButton, Role::menuItem, Role::menuButton,  Role::tab,
    Role::cell,     Role::row,         Role::incrementor, Role::slider};

// A click triggers something, instead of only selecting or placing the caret.
inline bool acts(Role role) {
    return actionable.contains(role) && !editable.contains(role) && role != Role::cell && role != Role::row;
}

inline const std::set<Role> text{Role::staticText, Role::heading};

} // namespace ElementRoles

} // namespace orvane
