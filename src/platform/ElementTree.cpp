/*
 * Walks a window's elements in reading order and flattens them into a list. A place is the path of
 * child indices from the root, so the maps' lexicographic order puts a parent before its
 * descendants and siblings in sequence. Each element that `next` hands out must come back through
 * `add` or `skip`, or the count under way stays too high. `add` queues the children, and `finish`
 * empties the results.
 */
#include "platform/ElementTree.h"

namespace orvane {

QString ElementFacts::label() const {
    for (const auto* text : {&title, &description, &placeholder}) {
        if (auto name = text->trimmed(); !name.isEmpty()) return name;
    }
    // A field's value is its content and a tick box's is "1" or "0", so only these roles are named
    // by it.
    static const std::set<Role> namedByText{Role::staticText, Role::link, Role::button, Role::heading,
                                            Role::menuItem};
    return value && !isSecure() && namedByText.contains(role) ? value->trimmed() : QString();
}

ElementWalk::ElementWalk(ElementHandle root, int mostElements) : m_mostElements(mostElements) {
    m_waiting.emplace(Place{0}, Waiting{std::move(root)});
}

std::optional<ElementWalk::Next> ElementWalk::next() {
    // Elements under way count too, so that parallel questions cannot exceed the limit.
    if (m_waiting.empty() || int(m_read.size()) + m_underWay >= m_mostElements) return {};
    ++m_underWay;
    auto first = m_waiting.extract(m_waiting.begin());
    return Next{std::move(first.key()), std::move(first.mapped().handle), first.mapped().mayGoFirst};
}

static bool goesFirst(const ElementFacts& facts) { return facts.focused || facts.role == Role::dialog; }

void ElementWalk::add(Next read, ElementFacts facts, std::vector<ElementHandle> children) {
    --m_underWay;
    auto place = std::move(read.place);
    constexpr int ahead = -1'000'000;
    // The third child {0, 2} becomes {0, -999998}. Its descendants inherit that path, so they are
    // read before the waiting siblings, and the finished list keeps this order.
    if (read.mayGoFirst && goesFirst(facts)) place.back() += ahead;
    bool choosesFirst = children.size() >= 4 && place.size() <= 6;
    auto child = place;
    child.push_back(0);
    for (auto& handle : children) {
        m_waiting.emplace(child, Waiting{std::move(handle), choosesFirst});
        ++child.back();
    }
    m_read.emplace(std::move(place), Read{std::move(read.handle), std::move(facts)});
}

const ElementFacts* ElementWalk::parent(const Next& next) const {
    auto found = m_read.find(Place(next.place.begin(), next.place.end() - 1));
    return found == m_read.end() ? nullptr : &found->second.facts;
}

bool ElementWalk::isInside(const Next& next, const std::set<Role>& roles) const {
    for (auto place = next.place; place.size() > 1;) {
        place.pop_back();
        if (roles.contains(m_read.at(place).facts.role)) return true;
    }
    return false;
}

ElementTree ElementWalk::finish() {
    ElementTree tree{.complete = m_waiting.empty() && m_underWay == 0};
    tree.elements.reserve(m_read.size());
    // The ancestors of the next element, outermost first.
    std::vector<int> open;
    for (auto& [place, read] : m_read) {
        int index = int(tree.elements.size());
        // After {0}, {0, 0} and {0, 0, 0}, the place {0, 1} closes the last two with end 3 and
        // leaves {0} as the parent.
        while (open.size() >= place.size()) {
            tree.elements[size_t(open.back())].end = index;
            open.pop_back();
        }
        ElementTree::Element element{std::move(read.facts)};
        element.handle = std::move(read.handle);
        element.parent = open.empty() ? -1 : open.back();
        element.depth = int(open.size());
        tree.elements.push_back(std::move(element));
        open.push_back(index);
    }
    for (int index : open) tree.elements[size_t(index)].end = int(tree.elements.size());
    m_read.clear();
    return tree;
}

} // namespace orvane
