// What the elements in other apps' windows are.
#pragma once

#include <QString>

#include <set>

namespace orvane {

enum class Role {
    // Holds others, and is nothing more that we know of.
    group,
    button,
    cell,
    checkBox,
    // A field with a list to choose from.
    comboBox,
    // A dialog within a window; one that is a window of its own has Subrole::dialog.
    dialog,
    heading,
    image,
    // A number with small buttons that change it.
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
    // A window that asks something.
    dialog,
    // What a page hands in together.
    form,
    password,
    terminal,
    // Closes, hides or enlarges the app's own window.
    windowButton,
};

namespace ElementRoles {

// "AXButton": the word that models read.
QString name(Role role);

// Takes typed text.
inline const std::set<Role> editable{Role::textField, Role::textArea, Role::comboBox, Role::searchField};

// Can be clicked, chosen or typed into.
inline const std::set<Role> actionable{
    Role::button,   Role::link,        Role::textField,   Role::textArea, Role::searchField, Role::comboBox,
    Role::checkBox, Role::radioButton, Role::popUpButton, Role::menuItem, Role::menuButton,  Role::tab,
    Role::cell,     Role::row,         Role::incrementor, Role::slider};

// Does something when it is clicked, and does not only take the choice or the caret.
inline bool acts(Role role) {
    return actionable.contains(role) && !editable.contains(role) && role != Role::cell && role != Role::row;
}

// Only says something.
inline const std::set<Role> text{Role::staticText, Role::heading};

} // namespace ElementRoles

} // namespace orvane
