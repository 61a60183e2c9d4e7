#include "agent/CallReview.h"

#include "base/Text.h"
#include "calendar/SpokenTime.h"
#include "calendar/TimePhrases.h"
#include "foundation/LocalTime.h"
#include "request/Understanding.h"
#include "tools/EarlierRuns.h"

namespace orvane {

static bool provesAny(const Tool& tool, const std::set<Deed>& deeds) {
    return std::ranges::any_of(tool.nature.proves, [&](Deed deed) { return deeds.contains(deed); });
}

// What is done in a moment, now or later.
static const std::set<Deed> atOnce{Deed::opening, Deed::closing, Deed::volume,
                                   Deed::wifi,    Deed::media,   Deed::screenshot};

static bool isDoneAtOnce(const Order& order) {
    return !order.isVague()
           && std::ranges::any_of(atOnce, [&](Deed deed) { return order.doneBy.contains(deed); });
}

// "At five".
static bool isOnlyTime(const QString& words, const QDateTime& now) {
    SaidText said(words);
    auto [phrases, lengths] = TimePhrases::read(said, now, {});
    auto rest = said.text;
    auto blank = [&](const auto& time) {
        rest.replace(time.begin, time.end - time.begin, QString(time.end - time.begin, ' '));
    };
    std::ranges::for_each(phrases, blank);
    std::ranges::for_each(lengths, blank);
    return Text::words(rest).size() <= 1;
}

// "Mute the sound, I have a call at three" says why, and not when.
static QString saidOfOrder(const QString& words, const QDateTime& now) {
    static const QRegularExpression joint(R"([,;.!?]+\s+|\s(?:because|since(?! \d)|vì)\s)");
    QString said;
    for (const auto& part : words.split(joint)) {
        bool isOrder = std::ranges::any_of(Wanted::in(part).orders, isDoneAtOnce);
        if (isOrder || isOnlyTime(part, now)) said += part + ", ";
    }
    return said;
}

std::optional<CallReview::Objection> CallReview::objection(const Tool& tool) {
    if (tool.nature.proves.empty() || m_told.contains(tool.name)) return {};
    auto wish = HonestyFilter::Wish::of(m_services.scope);
    auto reason = whyTooSoon(tool, wish);
    auto remark = reason ? " is not to be called yet)" : " was not asked for)";
    if (!reason) reason = whyUnasked(tool, wish);
    if (!reason) return {};
    m_told.insert(tool.name);
    return Objection{"(" + tool.name + remark,
                     *reason + " Only if this is really needed now, call it again."};
}

// "Open the news at five", and it is nine.
std::optional<QString> CallReview::whyTooSoon(const Tool& tool, const HonestyFilter::Wish& wish) const {
    if (m_services.isDue || wish.orders.size() != 1 || !provesAny(tool, atOnce)) return {};
    // "A table at seven" is booked now, and for that a page is opened.
    const auto& order = wish.orders.front();
    bool isAtOnce = isDoneAtOnce(order) && !order.sends && !order.doneBy.contains(Deed::event)
                    && !order.doneBy.contains(Deed::deletion);
    if (!isAtOnce) return {};
    auto now = m_services.clock.localNow();
    auto then = SpokenTime::later(saidOfOrder(m_services.scope->context.currentWords(), now), now);
    auto scheduler = then ? m_services.showScheduler() : std::nullopt;
    if (!scheduler) return {};
    return "Not done yet: they want it at " + LocalTime::written(*then, now.timeZone()) + ". Call "
           + *scheduler + " with that time.";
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

// "Mute the sound for an hour": nobody else would end it.
QString CallReview::howToEnd(const ToolRun& run) const {
    bool isLasting = run.tool && provesAny(*run.tool, {Deed::volume, Deed::wifi, Deed::media});
    if (!isLasting || HonestyFilter::Wish::of(m_services.scope).orders.size() != 1) return {};
    auto now = m_services.clock.localNow();
    auto end = SpokenTime::until(saidOfOrder(m_services.scope->context.currentWords(), now), now);
    auto scheduler = end ? m_services.showScheduler() : std::nullopt;
    if (!scheduler) return {};
    return " They want that until " + LocalTime::written(*end, now.timeZone()) + " only: call " + *scheduler
           + " with that time, to undo it then.";
}

} // namespace orvane
