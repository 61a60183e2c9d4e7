// How a toolkit's apps differ in what they report and accept. Toolkit.cpp has a row for each toolkit with such quirks.
#pragma once

#include <QString>

namespace orvane {

struct Toolkit {
    // As the apps report them. `version` is only the beginning.
    const char* name = "";
    const char* version = "";

    // Elements report their place in the window, not on the screen.
    bool countsPlacesFromWindow = false;
    // No element says that it is showing, only that it is visible.
    bool saysOnlyVisible = false;
    // No entry of an open menu says that it is showing, and entries of closed menus keep their places.
    bool confusesMenus = false;
    // An element without a name reports its class as its name, and a dialog reports that it is a group.
    bool namesByClass = false;
    // Controls that were made in a box while it was switched off report that they are boxes themselves.
    bool forgetsControls = false;
    // An element still claims the keyboard after it has lost it.
    bool keepsOldFocus = false;
    // A pressed toolbar button claims the keyboard for as long as its window is open.
    bool toolbarsKeepFocus = false;
    // The chosen tab always claims the keyboard.
    bool givesTabsFocus = false;
    // A tree reports its rows one row too high for a click.
    bool misplacesRows = false;
    // A list that was sorted still reports its rows in their old order.
    bool keepsOldRows = false;
    // Says which of its windows has the keyboard only once somebody listens for that.
    bool wantsListener = false;
    // Shows web pages, whose elements have attributes. A closed list may report its choice only as the name of its menu.
    bool showsPages = false;
    // Toolbars and lists scroll without saying so.
    bool hidesScrolling = false;

    // A window does not come to the front when one of its elements gets the keyboard.
    bool staysBehind = false;
    // Text that is set in a one-line field appears there, but the app does not notice it.
    bool missesNewText = false;
    // A web page does not notice a number that is set.
    bool missesNewNumbers = false;
    // Text that is set as a whole counts as saved: the app would close without a question, and the text would be lost.
    bool takesNewTextForSaved = false;

    static const Toolkit& named(const QString& name, const QString& version);
};

} // namespace orvane
