/*
 * Turns a name that fits several people into a question for the person, and the answer into leave
 * to go on or a text that tells the model why not. Both paths build candidates, wait for
 * services.choice, and treat a question that could not be asked apart from one where nobody was
 * chosen. Chosen names go into the request's PickedNames, which the list path consults, so a name
 * picked once is not asked about again.
 */
#include "acting/LookAlikes.h"

#include "base/Text.h"
#include "foundation/OrvaneLog.h"
#include "safety/PickedNames.h"
#include "screen/RecipientVouching.h"

#include <algorithm>

namespace orvane {

using Element = ScreenSnapshot::Element;
using ScreenAgentTools::Services;

static QString quoted(const QString& name) { return ScreenSnapshot::quoted(name, 200); }

// An empty part is dropped first, so that a window without a title gives just the app's name and
// no dangling dash.
static QString placeOf(const ScreenSnapshot& look) {
    std::vector<QString> names{look.appName, look.windowTitle};
    std::erase(names, QString());
    return Text::joined(names, " — ");
}

static QString askedFor(const RequestScope& scope, const QString& otherwise) {
    const auto& named = scope->context.named;
    return named.empty() ? otherwise : named.front();
}

static QString names(const std::vector<PersonCandidate>& candidates) {
    std::vector<QString> all;
    for (const auto& candidate : candidates) all.push_back(quoted(candidate.name));
    return Text::joined(all, ", ");
}

// ---- Lists

// Other list entries that the person may have meant; none if their words are clear.
static std::vector<QString> othersInList(const Element& element, const ScreenSnapshot& look,
                                         const RequestScope& scope) {
    const auto& context = scope->context;
    // A copy, because the aliases are appended to it. They count as the person's words just as the
    // names do.
    auto names = context.named;
    names.insert(names.end(), context.aliases.begin(), context.aliases.end());
    bool hasAddress = std::ranges::any_of(names, [](auto& name) { return name.contains('@'); });
    auto name = element.name();
    // One of these is enough to ask nothing. A single name with an @ ends the check for all the
    // names, and an entry already picked in this request passes without a second question.
    if (context.said().empty() || names.empty() || hasAddress || name.isEmpty()
        || !look.isListed(element.index) || scope->part<PickedNames>().have({name}))
        return {};
    auto others = RecipientVouching(context).otherMatches(name, look);
    // A letter's row and the sender in it are the same person.
    std::erase_if(others, [&](const QString& other) {
        // Compares whole folded labels, so a label that merely contains the other name does not
        // count.
        auto reads = [&](const Element& one) { return Text::fold(one.label()) == Text::fold(other); };
        auto around = look.ancestors(element.index);
        // For a click on the text "An" inside a row labelled "An, Lunch", the match "An, Lunch" is
        // dropped because an ancestor carries that label. For a click on the row, the match "An"
        // is dropped because it lies in the subtree.
        return Text::fold(other) == Text::fold(name)
               || std::ranges::any_of(look.subtree(element.index), reads)
               || std::ranges::any_of(around, [&](const auto* one) { return reads(*one); });
    });
    return others;
}

// The parameters are taken by value, so the coroutine keeps its own copies while it waits for the
// person.
Task<LookAlikes::Picked> LookAlikes::inList(Element element, SnapshotPointer look, Services services,
                                            RequestScope scope) {
    auto name = element.name();
    // The clicked entry is the first candidate, so a count of one below means that nothing else
    // fits.
    std::vector<PersonCandidate> candidates{{.name = name}};
    for (const auto& other : othersInList(element, *look, scope)) candidates.push_back({.name = other});
    if (candidates.size() == 1) co_return Picked{element, {}};

    OrvaneLog::automation.info("[Click] " + QString::number(candidates.size())
                               + " in the list fit — asking which.");
    auto answer =
        co_await services.choice.ask(askedFor(scope, name), placeOf(*look), candidates, scope, 120s);
    // A refusal still carries the element first asked for, so a caller must test the refusal
    // before it clicks.
    if (answer.unavailable) {
        co_return Picked{element, "Not clicked: several in the list fit what they said — " + names(candidates)
                                      + ". Ask the person which one, and stop."};
    }
    if (!answer.chosen) {
        co_return Picked{element,
                         "Not clicked: several in the list fit and the person chose none. Do not open "
                         "any; tell them nothing was opened."};
    }
    const auto& chosen = answer.chosen->name;
    // Noted before the search below, so that even if the entry is not found now, a click on it
    // after a new look passes without a question.
    scope->part<PickedNames>().add(chosen);
    if (Text::fold(chosen) == Text::fold(name)) co_return Picked{element, {}};
    // Searches the look taken before the question. If several listed entries have the chosen name,
    // the first is taken.
    for (const auto& one : look->elements) {
        if (Text::fold(one.name()) == Text::fold(chosen) && look->isListed(one.index))
            co_return Picked{one, {}};
    }
    co_return Picked{element,
                     "Not clicked: the person chose " + quoted(chosen) + "; look again and click it."};
}

// ---- Conversations

Task<std::optional<QString>> LookAlikes::openConversation(QString open, std::vector<QString> others,
                                                          SnapshotPointer look, Services services,
                                                          RequestScope scope) {
    auto candidates = PersonChoice::candidates(open, others);
    OrvaneLog::automation.info("[Send] " + QString::number(candidates.size())
                               + " people fit — asking which.");
    auto answer =
        co_await services.choice.ask(askedFor(scope, open), placeOf(*look), candidates, scope, 120s);
    if (answer.unavailable) {
        co_return "Not shown to the person: more than one person on screen fits what they said — "
            + names(candidates)
            + ". Do not pick one. Ask the person which one they mean, in your answer, and stop.";
    }
    if (!answer.chosen) {
        co_return "Not shown to the person: they did not pick whom it goes to, so nothing is sent. Tell them "
                  "nothing was sent.";
    }
    const auto& chosen = *answer.chosen;
    // With "An" open and another "An" on screen, choosing the second gives the same name with
    // isOpen false. This test stands before the name is noted, since PickedNames holds names only
    // and would take both for settled.
    if (!chosen.isOpen && chosen.name == open) {
        co_return "Not shown to the person: they want another conversation also named " + quoted(open)
            + ", which cannot be told apart by its name. Tell them to open that conversation themselves and "
              "ask again; nothing was sent.";
    }
    // Noted even when the send is refused below: the model must then click this name in the list,
    // and inList lets it through without asking again.
    scope->part<PickedNames>().add(chosen.name);
    if (chosen.isOpen) co_return std::nullopt;
    auto name = ScreenSnapshot::clip(chosen.name, 200);
    co_return "Not shown to the person yet: they chose " + quoted(chosen.name)
        + ", not the conversation open now. Open " + name
        + "'s conversation (click that name in the list), look again, then propose_send.";
}

} // namespace orvane
