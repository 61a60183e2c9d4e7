// The elements of one window, as they were read: a flat list in reading order, each before what stands in it.
#pragma once

#include "base/Clock.h"
#include "platform/ElementRoles.h"

#include <QRectF>
#include <QUrl>

#include <map>
#include <vector>

namespace orvane {

// The grip on one element. Two are equal when they mean the same one; an element that was drawn anew is another.
struct ElementHandle {
    // The app's address, and the element's own there. Only the port can read them.
    QString app;
    QString id;
    bool operator==(const ElementHandle&) const = default;
};

// What an element tells about itself at one moment.
struct ElementFacts {
    Role role = Role::group;
    Subrole subrole = Subrole::none;
    QString title;
    // What the app says beside the title, such as a tool tip.
    QString description;
    // Stands in a field as long as it is empty.
    QString placeholder;
    // "open-panel" for the desktop's file dialogs, "file-field" where a page takes files, "status-bar" for the line in which a
    // window tells of itself; else what the app's developers call it.
    QString identifier;
    // The text of a field, the number of a slider, what is chosen in a closed list, "1" for what is ticked or chosen in an
    // open one and "0" for what is not ticked. Of a text longer than `mostText` that much. A password's is never asked for.
    std::optional<QString> value;
    static constexpr int mostText = 20'000;
    // In global points.
    std::optional<QRectF> frame;
    bool focused = false;
    // Of the entries of a list, a table or a folder: what the person chose.
    bool selected = false;
    bool enabled = true;
    // Return presses it, wherever the keyboard is in its dialog.
    bool isDefault = false;
    // More stands in it, and is shown once it is pressed. Menus and lists to choose from are none.
    bool isFolded = false;
    // Of a web page.
    std::optional<QUrl> address;

    bool isSecure() const { return subrole == Subrole::password; }
    // The name by which people and models know it: the first of title, description and placeholder that says
    // something; for a text, a link or a button also what stands in it. Without blanks at its ends.
    QString label() const;

    bool operator==(const ElementFacts&) const = default;
};

struct ElementTree {
    struct Element : ElementFacts {
        ElementHandle handle;
        // The position of the element in which it stands; -1 for the first one.
        int parent = -1;
        // One past the last element that stands in it.
        int end = 0;
        int depth = 0;
    };
    struct Limits {
        int elements = 4000;
        Duration time = 2s;
        // A closed menu whose entries are told all the same, where the app knows them.
        std::optional<ElementHandle> menu{};
    };

    std::vector<Element> elements;
    // False when there were more than could be read.
    bool complete = true;
    // Parts of a page that were left out for want of a place. A browser that has just started knows none yet.
    int withoutPlace = 0;
};

// Which element of a window to read next, and what becomes of it all. For the back ends: they may have many
// questions under way at once.
//
//     ElementWalk walk(window, limits.elements);
//     while (auto next = walk.next()) walk.add(*next, facts, children);
//     return walk.finish();
//
// What comes first is read first, so that a window that is too large is at least read from its top. Near the top
// of a large window, dialogs and the element with the keyboard go before their neighbours.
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
    // Nobody can see it, or it has gone.
    void skip() { --m_underWay; }
    // What the element is in which this one stands; nothing for the first.
    const ElementFacts* parent(const Next& next) const;
    // Whether it stands somewhere inside one of these roles.
    bool isInside(const Next& next, const std::set<Role>& roles) const;
    // What was read so far.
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
