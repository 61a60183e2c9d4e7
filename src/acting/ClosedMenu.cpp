#include "acting/ClosedMenu.h"

#include <algorithm>

namespace orvane {

ClosedMenu ClosedMenu::with(const Element& opener, SnapshotPointer look) const {
    auto menu = *this;
    menu.m_openers.push_back(opener);
    menu.m_look = std::move(look);
    return menu;
}

bool ClosedMenu::holds(const Element& element, const SnapshotPointer& look) const {
    return m_look && m_look == look && !isOfWindow(element);
}

// Some apps recreate their elements for each look.
bool ClosedMenu::isOfWindow(const Element& element) const {
    return std::ranges::any_of(m_window->elements, [&](const Element& one) {
        return one.node == element.node
               || (one.role == element.role && one.label() == element.label() && one.frame == element.frame);
    });
}

std::optional<ScreenSnapshot::Element> ClosedMenu::find(const Element& wanted,
                                                        const ScreenSnapshot& look) const {
    const Element* nearest = nullptr;
    auto distance = [&](const Element& one) { return std::abs(one.index - wanted.index); };
    for (const auto& one : look.elements) {
        if (one.node == wanted.node) return one;
        bool isAlike =
            one.role == wanted.role && one.label() == wanted.label() && isOfWindow(one) == isOfWindow(wanted);
        if (isAlike && (!nearest || distance(one) < distance(*nearest))) nearest = &one;
    }
    return nearest ? std::optional(*nearest) : std::nullopt;
}

Task<std::optional<ClosedMenu::Found>> ClosedMenu::reopen(Element entry, ScreenSession& screen, Clock& clock,
                                                          RequestScope scope) const {
    constexpr Duration longest = 1500ms;
    auto path = m_openers;
    path.push_back(entry);
    for (size_t i = 0; i < path.size(); ++i) {
        bool isEntry = i + 1 == path.size();
        std::optional<ElementFacts> now;
        if (!isEntry) now = co_await path[i].node.read();
        std::optional<Found> found;
        if (now) found = Found{m_window, path[i]};
        for (auto start = clock.steady(); !found && clock.steady() - start < longest;) {
            try {
                auto look = co_await screen.look(scope);
                if (auto element = find(path[i], *look)) found = Found{look, *element};
            } catch (const ScreenFailure&) {
                // Between two menus, no window can be read.
            }
            if (!found) co_await clock.sleep(80ms, scope.stop);
        }
        if (!found || isEntry) co_return found;
        bool isPressed = co_await found->element.node.press(scope.stop);
        if (!isPressed) isPressed = co_await screen.click(found->element.node, scope);
        if (!isPressed) co_return std::nullopt;
    }
    co_return std::nullopt;
}

} // namespace orvane
