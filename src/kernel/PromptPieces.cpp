#include "kernel/PromptPieces.h"

#include "base/Text.h"
#include "foundation/L10n.h"
#include "screen/Workspace.h"

#include <QTimeZone>

#include <algorithm>

namespace orvane::PromptPieces {

namespace {

std::optional<QString> shortly(const ToolCall& call, const char* argument) {
    auto text = call.arguments[argument].stringValue().value_or("").replace('\n', ' ').trimmed();
    if (text.isEmpty()) return {};
    return Text::shortened(text, 60);
}

// "set_alarm(when=7:30, label=Wake up; backup in Reminders)"
QString labelled(const ToolCall& call,
                 std::initializer_list<std::pair<const char*, std::optional<QString>>> values,
                 const char* where) {
    std::vector<QString> parts;
    for (const auto& [label, value] : values) {
        if (value) parts.push_back(QString(label) + "=" + *value);
    }
    return call.name + "(" + Text::joined(parts, ", ") + "; " + where + ")";
}

} // namespace

QString compactToolTrace(const ToolCall& call, const ToolResult& result) {
    const auto& name = call.name;
    auto isOneOf = [&](std::initializer_list<const char*> names) {
        return std::any_of(names.begin(), names.end(), [&](auto* one) { return name == one; });
    };
    auto with = [&](const char* argument, const char* otherwise) {
        return name + "(" + shortly(call, argument).value_or(otherwise) + ")";
    };
    if (name == "read_window")
        return "read_window(scope=" + call.arguments["scope"].stringValue().value_or("visible") + ")";
    if (name == "look_at_screen") {
        return result.output.contains("[visible viewport]") ? "look_at_screen(visible_viewport)"
                                                            : "look_at_screen(window)";
    }
    if (name == "look_closely") return "look_closely(viewport_vision)";
    if (name == "read_web_page") {
        auto host = QUrl(call.arguments["url"].stringValue().value_or("")).host();
        return "read_web_page(" + (host.isEmpty() ? "page" : host) + ")";
    }
    if (isOneOf({"set_alarm", "cancel_alarm"})) {
        return labelled(call, {{"when", shortly(call, "when")}, {"label", shortly(call, "label")}},
                        "backup in Reminders");
    }
    if (isOneOf({"add_event", "update_event", "delete_event"})) {
        auto title = call.arguments["new_title"].isString() ? "new_title" : "title";
        return labelled(call, {{"title", shortly(call, title)}, {"start", shortly(call, "start")}},
                        "Calendar");
    }
    if (isOneOf({"add_reminder", "complete_reminder", "delete_reminder"})) {
        return labelled(call, {{"title", shortly(call, "title")}, {"when", shortly(call, "when")}},
                        "Reminders");
    }
    if (isOneOf({"write_file", "edit_file", "write_document"})) return with("path", "file");
    if (name == "open_app") return with("name", "app");
    if (name == "open_url") return with("url", "url");
    return name;
}

QString sourcesLine(const std::vector<StepTexts::Source>& sources, const QString& answer,
                    AppLanguage language) {
    if (std::all_of(sources.begin(), sources.end(),
                    [&](auto& source) { return answer.contains(source.domain); })) {
        return {};
    }
    std::vector<QString> shown;
    for (const auto& source : sources) {
        if (shown.size() < 5) shown.push_back("[" + QString::number(shown.size() + 1) + "] " + source.domain);
    }
    return "\n\n" + L10n::format(L10n::Key::answerSources, language, {Text::joined(shown, ", ")});
}

QString now(const QDateTime& local) {
    return "(Now: " + QLocale::c().toString(local, "dddd yyyy-MM-dd HH:mm") + ", time zone "
           + QString::fromUtf8(local.timeZone().id()) + ".)\n";
}

QString whereThePersonIs(const Platform& computer, const std::optional<App>& app) {
    QString text;
    if (app && !app->name.isEmpty()) {
        auto title = Workspace::windowTitle(computer, *app);
        text = "(The person is in " + app->name + (title.isEmpty() ? "" : " — window \"" + title + "\"")
               + ".)\n";
    }
    auto open = Workspace::describe(computer, app);
    return open.isEmpty() ? text : text + "(Open workspace:\n" + open + ")\n";
}

std::optional<QString> networkNote(NetworkState state) {
    switch (state) {
    case NetworkState::online:
        return {};
    case NetworkState::offline:
        return "This Mac is offline right now: web search, web pages and online music are unavailable. "
               "Answer from what you know and mention that you are offline.";
    case NetworkState::sealed:
        return "This Mac is sealed (air-gapped) by its owner: nothing may go to the internet. Answer from "
               "what you know and mention that sealed mode is on.";
    }
    return {};
}

} // namespace orvane::PromptPieces
