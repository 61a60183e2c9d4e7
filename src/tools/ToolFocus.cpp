/*
 * Turns the needs of a request into the set of tool names that the model sees, and widens that set
 * by one category at a time. An absent set stands for every tool and stays absent through both
 * steps. Running the tool from expandTool only returns a message; the set grows when expanded is
 * called with the category.
 */
#include "tools/ToolFocus.h"

#include <algorithm>

namespace orvane::ToolFocus {

namespace {

bool isNeeded(const ToolNature& nature, const std::set<Need>& needs) {
    return std::any_of(needs.begin(), needs.end(), [&](auto& need) { return nature.needs.contains(need); });
}

Task<ToolResult> expand(QString category) {
    co_return ToolResult::ok("Expanded available tools with category: " + category + ".");
}

} // namespace

Shown shownFor(const std::optional<std::set<Need>>& needs, const std::vector<ToolPointer>& tools) {
    if (!needs) return {};
    std::set<QString> shown;
    for (const auto& tool : tools) {
        const auto& nature = tool->nature;
        if (nature.alwaysShown || isNeeded(nature, *needs)) shown.insert(tool->name);
    }
    return shown;
}

Shown expanded(const Shown& shown, const QString& category, const std::vector<ToolPointer>& tools) {
    auto wanted = need(category.trimmed());
    // With every tool shown there is nothing to widen. A category that need does not know opens
    // everything, so that a misspelt request does not leave the model without the tool it wants.
    if (!shown || !wanted) return {};
    auto wider = *shown;
    for (const auto& tool : tools) {
        if (tool->nature.needs.contains(*wanted)) wider.insert(tool->name);
    }
    return wider;
}

Tool expandTool() {
    std::vector<QString> choices;
    for (const auto& [need, name] : needNames) choices.push_back(name);
    choices.push_back("all");
    return {
        .name = expandToolName,
        .description = "Unlocks an additional tool category (files, letter, web, system, schedule, code, "
                       "vision, form, or all) when a needed tool is not yet listed.",
        .parameters = {{"category", JsonSchema::choice(std::move(choices), "Category name or 'all'")}},
        .run =
            [](JsonObject arguments, RequestScope) {
                // A call without a usable category counts as "all", and " Web " becomes "web".
                return expand(arguments["category"].stringValue().value_or("all").trimmed().toLower());
            },
        .nature = {.alwaysShown = true,
                   .changesSomething = false,
                   .isBookkeeping = true,
                   .title = L10n::Key::stepMoreTools},
    };
}

} // namespace orvane::ToolFocus
