#include "screen/OrderText.h"

#include "screen/ComposeReader.h"
#include "screen/Surroundings.h"

#include <algorithm>

namespace orvane {

using Element = ScreenSnapshot::Element;

static bool isField(const Element& one) { return ElementRoles::editable.contains(one.role); }

// "Street: Lindenweg 4", "☑ Express"; empty for all that was left as it is.
static QString filledIn(const Element& one) {
    static const std::set<Role> entries{Role::row, Role::cell, Role::tab};
    auto label = one.label().simplified(), value = one.value.value_or("").simplified();
    if (one.isSecure() || (isField(one) && value.isEmpty())) return {};
    if (isField(one)) return label.isEmpty() || label == value ? value : label + ": " + value;
    return one.selected && entries.contains(one.role) ? "☑ " + label
                                                      : ComposeReader::choice(one).simplified();
}

bool OrderText::isOfMenu(const Element& link) const {
    constexpr int few = 3;
    if (link.role != Role::link) return false;
    for (const auto* around : m_look.ancestors(link.index)) {
        int links = 0;
        for (const auto& one : m_look.subtree(around->index)) {
            links += one.role == Role::link;
            bool isText = !Surroundings::isControl(one) && !isField(one) && ScreenSnapshot::says(one.name());
            if (one.role != Role::link && isText && !m_look.isInsideControl(one)) return false;
        }
        if (links > few) return true;
    }
    return false;
}

// With the names of its links, which are elements of their own: "You agree to our [terms]".
QString OrderText::written(const Element& text) const {
    auto all = text.name();
    if (!ElementRoles::text.contains(text.role)) return all.simplified();
    for (const auto& one : m_look.subtree(text.index).subspan(1)) {
        if (one.role == Role::link) all += " " + one.name();
    }
    return all.simplified();
}

// Whether the element's name only tells what one can do there.
bool OrderText::isOnlyLabel(const Element& one) const {
    if (one.role == Role::row) return m_look.hasAncestor(one.index, Role::list);
    if (one.role != Role::button && one.role != Role::menuButton)
        return isField(one) || Surroundings::isControl(one);
    // Many pages draw a list as a button with the chosen entry on it.
    return one.index == m_control.index || !m_look.hasAncestor(one.index, Role::webArea)
           || judge(one.label(), one.role).acts() || PressWords::onlyShow(one.label());
}

std::vector<OrderText::Part> OrderText::parts() const {
    std::vector<Part> parts;
    std::set<QString> labels;
    int textsFrom = 0;
    for (const auto& one : m_page) {
        bool isLabel = isOnlyLabel(one);
        auto text = filledIn(one);
        bool isFilledIn = !text.isEmpty();
        if (!isFilledIn && !isLabel && one.index >= textsFrom && !isOfMenu(one)) text = written(one);
        // A row often has the name of an element in it.
        bool isSaid = std::ranges::any_of(parts, [&](const Part& known) {
            return one.index < known.element->end && known.text.contains(text);
        });
        if (ScreenSnapshot::says(text) && (isFilledIn || !isSaid)) parts.push_back({&one, text, isFilledIn});
        if (!isLabel) continue;
        if (one.role != Role::button) labels.insert(one.label().simplified());
        textsFrom = std::max(textsFrom, one.end);
    }
    std::erase_if(parts, [&](const Part& one) { return !one.isFilledIn && labels.contains(one.text); });

    // Behind the control, the order goes on up to the next heading or the last total.
    auto end = std::ranges::find_if(parts, [&](const Part& one) {
        return one.element->role == Role::heading && one.element->index > m_control.index;
    });
    for (auto one = end; one != parts.end(); ++one) {
        // The amount may be a text of its own.
        if (PressWords::totals.isIn(one->text))
            end = std::next(one, std::min<std::ptrdiff_t>(2, parts.end() - one));
    }
    parts.erase(std::remove_if(end, parts.end(), [](const Part& one) { return !one.isFilledIn; }),
                parts.end());
    return parts;
}

QString OrderText::shortened(qsizetype mostOfTexts) const {
    constexpr int longestText = 100;
    auto all = parts();
    std::vector<Part*> texts;
    for (auto& one : all) {
        if (one.isFilledIn) continue;
        one.text = ScreenSnapshot::clip(one.text, longestText);
        texts.push_back(&one);
    }
    std::ranges::stable_sort(
        texts, {}, [&](const Part* one) { return std::abs(one->element->index - m_control.index); });
    for (auto* one : texts) {
        mostOfTexts -= one->text.size();
        if (mostOfTexts < 0) one->text.clear();
    }
    QString shown;
    for (const auto& one : all) {
        if (one.text.isEmpty()) continue;
        if (!shown.isEmpty()) shown += one.element->role == Role::heading ? "\n" : " · ";
        shown += one.text;
    }
    return shown;
}

QString OrderText::whole() const {
    // Far away, a large page may show anything.
    constexpr int near = 300;
    QString all;
    for (const auto& one : m_page) {
        if (std::abs(one.index - m_control.index) < near)
            all += one.label() + "\t" + (one.isSecure() ? "" : one.value.value_or("")) + "\n";
    }
    return all;
}

} // namespace orvane
