// The menu that a request's last click opened. An open one would take the person's next keys, so it closes again once it was
// read. It is opened anew for an entry that cannot be pressed in a closed one.
//
//     if (menu.holds(element, look)) found = co_await menu.reopen(element, screen, clock, scope);
#pragma once

#include "screen/ScreenSession.h"

namespace orvane {

class ClosedMenu {
public:
    using Element = ScreenSnapshot::Element;

    ClosedMenu() = default;
    // None yet, in a window as it is without any.
    explicit ClosedMenu(SnapshotPointer window) : m_window(std::move(window)) {}
    // The one that a press on `opener` opened in it, as `look` shows it.
    ClosedMenu with(const Element& opener, SnapshotPointer look) const;

    // Whether the element, as that look told of it, stands in the menu.
    bool holds(const Element& element, const SnapshotPointer& look) const;

    struct Found {
        SnapshotPointer look;
        Element element;
    };
    // Nothing when it does not open, or has no such entry any more.
    Task<std::optional<Found>> reopen(Element entry, ScreenSession& screen, Clock& clock,
                                      RequestScope scope) const;

private:
    bool isOfWindow(const Element& element) const;
    std::optional<Element> find(const Element& wanted, const ScreenSnapshot& look) const;

    SnapshotPointer m_window, m_look;
    // Pressed one after the other, for a menu in a menu.
    std::vector<Element> m_openers;
};

} // namespace orvane
