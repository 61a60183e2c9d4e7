/*
 * Finds the control that starts a sending and tells which kind it starts. inferred picks a control
 * when none is named, kindOf judges a control by its effect and by the draft around it, and agreed
 * settles a stated kind against that judgement. All of them work on the look they are given and
 * keep no state, so an index holds for that look alone.
 */
#include "acting/SendTarget.h"

#include <algorithm>

namespace orvane {

using ComposeReader::ComposeArea;
using Kind = SendKind;

// A second match ends the search with nothing, so two open replies give no guess. Areas that lack
// the control do not count.
static std::optional<int> onlyOne(const std::vector<ComposeArea>& areas,
                                  std::optional<int> ComposeArea::*control, auto&& fits) {
    std::optional<int> found;
    for (const auto& area : areas) {
        if (!(area.*control) || !fits(area)) continue;
        if (found) return {};
        found = area.*control;
    }
    return found;
}

std::optional<int> SendTarget::inferred(const ScreenSnapshot& look, std::optional<Kind> kind,
                                        const ScreenTask& task) {
    auto areas = ComposeReader::areas(look);
    auto any = [](const ComposeArea&) { return true; };
    if (kind == Kind::call) return onlyOne(areas, &ComposeArea::call, any);
    // The written letter's button wins even among several areas; one that is gone from this look
    // falls through to the guesses below.
    if (task.letter.sendButton) {
        if (auto written = look.index(*task.letter.sendButton)) return written;
    }
    auto wasTypedInto = [&](const ComposeArea& area) {
        return std::ranges::any_of(area.fields, [&](int field) {
            return std::ranges::any_of(look.subtree(field),
                                       [&](const auto& one) { return task.typedInto(one.node); });
        });
    };
    if (auto typed = onlyOne(areas, &ComposeArea::send, wasTypedInto)) return typed;
    if (auto only = onlyOne(areas, &ComposeArea::send, any)) return only;
    return onlyOne(areas, &ComposeArea::send,
                   [&](const ComposeArea& area) { return ComposeReader::isEmail(area, look); });
}

Kind SendTarget::kindOf(int control, const ScreenSnapshot& look, const ScreenTask& task) {
    const auto* element = look.element(control);
    if (!element) return Kind::message;
    auto does = judge(*element, look);
    if (does.effect == Effect::call) return Kind::call;
    if (ComposeReader::isContactForm(control, look)) return Kind::post;
    // Read as an e-mail because the kind is still open; with neither a subject nor an address it
    // ends as a message.
    auto draft = ComposeReader::draft(control, look, Kind::email, task);
    // A form's "Title" field may ask for "Ms", not for a subject.
    if (does.effect != Effect::send && does.acts() && (!draft.subject || draft.recipients.empty()))
        return Kind::post;
    if (draft.subject) return Kind::email;
    bool hasAddress =
        std::ranges::any_of(draft.recipients, [](const QString& one) { return one.contains('@'); });
    return hasAddress ? Kind::email : Kind::message;
}

std::optional<Kind> SendTarget::agreed(std::optional<Kind> stated, Kind inferred) {
    if (!stated) return inferred;
    if ((*stated == Kind::call) != (inferred == Kind::call)) return {};
    // Stated message on an e-mail control gives email; stated email on a message control stays
    // email.
    bool decides = inferred == Kind::email || inferred == Kind::post || *stated == Kind::post;
    return decides ? inferred : *stated;
}

const ScreenSnapshot::Element* SendTarget::messageField(int control, const ScreenSnapshot& look) {
    auto areas = ComposeReader::areas(look);
    // A control that is no area's Send gives null.
    auto area = std::ranges::find(areas, std::optional(control), &ComposeArea::send);
    return area == areas.end() ? nullptr : ComposeReader::messageField(*area, look);
}

} // namespace orvane
