#include "tools/ToolFocus.h"

#include <algorithm>

namespace orvane::ToolFocus {

namespace {

const std::set<QString> categories = {"code",     "files",  "form",   "letter",
                                      "schedule", "system", "vision", "web"};

bool isNeeded(const ToolNature& nature, const std::set<QString>& needs) {
    return std::any_of(needs.begin(), needs.end(), [&](auto& need) { return nature.needs.contains(need); });
}

Task<ToolResult> expand(QString category) {
    co_return ToolResult::ok("Expanded available tools with category: " + category + ".");
}

} // namespace

Shown shownFor(const std::vector<QString>& needs, const std::vector<ToolPointer>& tools) {
    std::set<QString> known;
    for (const auto& need : needs) {
        if (categories.contains(need.toLower())) known.insert(need.toLower());
    }
    if (known.empty() && std::find(needs.begin(), needs.end(), "none") == needs.end()) return {};
    std::set<QString> shown;
    for (const auto& tool : tools) {
        const auto& nature = tool->nature;
        if (nature.alwaysShown || isNeeded(nature, known)) shown.insert(tool->name);
    }
    return shown;
}

Shown expanded(const Shown& shown, const QString& category, const std::vector<ToolPointer>& tools) {
    auto name = category.trimmed().toLower();
    if (!shown || !categories.contains(name)) return {};
    auto wider = *shown;
    for (const auto& tool : tools) {
        if (tool->nature.needs.contains(name)) wider.insert(tool->name);
    }
    return wider;
}

Tool expandTool() {
    std::vector<QString> choices(categories.begin(), categories.end());
    choices.push_back("all");
    return {
        .name = expandToolName,
        .description = "Unlocks an additional tool category (files, letter, web, system, schedule, code, "
                       "vision, form, or all) when a needed tool is not yet listed.",
        .parameters = {{"category", JsonSchema::choice(std::move(choices), "Category name or 'all'")}},
        .run =
            [](JsonObject arguments, RequestScope) {
                return expand(arguments["category"].stringValue().value_or("all").trimmed().toLower());
            },
        .nature = {.alwaysShown = true, .changesSomething = false, .title = L10n::Key::stepMoreTools},
    };
}

} // namespace orvane::ToolFocus
