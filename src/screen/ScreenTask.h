// What one request sees and does in other apps' windows: a part of the request, gone with it.
//
//     auto& task = scope->part<ScreenTask>();
//     const auto* element = task.element(number);      // as the model knows it
#pragma once

#include "platform/Accessibility.h"
#include "platform/Apps.h"
#include "platform/Windows.h"
#include "screen/Letter.h"
#include "screen/ScreenSnapshot.h"

#include <map>
#include <set>

namespace orvane {

struct ScreenTask {
    // The latest look, even if the model did not read it.
    SnapshotPointer last;
    // Which of the Windows it shows (their ids): several while that is unclear, the likeliest first.
    std::vector<quint64> windows;
    // The look that the model last read, to which its "element 12" belongs. Set this whenever it gets a look's text.
    SnapshotPointer shown;
    // The numbers in that text. Absent if code chose the element, not the model.
    std::optional<std::set<int>> numbers;
    // Nothing for a number that the model was not shown, and made up.
    const ScreenSnapshot::Element* element(int number) const {
        return shown && (!numbers || numbers->contains(number)) ? shown->element(number) : nullptr;
    }

    // A menu that was pressed but stayed closed: some desktops open none in the background. Looks include its entries.
    std::optional<ElementHandle> closedMenu;

    // The last press: the app's windows at that time, the front one first, and the window with the pressed element. A newer
    // window comes from that press, with or without the keyboard.
    struct Press {
        std::vector<ElementHandle> windows;
        ElementHandle in;
        Duration at;
    };
    std::optional<Press> press;

    // The entry whose control opened the last menu: "holiday.jpg".
    QString menuOf;
    // The status line from before a menu opened: "6 files selected". Some file managers show the selection only there.
    QString status;

    // The site of the page that was opened for this request: looks keep to the browser window that shows it.
    std::optional<QString> host;
    // The browser's tabs when that page was last seen, and the tab with the page: its links may lead to other sites.
    struct Tabs {
        ElementHandle window, page;
        std::vector<ElementHandle> all;
    };
    std::optional<Tabs> tabs;
    // The request went to another tab of the person's.
    bool hasChangedTab = false;

    // Texts from all looks that showed a named person with an address.
    std::set<QString> shownWithAddress;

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
    // A spreadsheet cell is being written. LibreOffice then reports no cell as focused.
    bool writesCell = false;

    // The last texts in the fields of web pages, by site and label.
    std::map<std::pair<QString, QString>, QString> writtenOnPages;

    Letter letter;

    // The request's own window, for a letter, a document or a page, and the older ones. Looks keep to it, whatever is in front.
    struct OwnWindow {
        ElementHandle window;
        std::vector<ElementHandle> others;
        // Nothing while its app does not report it.
        static Task<std::optional<OwnWindow>> of(Window window, Accessibility& accessibility);
    };
    std::optional<OwnWindow> ownWindow;

    // Apps with a window that cannot be read. Looks wait for them only once.
    std::set<int> silent;

    // Windows that were minimised before a look.
    std::set<quint64> restored;
    bool toldOfLogin = false;
};

} // namespace orvane
