#include "tools/ToolFocus.h"

#include <map>

namespace orvane::ToolFocus {

namespace {

const std::map<QString, std::set<QString>> groups = {
    {"files", {"list_files", "read_file", "write_file", "write_document", "attach_file", "table_query"}},
    {"letter", {"write_email", "attach_file", "read_file"}},
    {"web", {"read_web_page", "web_answer", "open_url"}},
    {"system",
     {"get_battery", "get_system_stats", "set_volume", "media_key", "take_screenshot", "set_wifi",
      "run_shell", "play_music", "run_shortcut"}},
    {"schedule",
     {"add_reminder", "list_reminders", "complete_reminder", "delete_reminder", "add_event", "list_events",
      "update_event", "delete_event", "schedule_request", "list_scheduled_jobs", "cancel_scheduled_job",
      "set_alarm", "list_alarms", "cancel_alarm"}},
    {"code", {"edit_file", "run_in_project", "run_shell", "read_file", "list_files", "write_file"}},
    {"vision", {"look_closely"}},
    {"form", {"read_window"}},
};

const std::set<QString> always = {
    "get_time",       "get_active_app", "list_open_windows",
    "read_clipboard", "look_at_screen", "read_window",
    "look_closely",   "click",          "fill",
    "press_key",      "scroll",         "open_app",
    "close_app",      "read_web_page",  "open_url",
    "close_tabs",     "propose_send",   "confirm_click",
    "type_text",      "web_answer",     "start_conversation",
    "mark_step",      "save_routine",   "remember_profile",
    "expand_tools",
};

Task<ToolResult> expand(QString category) {
    co_return ToolResult::ok("Expanded available tools with category: " + category + ".");
}

} // namespace

Shown shownFor(const std::vector<QString>& needs) {
    auto shown = always;
    bool isFocused = false;
    for (const auto& need : needs) {
        auto group = groups.find(need.toLower());
        if (group == groups.end()) continue;
        shown.insert(group->second.begin(), group->second.end());
        isFocused = true;
    }
    if (isFocused || std::find(needs.begin(), needs.end(), "none") != needs.end()) return shown;
    return {};
}

Shown expanded(const Shown& shown, const QString& category) {
    auto group = groups.find(category.trimmed().toLower());
    if (!shown || group == groups.end()) return {};
    auto wider = *shown;
    wider.insert(group->second.begin(), group->second.end());
    return wider;
}

Tool expandTool() {
    std::vector<QString> categories;
    for (const auto& [name, tools] : groups) categories.push_back(name);
    categories.push_back("all");
    return {
        .name = "expand_tools",
        .description = "Unlocks an additional tool category (files, letter, web, system, schedule, code, "
                       "vision, form, or all) when a needed tool is not yet listed.",
        .parameters = {{"category", JsonSchema::choice(std::move(categories), "Category name or 'all'")}},
        .run =
            [](JsonObject arguments, RequestScope) {
                return expand(arguments["category"].stringValue().value_or("all").trimmed().toLower());
            },
    };
}

} // namespace orvane::ToolFocus
