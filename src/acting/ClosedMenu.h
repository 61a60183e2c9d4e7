// The menu that a request's last click opened. An open menu would take the person's next keys, so it closes once it is
// read. It opens again for an entry that cannot be pressed in a closed menu.
//
//     if (menu.holds(element, look)) found = co_await menu.reopen(element, screen, clock, scope);
#pragma once

#include "screen/ScreenSession.h"

namespace orvane {

class ClosedMenu {
public:
    using Element = ScreenSnapshot::Element;

    ClosedMenu() = default;
    // No menu yet; `window` shows the window without one.
    explicit ClosedMenu(SnapshotPointer window) : m_window(std::move(window)) {}
    // The menu that a press on `opener` opened in this one, as `look` shows it.
    ClosedMenu with(const Element& opener, SnapshotPointer look) const;

    // Whether the look shows the menu as if it were open.
    bool isShownIn(const SnapshotPointer& look) const { return m_look && look == m_look; }
    // Whether the element of that look is in the menu.
    bool holds(const Element& element, const SnapshotPointer& look) const;

    struct Found {
        SnapshotPointer look;
        Element element;
    };
    // Nothing when the menu does not open, or no longer has the entry.
    Task<std::optional<Found>> reopen(Element entry, ScreenSession& screen, Clock& clock,
                                      RequestScope scope) const;

private:
    bool isOfWindow(const Element& element) const;
    std::optional<Element> find(const Element& wanted, const ScreenSnapshot& look) const;

    SnapshotPointer m_window, m_look;
    // Pressed one after the other, to reach a submenu.
    std::vector<Element> m_openers;
};

} // namespace orvane
