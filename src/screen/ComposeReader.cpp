#include "screen/ComposeReader.h"

#include "safety/SendGuard.h"

#include <algorithm>

namespace orvane {

bool ComposeReader::isWritingField(const ScreenSnapshot::Element& element, const ScreenSnapshot& look) {
    return ElementRoles::editable.contains(element.role) && element.role != "AXSearchField"
           && !element.isSecure() && !SendGuard::searchWords.isIn(element.label())
           && !look.hasAncestor(element.index, "AXToolbar");
}

std::optional<ComposeReader::ComposeArea> ComposeReader::area(int field, const ScreenSnapshot& look) {
    const auto* element = look.element(field);
    if (!element || !isWritingField(*element, look)) return {};
    for (const auto* around : look.ancestors(field)) {
        ComposeArea area;
        for (const auto& one : look.subtree(around->index)) {
            if (!ElementRoles::actionable.contains(one.role) || ElementRoles::editable.contains(one.role))
                continue;
            auto verdict = SendGuard::click(one.label(), one.role);
            if (!verdict.isBlocked()) continue;
            auto& control = verdict.blocked == SendGuard::Kind::call ? area.call : area.send;
            if (!control) control = one.index;
        }
        if (area.send || area.call) {
            for (const auto& one : look.subtree(around->index)) {
                if (isWritingField(one, look)) area.fields.push_back(one.index);
            }
            return area;
        }
        if (around->role == "AXWebArea") return {};
    }
    return {};
}

std::vector<ComposeReader::ComposeArea> ComposeReader::areas(const ScreenSnapshot& look) {
    std::vector<ComposeArea> all;
    for (const auto& element : look.elements) {
        auto area = ComposeReader::area(element.index, look);
        if (area && !std::ranges::count(all, *area)) all.push_back(std::move(*area));
    }
    return all;
}

} // namespace orvane
