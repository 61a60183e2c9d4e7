#include "agent/FittingTools.h"

#include "base/Text.h"

namespace orvane {

// How much speaks for a tool: what its name says it works on, in the person's words, more than what it does with it.
static int fitness(const Tool& tool, const QString& request, bool doesWhatIsLeft) {
    constexpr qsizetype shortWord = 2;
    static const QRegularExpression plural("(?<=\\w\\w\\w)s\\b");
    auto words = Text::fold(QString(request).remove(plural));
    auto name = QString(tool.name).remove(plural).split('_');
    int fits = doesWhatIsLeft + 2 * tool.nature.finishes.isIn(words);
    for (const auto& part : name) {
        if (part.size() > shortWord && Text::hasWords(words, part)) fits += &part == &name.back() ? 2 : 1;
    }
    return fits;
}

std::vector<ToolPointer> fittingTools(const std::vector<ToolPointer>& all, const QString& request,
                                      const HonestyFilter::Wish& wish, const std::vector<Order>& orders) {
    constexpr size_t tooMany = 4;
    bool asks = wish.orders.empty();
    Saying said(request);
    auto isKnown = [](const Order& order) { return !order.isVague(); };
    int least = asks ? 2 : std::ranges::any_of(orders, isKnown) ? 3 : 1;
    auto does = [&](const ToolNature& nature) {
        return std::ranges::any_of(orders, [&](const Order& order) {
            return std::ranges::any_of(nature.proves, [&](Deed deed) {
                // "Too loud" orders nothing by name.
                bool isMeant = isKnown(order) ? deed != Deed::later : speaksOf(said, deed) == true;
                return isMeant && order.doneBy.contains(deed);
            });
        });
    };
    std::vector<ToolPointer> chosen, able;
    for (const auto& tool : all) {
        const auto& nature = tool->nature;
        if (nature.isBookkeeping || (asks && nature.changesSomething)) continue;
        int fits = fitness(*tool, request, does(nature));
        if (asks && wish.isCurrent && nature.readsForAnswer && nature.needs.contains(Need::web)) fits += 2;
        if (does(nature)) able.push_back(tool);
        if (fits > least) chosen.clear();
        least = std::max(least, fits);
        if (fits == least) chosen.push_back(tool);
    }
    if (chosen.empty() && asks) {
        // "How much disk space is left?" stands in a description alone.
        static const QRegularExpression longWord("\\w{4,}");
        auto described = [&](const ToolPointer& tool) {
            int words = 0;
            for (auto found = longWord.globalMatch(request); found.hasNext();)
                words += Text::hasWords(Text::fold(tool->description), Text::fold(found.next().captured()));
            return words > 1;
        };
        std::ranges::copy_if(all, std::back_inserter(chosen), [&](const ToolPointer& tool) {
            return !tool->nature.changesSomething && described(tool);
        });
    }
    if (asks && wish.isCalculation) {
        std::vector<ToolPointer> calculating;
        std::ranges::copy_if(all, std::back_inserter(calculating),
                             [](const ToolPointer& tool) { return tool->nature.calculates; });
        if (!calculating.empty()) chosen = calculating;
    }
    if (chosen.empty() && asks) {
        std::ranges::copy_if(all, std::back_inserter(chosen), [&](const ToolPointer& tool) {
            const auto& nature = tool->nature;
            return nature.readsForAnswer && !nature.changesSomething
                   && std::ranges::any_of(nature.needs, [&](Need need) { return wish.needs.contains(need); });
        });
    }
    // One or two that can do it need no name in common with the request.
    if (chosen.empty() && able.size() <= 2) chosen = able;
    if (chosen.empty() || chosen.size() > tooMany) return {};
    return chosen;
}

} // namespace orvane
