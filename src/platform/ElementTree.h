// The elements of one window as a flat list in reading order, each before its descendants.
#pragma once

#include "base/Clock.h"
#include "platform/ElementRoles.h"

#include <QRectF>
#include <QUrl>

#include <map>
#include <vector>

namespace orvane {

// Refers to one element. Two handles are equal when they refer to the same element; a redrawn element counts as a new one.
struct ElementHandle {
    // The app's address, and the element's id within the app. Only the port can interpret them.
    QString app;
    QString id;
    bool operator==(const ElementHandle&) const = default;
};

// The state of an element at one moment.
struct ElementFacts {
    Role role = Role::group;
    Subrole subrole = Subrole::none;
    QString title;
    // The app's text besides the title, such as a tool tip.
    QString description;
    // The hint that an empty field shows.
    QString placeholder;
    // "open-panel" for the desktop's file dialogs, "file-field" where a page takes files, "status-bar" for a window's status
    // line; else the name that the app's developers gave the element.
    QString identifier;
    // The text of a field, the number of a slider, the choice in a closed list, "1" for a ticked or chosen entry and "0" for
    // an unticked one. Longer texts are cut to `mostText`. Passwords are never read.
    std::optional<QString> value;
    static constexpr int mostText = 20'000;
    // The selected part of a text area.
    QString selectedText;
    // In global points.
    std::optional<QRectF> frame;
    bool focused = false;
    // The person chose this entry of a list, table or folder.
    bool selected = false;
    bool enabled = true;
    // Return presses it from anywhere in its dialog.
    bool isDefault = false;
    // Pressing it reveals more elements inside. Not set for menus and lists of choices.
    bool isFolded = false;
    // The address of a web page.
    std::optional<QUrl> address;

    bool isSecure() const { return subrole == Subrole::password; }
    // The name that people and models use: the first non-empty of title, description and placeholder; for texts, links and
    // buttons also their value. Trimmed.
    QString label() const;

    bool operator==(const ElementFacts&) const = default;
};

struct ElementTree {
    struct Element : ElementFacts {
        ElementHandle handle;
        // The position of the parent element; -1 for the first one.
        int parent = -1;
        // One past the last descendant.
        int end = 0;
        int depth = 0;
    };
    struct Limits {
        int elements = 4000;
        Duration time = 2s;
        // A closed menu whose entries are read all the same, if the app knows them.
        std::optional<ElementHandle> menu{};
    };

    std::vector<Element> elements;
    // False when there were more than could be read.
    bool complete = true;
    // Parts of a page that were left out because they have no position. A browser that has just started knows none.
    int withoutPlace = 0;
};

// Decides which element of a window to read next, and collects the results. For back ends, which may have many questions
// under way at once.
//
//     ElementWalk walk(window, limits.elements);
//     while (auto next = walk.next()) walk.add(*next, facts, children);
//     return walk.finish();
//
// Reads in reading order, so that of a window that is too large at least the top is read. Near the top of a large window,
// dialogs and the element with the keyboard focus go before their siblings.
class ElementWalk {
public:
    using Place = std::vector<int>;
    struct Next {
        Place place;
        ElementHandle handle;
        bool mayGoFirst = false;
    };

    ElementWalk(ElementHandle root, int mostElements);

    // Nothing while all known elements are read or under way.
    std::optional<Next> next();
    void add(Next read, ElementFacts facts, std::vector<ElementHandle> children);
    // The element is invisible or has gone.
    void skip() { --m_underWay; }
    // The facts of the parent element; null for the first element.
    const ElementFacts* parent(const Next& next) const;
    // Whether any ancestor has one of these roles.
    bool isInside(const Next& next, const std::set<Role>& roles) const;
    ElementTree finish();

private:
    struct Waiting {
        ElementHandle handle;
        bool mayGoFirst = false;
    };
    struct Read {
        ElementHandle handle;
        ElementFacts facts;
    };
    std::map<Place, Waiting> m_waiting;
    std::map<Place, Read> m_read;
    int m_underWay = 0;
    int m_mostElements;
};

} // namespace orvane
