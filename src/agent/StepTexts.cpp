#include "agent/StepTexts.h"

#include "base/Text.h"
#include "foundation/L10n.h"

#include <QFileInfo>

namespace orvane::StepTexts {

namespace {

using L10n::Key;

QString argument(const ToolCall& call, const QString& key) {
    return call.arguments[key].stringValue().value_or(QString());
}

QString cut(const QString& text, qsizetype limit, qsizetype kept) {
    return Text::isLongerThan(text, limit) ? Text::first(text, kept) + "…" : text;
}

QString shortArgument(const ToolCall& call, const QString& key) { return cut(argument(call, key), 34, 32); }

QString host(const ToolCall& call) {
    QString host = QUrl(argument(call, "url"), QUrl::StrictMode).host();
    return host.isEmpty() ? shortArgument(call, "url") : host;
}

QString file(const ToolCall& call, const QString& key) {
    QString path = argument(call, key);
    while (path.size() > 1 && path.endsWith('/')) path.chop(1);
    return QFileInfo(path).fileName();
}

} // namespace

QString title(const ToolCall& call, AppLanguage language) {
    struct Title {
        Key key;
        QString (*detail)(const ToolCall&) = nullptr;
    };
    static const std::map<QString, Title> titles = {
        {"web_answer", {Key::stepSearch, [](const ToolCall& call) { return shortArgument(call, "query"); }}},
        {"read_web_page", {Key::stepSearch, host}},
        {"open_url", {Key::stepOpen, host}},
        {"play_music", {Key::stepMusic, [](const ToolCall& call) { return shortArgument(call, "query"); }}},
        {"type_text", {Key::stepType}},
        {"read_file", {Key::stepRead, [](const ToolCall& call) { return file(call, "path"); }}},
        {"list_files",
         {Key::stepList,
          [](const ToolCall& call) {
              QString folder = file(call, "directory");
              return folder.isEmpty() ? QString("Desktop") : folder;
          }}},
        {"write_file", {Key::stepWrite, [](const ToolCall& call) { return file(call, "path"); }}},
        {"run_shell", {Key::stepShell}},
        {"open_app", {Key::stepApp, [](const ToolCall& call) { return shortArgument(call, "name"); }}},
        {"close_app", {Key::stepCloseApp, [](const ToolCall& call) { return shortArgument(call, "name"); }}},
        {"close_tabs", {Key::stepCloseTabs}},
        {"attach_file", {Key::stepAttach, [](const ToolCall& call) { return shortArgument(call, "name"); }}},
        {"write_email", {Key::stepWriteEmail}},
        {"confirm_click", {Key::stepConfirmDelete}},
        {"add_reminder", {Key::stepSchedule}},
        {"add_event", {Key::stepSchedule}},
        {"schedule_request", {Key::stepSchedule}},
        {"get_time", {Key::stepCheck}},
        {"get_battery", {Key::stepCheck}},
        {"get_system_stats", {Key::stepCheck}},
        {"get_active_app", {Key::stepCheck}},
        {"list_open_windows", {Key::stepCheck}},
        {"read_clipboard", {Key::stepCheck}},
    };
    auto found = titles.find(call.name);
    if (found == titles.end()) return call.name;
    const Title& title = found->second;
    return title.detail ? L10n::format(title.key, language, {title.detail(call)})
                        : L10n::text(title.key, language);
}

QString step(const QString& tool, AppLanguage language) {
    static const std::map<QString, Key> steps = {
        {"web_answer", Key::searchingWeb},  {"read_web_page", Key::searchingWeb},
        {"open_url", Key::openingPage},     {"play_music", Key::playingMusic},
        {"type_text", Key::typingText},     {"read_file", Key::readingFiles},
        {"list_files", Key::readingFiles},  {"attach_file", Key::attachingFile},
        {"write_email", Key::writingEmail},
    };
    auto found = steps.find(tool);
    return L10n::text(found == steps.end() ? Key::workingGeneric : found->second, language);
}

QString preview(const ToolCall& call) {
    // A command is never cut: what is approved was read to its end.
    if (QString command = argument(call, "command"); call.name == "run_shell" && !command.isEmpty())
        return command;
    for (const char* key :
         {"summary", "text", "request", "message", "command", "content", "url", "path", "name", "query"}) {
        QString value = argument(call, key);
        if (value.isEmpty()) continue;
        if (auto path = call.arguments["path"].stringValue(); path && QString(key) == "content")
            return *path + "\n" + Text::first(value, 400);
        return Text::first(value, 600);
    }
    return call.humanDescription();
}

std::optional<QString> outcome(const ToolCall& call, const ToolResult& result, AppLanguage language) {
    if (!result.succeeded) {
        bool refused = result.output.startsWith("The user declined");
        return L10n::text(refused ? Key::denied : Key::stepFailed, language);
    }
    if (call.name == "web_answer") {
        auto count = qint64(sources(result.output).size());
        return count ? std::optional(L10n::format(Key::sourcesFound, language, {count})) : std::nullopt;
    }
    if (call.name == "play_music") return trackTitle(result.output);
    if (call.name == "type_text")
        return L10n::format(Key::typedCount, language, {qint64(Text::length(argument(call, "text")))});
    if (call.name == "look_at_screen" || call.name == "read_window") return lookedAt(result.output);
    return std::nullopt;
}

std::optional<QString> trackTitle(const QString& output) {
    if (!output.startsWith("Now playing") || !output.contains(':')) return std::nullopt;
    QString title = Text::trimmed(output.section(':', 1));
    return title.isEmpty() ? std::nullopt : std::optional(title);
}

std::vector<Source> sources(const QString& output) {
    std::vector<Source> sources;
    for (const QString& line : output.split('\n', Qt::SkipEmptyParts)) {
        static const QString dash = " — ";
        qsizetype at = line.lastIndexOf(dash);
        if (!line.startsWith('[') || at < 0) continue;
        Source source{Text::trimmed(line.mid(at + dash.size())), {}};
        qsizetype open = source.domain.indexOf('<');
        qsizetype close = source.domain.lastIndexOf('>');
        if (open >= 0 && close > open) {
            QUrl url(source.domain.mid(open + 1, close - open - 1), QUrl::StrictMode);
            if (url.scheme() == "https" || url.scheme() == "http") source.url = url;
            source.domain = Text::trimmed(source.domain.first(open));
        }
        bool known = std::any_of(sources.begin(), sources.end(),
                                 [&](const Source& other) { return other.domain == source.domain; });
        if (!source.domain.isEmpty() && !known) sources.push_back(source);
        if (sources.size() == 4) break;
    }
    return sources;
}

std::optional<QString> lookedAt(const QString& output) {
    QStringList lines = output.split('\n', Qt::SkipEmptyParts);
    static const QString from = "data from ";
    qsizetype at = lines.isEmpty() ? -1 : lines.first().indexOf(from);
    if (at < 0) return std::nullopt;
    const QString& line = lines.first();
    QString app = line.mid(at + from.size()).section(',', 0, 0);
    QString window;
    for (const QString& mark : {QString("window: "), QString(") — ")}) {
        qsizetype start = line.indexOf(mark);
        if (start < 0) continue;
        window = line.mid(start + mark.size());
        break;
    }
    return cut(window.isEmpty() ? app : app + " — " + window, 60, 58);
}

} // namespace orvane::StepTexts
