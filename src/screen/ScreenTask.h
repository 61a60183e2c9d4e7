// What one request sees and does in other apps' windows: a part of the request, gone with it.
//
//     auto& task = scope->part<ScreenTask>();
//     const auto* element = task.element(number);      // as the model knows it
#pragma once

#include "platform/Apps.h"
#include "screen/ReadBack.h"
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

    // The e-mails that were opened with a recipient and a text.
    struct Begun {
        QString to;
        QString text;
    };
    std::vector<Begun> begun;

    // What a recipients field made of the addresses typed into it: "Lan Phạm" of "lan@example.com".
    std::map<QString, QString> chips;

    // What was last seen in the fields of web pages, by their sites and labels.
    std::map<std::pair<QString, QString>, QString> writtenOnPages;

    // The Send button of the e-mail into which a letter is written for this request, and whether the letter stands there.
    std::optional<UINode> writtenEmail;
    bool wroteLetter = false;
    // The texts of letters to others of this request, each in an e-mail of its own, which no other letter may replace.
    std::vector<QString> otherLetters;
    bool isOtherLetter(const QString& body) const {
        return std::any_of(otherLetters.begin(), otherLetters.end(),
                           [text = ReadBack::normalized(body)](const QString& other) {
                               return text.contains(ReadBack::normalized(other));
                           });
    }
    // Its window, or that of a page opened beside one of the person, and those that were there before: looks keep to it,
    // whatever the person has in front meanwhile.
    struct LetterWindow {
        ElementHandle window;
        std::vector<ElementHandle> others;
    };
    std::optional<LetterWindow> letterWindow;

    // The files attached for this request: their paths by their names. And whether the person refused to pick one.
    std::map<QString, QString> attached;
    bool refusedToAttach = false;

    // The draft that the person is shown, or was last: only this one may go out.
    struct PreparedSend {
        QString fingerprint;
        ScreenSnapshot::Element control;
        QString site;
        // The stamps of the attached files, by their paths: some apps read them only when they send.
        std::map<QString, QString> files;
    };
    std::optional<PreparedSend> prepared;

    // Apps that show a window and tell nothing of it: nobody waits for that twice.
    std::set<int> silent;

    // Windows that were minimised before they were looked at.
    std::set<quint64> restored;
    // The person was told about a sign-in page.
    bool toldOfLogin = false;
};

} // namespace orvane
