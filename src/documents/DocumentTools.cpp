/*
 * Writes the model's text as a document and, if asked, opens it in an app. prepare() runs first:
 * it checks the path and puts the resolved path, a stamp of the file and a summary into the
 * arguments. write() relies on these, converts and saves on the worker, and then calls open().
 * That picks the app and lets workInWindow() wait for the file's window, which becomes the one the
 * request works in.
 */
#include "documents/DocumentTools.h"

#include "base/Files.h"
#include "base/Text.h"
#include "documents/Docx.h"
#include "documents/Pdf.h"
#include "documents/Xlsx.h"
#include "formats/FileKind.h"
#include "screen/AppFinder.h"
#include "screen/ScreenTask.h"
#include "screen/WorkingApp.h"
#include "tools/LostLines.h"
#include "tools/StepTexts.h"
#include "tools/TaskPlan.h"
#include "tools/With.h"

#include <algorithm>

namespace orvane {

namespace {

// The writers by file ending.
const std::map<QString, QByteArray (*)(const QString&)>& writers() {
    // The plain writer captures nothing, so it converts to the same function pointer type as the
    // others. The keys have no dot. refusal() looks here too, but its message and the texts in
    // writeDocument() list the formats by hand and must be kept in step.
    auto plain = [](const QString& text) { return text.toUtf8(); };
    static const std::map<QString, QByteArray (*)(const QString&)> writers{
        {"docx", Docx::make}, {"xlsx", Xlsx::make}, {"pdf", Pdf::make}, {"md", plain}, {"txt", plain}};
    return writers;
}

// Nothing when such a document can be written.
std::optional<QString> refusal(const QString& ending) {
    if (writers().contains(ending)) return {};
    return "Unsupported document format \"." + ending
           + "\": only .docx, .xlsx, .pdf, .md or .txt are allowed.";
}

// Empty for a table without formulas.
QString aboutFormulas(const QString& table) {
    // Only the first such cell is named: "=SUM(A1:A3)" gives one sentence, and a lone "=" is
    // ordinary text. The sentence begins with a space because write() appends it to its answer.
    for (const auto& row : Xlsx::parseRows(table)) {
        for (const auto& cell : row) {
            if (!cell.startsWith('=') || cell.size() == 1) continue;
            return " " + cell + " stands there as text and works nothing out: write the figures instead.";
        }
    }
    return {};
}

} // namespace

// The person approves the file behind all links, and learns whether an existing one is replaced.
Task<Tool::Preparation> DocumentTools::prepare(JsonObject arguments, RequestScope scope) {
    auto language = scope->part<TaskPlan>().language;
    auto asked = arguments["path"].stringValue(), text = arguments["text"].stringValue();
    if (!asked || !text) co_return Tool::Preparation::refused("path and text are required.");
    try {
        auto path = m_paths.check(*asked, PathPolicy::Operation::write);
        // A link may have another ending than what it leads to.
        for (const auto& name : {*asked, path}) {
            // Both names must pass: a link "notes.txt" that leads to "run.sh" is refused for the
            // second.
            if (auto reason = refusal(FileKind::ending(name))) co_return Tool::Preparation::refused(*reason);
        }
        if (auto doubt = LostLines::doubt(path, *text, scope)) co_return Tool::Preparation::refused(*doubt);
        // From here on the arguments hold the resolved path, so the summary and write() speak of
        // the same file. The stamp is taken now and goes to writeForPerson() when the file is
        // written.
        arguments.set("path", path);
        arguments.set("seen", Files::stamp(path));
        arguments.set("summary", StepTexts::writing(path, *text, language));
    } catch (const PathPolicy::Refusal& refusal) {
        co_return Tool::Preparation::refused(refusal.description);
    }
    co_return Tool::Preparation::ready(arguments);
}

Task<ToolResult> DocumentTools::write(JsonObject arguments, RequestScope scope) {
    auto path = arguments.text("path"), text = arguments.text("text"), openIn = arguments.text("open_in");
    try {
        // prepare() has refused endings without a writer, so at() finds one. It would throw for
        // any other.
        auto ending = FileKind::ending(path);
        // The text is converted first, so that a failure replaces no file.
        co_await m_worker.run(
            [&] { Files::writeForPerson(path, writers().at(ending)(text), arguments.text("seen")); });
        auto output = "Wrote " + ending.toUpper() + " document " + path + " ("
                      + QString::number(Text::length(text)) + " characters).";
        if (ending == "xlsx") output += aboutFormulas(text);
        // The file is already written here. open() tells of a refused browser, a missing app or a
        // failed start in a sentence, so the result stays ok.
        if (!openIn.isEmpty()) output += co_await open(path, openIn, scope);
        co_return ToolResult::ok(output);
    } catch (const Error& error) {
        co_return ToolResult::failed(error.description);
    }
}

Task<QString> DocumentTools::open(QString path, QString name, RequestScope scope) {
    auto app = AppFinder::installed(m_computer.apps, name);
    auto browsers = m_computer.apps.appsFor(QUrl("https://"));
    // This list looks at the name that was asked for, so it also catches a browser that is not
    // installed or not registered for https. "Google Chrome.app" becomes "google chrome" before
    // the lookup. The second test catches installed browsers under other names.
    static const std::set<QString> knownBrowsers{"safari",  "google chrome", "chrome",
                                                 "arc",     "brave browser", "brave",
                                                 "firefox", "opera",         "microsoft edge"};
    // The text may come from outsiders, and a browser lets a page do more than any other app would.
    bool isBrowser = knownBrowsers.contains(name.toLower().remove(".app"))
                     || (app && std::ranges::find(browsers, *app) != browsers.end());
    if (isBrowser) co_return " Refused opening generated documents in browser " + name + ".";
    if (!app) co_return " " + name + " is not installed, so it was not opened.";
    // Taken before the app opens the file, as workInWindow() finds the new window by comparing
    // with this list.
    auto before = m_computer.windows.all();
    try {
        co_await m_computer.apps.openBehind(QUrl::fromLocalFile(path), *app);
    } catch (const Error& error) {
        co_return " Could not open it in " + name + ": " + error.description;
    }
    // Windows show the file name rather than the whole path: "/home/a/Plan.docx" is looked for as
    // "Plan.docx".
    bool isShown = co_await workInWindow(path.section('/', -1), app->name, before, scope);
    co_return " Opened it in " + app->name
        + (isShown ? ". look_at_screen shows it." : ". To go on there, call open_app first.");
}

// The app may have other documents open, in other windows. False if the file's window does not come.
Task<bool> DocumentTools::workInWindow(QString file, QString app, std::vector<Window> before,
                                       RequestScope scope) {
    constexpr Duration longest = 10s;
    // It may be open there already, or in another app.
    auto isFiles = [&](const Window& one) {
        // The same window with a new title counts as new, as when "Untitled" turns into "Plan.docx
        // - Writer". A window that has not changed counts only if its title ends with the app's
        // name, so a "Plan.docx - Viewer" from before is passed over when Writer was asked for.
        bool wasThere = std::ranges::any_of(
            before, [&](const Window& old) { return old.id == one.id && old.title == one.title; });
        return one.title.contains(file) && (!wasThere || one.title.endsWith(app));
    };
    // Sleeps before each look, which makes at most 50 looks in the ten seconds. The steady clock
    // keeps a change of the computer's time from altering the wait.
    for (auto deadline = m_clock.steady() + longest; m_clock.steady() < deadline;) {
        co_await m_clock.sleep(200ms, scope.stop);
        auto windows = m_computer.windows.all();
        auto window = std::ranges::find_if(windows, isFiles);
        if (window == windows.end()) continue;
        auto own = co_await ScreenTask::OwnWindow::of(*window, m_computer.accessibility);
        auto running = m_computer.apps.running();
        auto program = std::ranges::find(running, window->pid, &App::pid);
        // A window can be listed before its accessibility data or its process can be found, so
        // this tries again until the deadline instead of giving up.
        if (!own || program == running.end()) continue;
        program->name = app;
        // Both parts are set together and only once everything is found. When the answer is false,
        // the request keeps the app and window it had.
        scope->part<WorkingApp>() = {.app = *program, .window = window->id, .showsDocument = true};
        scope->part<ScreenTask>().ownWindow = std::move(own);
        co_return true;
    }
    co_return false;
}

// "summary" and "seen" are named as prepared keys because prepare() adds them. "path" is missing
// there, as it is a parameter whose value prepare() replaces.
Tool DocumentTools::writeDocument() {
    return {
        .name = "write_document",
        .description =
            "Writes a document or workbook: .docx (opens in Writer and Word), .xlsx (opens in Excel and "
            "Calc), .pdf, .md or .txt, chosen by the file name. Optionally opens it in an app such as "
            "Writer.",
        .parameters = {{"path",
                        JsonSchema::string("Where to save it, ending in .docx, .xlsx, .pdf, .md or .txt")},
                       {"text", JsonSchema::string(
                                    "The document (Markdown headings/bold/bullets supported) or table rows "
                                    "(pipe-table or CSV/TSV for .xlsx).")},
                       {"open_in", JsonSchema::string("App to open it in afterwards, e.g. Writer; optional"),
                        false}},
        .tier = SecurityTier::sensitive,
        .prepare = with(this, &DocumentTools::prepare),
        .preparedKeys = {"summary", "seen"},
        .run = with(this, &DocumentTools::write),
        .nature = {.needs = {Need::files},
                   .proves = {Deed::text, Deed::fileWrite},
                   .title = L10n::Key::stepWrite,
                   .titleDetail = StepTexts::file,
                   .trace = [](const ToolCall& call,
                               const ToolResult&) { return StepTexts::trace(call, "path", "file"); }},
    };
}

} // namespace orvane
