// What one request sees and does in other apps' windows: a part of the request, gone with it.
//
//     auto& task = scope->part<ScreenTask>();
//     const auto* element = task.element(number);      // as the model knows it
#pragma once

#include "platform/Apps.h"
#include "screen/Letter.h"
#include "screen/ScreenSnapshot.h"

#include <map>
#include <set>

namespace orvane {

struct ScreenTask {
    // The latest look, whoever took it.
    SnapshotPointer last;
    // The look whose text the model was last given: what it calls "element 12" is that one's. Whoever gives it a text
    // sets this.
    SnapshotPointer shown;
    // The numbers that stood in that text. Absent where code chose the element, and no model.
    std::optional<std::set<int>> numbers;
    // Nothing for a number that the model was not shown: it made that up.
    const ScreenSnapshot::Element* element(int number) const {
        return shown && (!numbers || numbers->contains(number)) ? shown->element(number) : nullptr;
    }

    // One that was pressed and did not open: some desktops let no app behind others do that. Looks tell its entries.
    std::optional<ElementHandle> closedMenu;

    // The app's windows when the request last pressed something, the one in front first, and that in which it did. A new one came by
    // that press, whether it has taken the keyboard or not.
    struct Press {
        std::vector<ElementHandle> windows;
        ElementHandle in;
        Duration at;
    };
    std::optional<Press> press;

    // "Select All" was clicked last: what is cut or typed now takes the place of everything.
    bool hasSelectedAll = false;

    // What the window's last line said before a menu was opened: "6 files selected". Some file managers tell of their files
    // only there.
    QString status;

    // The site of the page that was opened for this request: looks keep to the browser window that shows it.
    std::optional<QString> host;
    // The browser's tabs when that page was last seen, and the one with the page: links lead on to other sites.
    struct Tabs {
        ElementHandle window, page;
        std::vector<ElementHandle> all;
    };
    std::optional<Tabs> tabs;

    // Where any look showed one of the people whom the person named with an address.
    std::set<QString> shownWithAddress;

    // Every field that was typed into, and what was typed.
    struct Typed {
        UINode field;
        QString text;
        std::optional<App> app;
    };
    std::vector<Typed> typed;
    bool typedInto(const UINode& field) const {
        return std::any_of(typed.begin(), typed.end(), [&](const Typed& one) { return one.field == field; });
    }

    // The field that was filled last, until anything else is done.
    std::optional<UINode> written;
    // A cell of a sheet is being written: LibreOffice says of none that it has the keyboard then.
    bool writesCell = false;

    // What was last seen in the fields of web pages, by their sites and labels.
    std::map<std::pair<QString, QString>, QString> writtenOnPages;

    // The letter that this request writes.
    Letter letter;

    // The window of its own in which the request works, a letter's or a page's, and those that were there before: looks keep to
    // it, whatever the person has in front meanwhile.
    struct OwnWindow {
        ElementHandle window;
        std::vector<ElementHandle> others;
    };
    std::optional<OwnWindow> ownWindow;

    // Apps that show a window and tell nothing of it: nobody waits for that twice.
    std::set<int> silent;

    // Windows that were minimised before they were looked at.
    std::set<quint64> restored;
    // The person was told about a sign-in page.
    bool toldOfLogin = false;
};

} // namespace orvane
