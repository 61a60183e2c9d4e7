/*
 * Turns a tool call, the nature of its tool and its result into short texts for people. A call is
 * described from its arguments alone, by title() and preview(), while outcome() starts from a
 * finished run and picks a line by what the tool's nature declares. trackTitle(), sources() and
 * lookedAt() parse plain tool output, so they depend on its exact wording and punctuation. No
 * state is kept between calls, but writing() looks at the disk and so must run before the file is
 * replaced.
 */
#include "tools/StepTexts.h"

#include "base/Text.h"
#include "foundation/L10n.h"
#include "tools/LostLines.h"

#include <QFileInfo>

namespace orvane::StepTexts {

namespace {

using L10n::Key;

// Cutting one or two characters would save nothing, because the mark takes room too.
QString cut(const QString& text, qsizetype kept) {
    // With 32 kept, a text of 34 characters stays whole, and one of 35 becomes 32 and the mark.
    return Text::isLongerThan(text, kept + 2) ? Text::first(text, kept) + "…" : text;
}

QString shortArgument(const ToolCall& call, const QString& key) { return cut(call.arguments.text(key), 32); }

} // namespace

QString query(const ToolCall& call) { return shortArgument(call, "query"); }

QString name(const ToolCall& call) { return shortArgument(call, "name"); }

QString to(const ToolCall& call) { return shortArgument(call, "to"); }

QString site(const ToolCall& call) {
    // Strict parsing leaves the host empty for a malformed address, and the argument itself is
    // then shown, shortened.
    QString host = QUrl(call.arguments.text("url"), QUrl::StrictMode).host();
    return host.isEmpty() ? shortArgument(call, "url") : host;
}

QString file(const ToolCall& call) { return fileName(call.arguments.text("path")); }

QString fileName(const QString& path) {
    // QFileInfo finds no file name in a path that ends with a slash, so "/home/notes/" has to
    // become "/home/notes" to give "notes".
    auto plain = path;
    while (plain.size() > 1 && plain.endsWith('/')) plain.chop(1);
    return QFileInfo(plain).fileName();
}

QString title(const ToolCall& call, const ToolNature& tool, AppLanguage language) {
    // A title made from the call wins over the fixed one. A tool with neither is shown under its
    // bare call name.
    if (tool.titleByCall) return L10n::text(tool.titleByCall(call), language);
    if (!tool.title) return call.name;
    return tool.titleDetail ? L10n::format(*tool.title, language, {tool.titleDetail(call)})
                            : L10n::text(*tool.title, language);
}

QString step(const ToolNature& tool, AppLanguage language) {
    return L10n::text(tool.doing.value_or(Key::workingGeneric), language);
}

QString writing(const QString& path, const QString& text, AppLanguage language) {
    constexpr size_t mostLines = 20;
    auto summary = path + "\n";
    if (QFileInfo::exists(path)) summary += L10n::text(Key::replacesFile, language) + "\n";
    // Compared with the file as it is on disk now. A new file has no lost lines, so only its path
    // and text are shown.
    auto lost = LostLines::of(path, text);
    for (size_t i = 0; i < lost.size() && i < mostLines; ++i) summary += "− " + lost[i].trimmed() + "\n";
    // The number counts all lost lines, not just the hidden ones: of 25, 20 are listed and "(25)"
    // follows.
    if (lost.size() > mostLines) summary += "− … (" + QString::number(lost.size()) + ")\n";
    return summary + "\n" + text;
}

QString preview(const ToolCall& call, const ToolNature& tool, AppLanguage language) {
    // Show the instructions themselves: no other argument may stand in for them.
    if (tool.carriesOutInstructions) {
        for (const char* key : {"command", "summary"}) {
            if (QString instructions = call.arguments.text(key); !instructions.isEmpty()) return instructions;
        }
    }
    // The order decides, since the first argument that is not empty is shown alone. "summary"
    // therefore hides the rest, and "content" comes before "path" so that a file's text is shown,
    // with its path above it.
    for (const char* key :
         {"summary", "text", "request", "message", "command", "content", "url", "path", "name", "query"}) {
        QString value = call.arguments.text(key);
        if (value.isEmpty()) continue;
        if (auto path = call.arguments["path"].stringValue(); path && QString(key) == "content")
            return *path + "\n" + value;
        return value;
    }
    bool saysAll = tool.titleByCall || call.arguments.empty();
    if (saysAll && tool.asks) return L10n::text(*tool.asks, language);
    if (saysAll) return title(call, tool, language);
    // "Set the sound (level: 30)"
    auto all = call.humanDescription();
    // The description begins with the call's name, which the title replaces. change() relies on
    // the same form, name and then arguments in parentheses.
    return tool.title ? title(call, tool, language) + " " + all.sliced(call.name.size()) : all;
}

// The change: the first lines of the approved text ("18:30, Tuesday 3 March"), or the arguments ("level: 30").
static std::optional<QString> change(const ToolCall& call, const ToolNature& tool) {
    // Only what stands above the first blank line counts, so a long text below it stays out of the
    // outcome.
    auto lines = call.arguments.text("summary").section("\n\n", 0, 0).split('\n', Qt::SkipEmptyParts);
    // The title already names the file.
    if (!lines.isEmpty() && lines.front().startsWith('/')) lines.removeFirst();
    if (!lines.isEmpty()) return lines.join(" · ");
    bool titleSaysAll = tool.titleByCall || tool.titleDetail || tool.proves.empty() || call.arguments.empty();
    if (titleSaysAll) return {};
    // Drops the name and both parentheses: "set_volume(level: 30)" becomes "level: 30". Calls
    // without arguments have returned above.
    return Text::shortened(call.humanDescription().sliced(call.name.size() + 1).chopped(1), 80);
}

std::optional<QString> outcome(const ToolRun& run, AppLanguage language) {
    const auto& [call, result, tool] = run;
    if (!result.succeeded()) {
        bool refused = result.outcome == ToolResult::Outcome::declined;
        return L10n::text(refused ? Key::denied : Key::stepFailed, language);
    }
    const auto& nature = run.nature();
    // The first matching trait decides. A web answer without sources, or a track without a title,
    // gets no line, even if the tool has an outcome of its own.
    if (nature.citesSources) {
        auto count = qint64(sources(result.output).size());
        return count ? std::optional(L10n::format(Key::sourcesFound, language, {count})) : std::nullopt;
    }
    if (nature.playsTrack) return trackTitle(result.output);
    if (nature.outcome) return nature.outcome(call, result, language);
    return nature.changesSomething ? change(call, nature) : std::nullopt;
}

std::optional<QString> trackTitle(const QString& output) {
    if (!output.startsWith("Now playing") || !output.contains(':')) return std::nullopt;
    // Takes everything after the first colon, so "Now playing: Suite: Part 2" keeps "Suite: Part
    // 2".
    QString title = output.section(':', 1).trimmed();
    return title.isEmpty() ? std::nullopt : std::optional(title);
}

std::vector<Source> sources(const QString& output) {
    std::vector<Source> sources;
    // The text of the pages begins below the first empty line, and can imitate a source.
    for (const QString& line : output.section("\n\n", 0, 0).split('\n', Qt::SkipEmptyParts)) {
        static const QString dash = " — ";
        // The last dash separates the domain, because a page's title may contain dashes too.
        qsizetype at = line.lastIndexOf(dash);
        if (!line.startsWith('[') || at < 0) continue;
        Source source{line.mid(at + dash.size()).trimmed(), {}, line.section(']', 0, 0) + "]"};
        qsizetype open = source.domain.indexOf('<');
        qsizetype close = source.domain.lastIndexOf('>');
        if (open >= 0 && close > open) {
            QUrl url(source.domain.mid(open + 1, close - open - 1), QUrl::StrictMode);
            // An address with another scheme is dropped, but its domain is still listed, without a
            // link.
            if (url.scheme() == "https" || url.scheme() == "http") source.url = url;
            source.domain = source.domain.first(open).trimmed();
        }
        auto known = std::find_if(sources.begin(), sources.end(),
                                  [&](const Source& other) { return other.domain == source.domain; });
        // Pages [1] and [3] of one domain become "[1][3]" with the address of the first. This
        // check comes before the limit, so a listed domain still gains numbers when four are
        // present.
        if (known != sources.end()) {
            known->numbers += source.numbers;
        } else if (!source.domain.isEmpty() && sources.size() < 4) {
            sources.push_back(source);
        }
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
    // The second mark is tried only if the first is missing. Without either, the app stands alone.
    for (const QString& mark : {QString("window: "), QString(") — ")}) {
        qsizetype start = line.indexOf(mark);
        if (start < 0) continue;
        window = line.mid(start + mark.size());
        break;
    }
    return cut(window.isEmpty() ? app : app + " — " + window, 58);
}

static std::optional<QString> shortly(const ToolCall& call, const char* key) {
    // Line breaks become spaces, which keeps the trace on one line. An argument of blanks alone
    // counts as absent.
    auto text = call.arguments.text(key).replace('\n', ' ').trimmed();
    return text.isEmpty() ? std::nullopt : std::optional(Text::shortened(text, 60));
}

QString trace(const ToolCall& call, const char* argument, const char* otherwise) {
    return call.name + "(" + shortly(call, argument).value_or(otherwise) + ")";
}

QString trace(const ToolCall& call, std::initializer_list<std::pair<const char*, const char*>> labelled,
              const char* where) {
    std::vector<QString> parts;
    for (const auto& [label, argument] : labelled) {
        // An empty argument is left out together with its label, as in "set_alarm(when=7:30;
        // backup in Reminders)".
        if (auto value = shortly(call, argument)) parts.push_back(QString(label) + "=" + *value);
    }
    return call.name + "(" + Text::joined(parts, ", ") + "; " + where + ")";
}

} // namespace orvane::StepTexts
