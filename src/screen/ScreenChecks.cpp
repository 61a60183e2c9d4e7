/*
 * Compares an earlier look at a window with fresh reads of its elements, to tell whether a field
 * has the keyboard, where it went after a redraw, and what stands around it. Elements are
 * recognised by their node where possible, and otherwise by role, label and position. The
 * coroutines take their element, look and scope by value, so these outlive each wait. When the
 * evidence does not suffice, the answer is false, null or empty. Only chip changes shared state:
 * it records names in the letter of the ScreenTask.
 */
#include "screen/ScreenChecks.h"

#include "base/Text.h"
#include "request/RequestWords.h"
#include "screen/ComposeReader.h"

#include <algorithm>
#include <cmath>

namespace orvane {

using Element = ScreenSnapshot::Element;

static double area(const QRectF& frame) { return frame.width() * frame.height(); }
static bool hasWidth(const std::optional<QRectF>& frame) { return frame && frame->width() > 0; }
static bool isEditable(const ElementFacts& element) { return ElementRoles::editable.contains(element.role); }

// ---- The keyboard

// Some apps report the keyboard only for the whole window. Then a visible field may have it, if no element claims it. Web
// pages always report the field.
static bool mayHaveWindowsFocus(const ElementFacts& now, const Element& element, const ScreenSnapshot& look) {
    return !look.looksLikeBrowser() && !look.hasWebContent() && isEditable(element) && hasWidth(now.frame)
           && std::ranges::none_of(look.elements, &ElementFacts::focused);
}

// Goes from strong evidence to weak: the element itself has the focus, then something that was
// inside it at the look, then a focused element that resembles it in place, label or size.
// Anything that can no longer be read gives false.
Task<bool> ScreenChecks::holdsCaret(Element element, SnapshotPointer look, ScreenSession& screen,
                                    RequestScope scope) {
    auto now = co_await element.node.read();
    if (!now) co_return false;
    if (now->focused) co_return true;
    auto focused = co_await screen.focusedElement(scope);
    if (!focused) co_return false;
    for (const auto& inside : look->subtree(element.index)) {
        if (inside.node == *focused) co_return true;
    }
    auto facts = co_await focused->read();
    if (!facts) co_return false;
    if (facts->role == Role::window) co_return mayHaveWindowsFocus(*now, element, *look);

    // The focused element is in the same place: the app redrew the field, or has one field in another.
    bool bothStand = hasWidth(now->frame) && hasWidth(facts->frame);
    // Frames that do not touch rule out a match before labels are compared, as two fields may
    // carry the same label.
    if (bothStand && !now->frame->intersects(*facts->frame)) co_return false;
    if (facts->role == element.role && !element.label().isEmpty() && facts->label() == element.label())
        co_return true;
    if (!isEditable(*facts) && facts->role != Role::group) co_return false;
    // The limit keeps out a large pane around the field. A field of 200 by 20 has an area of 4000,
    // so the focused element must stay below 18000: 300 by 50 passes, 400 by 50 does not. If
    // either frame has no width, the answer is false.
    co_return (bothStand && area(*facts->frame) < 4 * area(*now->frame) + 2000);
}

// ---- Finding one's way

QString ScreenChecks::guardedFieldContext(const Element& element, const ScreenSnapshot& look) {
    std::vector<QString> texts{element.label()};
    if (element.parent) {
        if (auto label = look.element(*element.parent)->label(); !label.isEmpty()) texts.push_back(label);
    }
    static const std::set<Role> labels{Role::staticText, Role::checkBox, Role::radioButton};
    const auto* before = look.element(element.index - 1);
    // The boxes around the field have no names.
    while (before && before->end > element.index && before->label().isEmpty())
        before = look.element(before->index - 1);
    if (before && labels.contains(before->role)) {
        auto text = before->name().trimmed();
        if (!text.isEmpty() && !Text::isLongerThan(text, 50)) texts.push_back(text);
    }
    return Text::joined(texts, " ");
}

const Element* ScreenChecks::redrawn(const Element& element, const ScreenSnapshot& look) {
    if (auto index = look.index(element.node)) {
        const auto* same = look.element(*index);
        // A node can still be listed after its element has lost its frame or height. Then the
        // search below looks for its replacement.
        if (same->frame && same->frame->height() > 0) return same;
    }
    std::vector<const Element*> alike;
    for (const auto& one : look.elements) {
        if (one.role == element.role && !one.label().isEmpty() && one.label() == element.label())
            alike.push_back(&one);
    }
    // Without an old position there is nothing to measure from, so only a single element with the
    // same role and label will do.
    if (!element.frame) return alike.size() == 1 ? alike.front() : nullptr;
    const Element* nearest = nullptr;
    // A replacement must have its centre less than 300 from the old one. Of two at 120 and 40, the
    // one at 40 wins.
    double least = 300;
    for (const auto* one : alike) {
        if (!one->frame) continue;
        auto way = one->frame->center() - element.frame->center();
        auto distance = std::hypot(way.x(), way.y());
        if (distance >= least) continue;
        least = distance;
        nearest = one;
    }
    return nearest;
}

Task<bool> ScreenChecks::pollUntil(Clock& clock, Duration limit, Duration pause,
                                   std::function<Task<bool>()> holds, std::stop_token stop) {
    auto deadline = clock.steady() + limit;
    // The time is tested only before a check, so one that begins in time counts even if it ends
    // late. With a limit of zero `holds` is never called.
    while (clock.steady() < deadline) {
        bool does = co_await holds();
        if (does) co_return true;
        co_await clock.sleep(pause, stop);
    }
    co_return false;
}

// ---- Recipients

std::vector<const Element*> ScreenChecks::besideField(const Element& field, const ScreenSnapshot& look) {
    std::vector<const Element*> near;
    auto around = look.ancestors(field.index);
    if (around.empty() || !field.frame) return near;
    const auto& place = *field.frame;
    // A low field still reaches 30 up and down: one 24 high uses 30, one 80 high uses 80.
    auto reach = place.height() <= 30 ? 30 : place.height();
    // Searches the third box around the field, or the outermost if there are fewer, so that the
    // search stays near the field.
    for (const auto& one : look.subtree(around[std::min<size_t>(2, around.size() - 1)]->index)) {
        if (one.label().isEmpty() || isEditable(one) || !one.frame) continue;
        bool isLevel = std::abs(one.frame->center().y() - place.center().y()) < reach;
        if (isLevel && one.frame->right() > place.left() - 200 && one.frame->left() < place.right() + 200)
            near.push_back(&one);
    }
    return near;
}

Task<std::optional<QString>> ScreenChecks::chip(Element field, QString text, SnapshotPointer before,
                                                ScreenSession& screen, RequestScope scope) {
    auto addresses = RequestWords::emails(text);
    auto label = field.label();
    if (addresses.empty() || (!label.isEmpty() && !ComposeReader::recipientWords.isIn(label)))
        co_return std::nullopt;
    const auto& address = addresses.front();
    auto now = co_await field.node.read();
    // While the field still contains the address as text, the app has not turned it into a name.
    if (!now || Text::fold(now->value.value_or("")).contains(Text::fold(address))) co_return std::nullopt;

    SnapshotPointer look;
    try {
        look = co_await screen.look(scope);
    } catch (const ScreenFailure&) {
        co_return std::nullopt;
    }
    auto index = look->index(field.node);
    if (!index) co_return std::nullopt;
    auto near = besideField(*look->element(*index), *look);
    auto& chips = scope->part<ScreenTask>().letter.chips;
    auto isNew = [&](const Element* one) { return !before->index(one->node); };
    auto isKnown = [&](const Element* one) {
        auto known = chips.find(one->label());
        return known != chips.end() && known->second == address;
    };
    // An element that was not there before the typing is the best sign. If there is none, a name
    // remembered earlier for this same address will do, since the field may have shown it already.
    auto found = std::ranges::find_if(near, isNew);
    if (found == near.end()) found = std::ranges::find_if(near, isKnown);
    if (found == near.end()) co_return std::nullopt;
    chips[(*found)->label()] = address;
    co_return (*found)->label();
}

} // namespace orvane
