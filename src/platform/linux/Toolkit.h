// What the apps of a toolkit do in a way of their own. One row for each toolkit stands in Toolkit.cpp; an app of any other
// does nothing of this.
#pragma once

#include <QString>

namespace orvane {

struct Toolkit {
    // As its apps tell them; the version by its beginning.
    const char* name = "";
    const char* version = "";

    // The place of an element in its window, not on the screen.
    bool countsPlacesFromWindow = false;
    // No element says that it is showing, only that it is visible.
    bool saysOnlyVisible = false;
    // No entry of an open menu says that it is showing, and those of closed menus keep their places.
    bool confusesMenus = false;
    // An element without a name goes by its class, and a dialog is a group like others.
    bool namesByClass = false;
    // Controls that were made in a box that was switched off are boxes themselves.
    bool forgetsControls = false;
    // An element that had the keyboard goes on saying that it has it.
    bool keepsOldFocus = false;
    // So does a button of a toolbar that was pressed, for as long as its window is open.
    bool toolbarsKeepFocus = false;
    // The chosen tab says that it has the keyboard, wherever that is.
    bool givesTabsFocus = false;
    // The rows of a tree are told one row too high for a click.
    bool misplacesRows = false;
    // Web pages, whose elements have attributes. A closed list may tell what is chosen only as the name of its menu.
    bool showsPages = false;
    // Toolbars and lists scroll, and do not say so.
    bool hidesScrolling = false;

    // A window stays where it is when one of its elements is given the keyboard.
    bool staysBehind = false;
    // A text that is set in a field of one line appears there, and the app never hears of it.
    bool missesNewText = false;
    // Nor does a page of a number.
    bool missesNewNumbers = false;
    // A text that is set whole counts as saved: the app would close without a question, and it would be lost.
    bool takesNewTextForSaved = false;

    static const Toolkit& named(const QString& name, const QString& version);
};

} // namespace orvane
