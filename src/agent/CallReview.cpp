#include "agent/CallReview.h"

#include "base/Text.h"
#include "request/Understanding.h"
#include "tools/EarlierRuns.h"

namespace orvane {

static bool provesAny(const Tool& tool, const std::set<Deed>& deeds) {
    return std::ranges::any_of(tool.nature.proves, [&](Deed deed) { return deeds.contains(deed); });
}

std::optional<CallReview::Objection> CallReview::objection(const Tool& tool) {
    if (tool.nature.proves.empty() || m_told.contains(tool.name)) return {};
    auto wish = HonestyFilter::Wish::of(m_services.scope);
    auto reason = whyUnasked(tool, wish);
    if (!reason) return {};
    m_told.insert(tool.name);
    return Objection{"(" + tool.name + " was not asked for)",
                     *reason + " Only if this is really needed now, call it again."};
}

// Louder music for somebody who wants Wi-Fi, a file for a question.
std::optional<QString> CallReview::whyUnasked(const Tool& tool, const HonestyFilter::Wish& wish) const {
    // What nobody does on the way to something else.
    static const std::set<Deed> ends{Deed::alarm,    Deed::alarmCancel, Deed::reminder, Deed::event,
                                     Deed::deletion, Deed::eventUpdate, Deed::later,    Deed::volume,
                                     Deed::wifi,     Deed::media,       Deed::closing,  Deed::screenshot,
                                     Deed::shortcut, Deed::fileWrite};
    if (!provesAny(tool, ends)) return {};
    const auto& scope = m_services.scope;
    if (wish.earlier) {
        return "Not done: they ask what was done before. That is:\n" + scope->part<EarlierRuns>().told()
               + "\nAnswer them with final_answer.";
    }
    // "I've watered the plants" may want a reminder gone, and "at eight, too?" goes on with what was said before.
    bool asks = wish.isQuestion || wish.request.trimmed().endsWith('?');
    // "Mở gì nhẹ nhẹ nghe đi" only sounds like a question: what was understood says that it needs such a tool.
    const auto& read = scope->part<Understanding>();
    bool isNeeded =
        std::ranges::any_of(tool.nature.needs, [&](Need need) { return read.wasRead && read.wants(need); });
    bool onlyAsks = asks && !isNeeded && scope->context.said().size() <= 1;
    if (wish.orders.empty() && !onlyAsks) return {};
    auto mayMean = [&](const Order& order) {
        return std::ranges::any_of(tool.nature.proves, [&](Deed deed) {
            return order.doneBy.contains(deed) || (order.isVague() && !speaksOf(Saying(wish.request), deed));
        });
    };
    if (std::ranges::any_of(wish.orders, mayMean)) return {};
    std::vector<QString> wanted;
    for (const auto& order : wish.orders) {
        if (!order.isVague()) wanted.push_back(order.name.en);
    }
    return "Not done: the person did not ask for that. "
           + (wish.orders.empty() ? QString("Answer them with final_answer.")
              : wanted.empty()    ? QString("If no tool does what they want, tell them that you cannot.")
                                  : "They want: " + Text::joined(wanted, ", ") + ".")
           + m_services.offerTools(wish);
}

} // namespace orvane
