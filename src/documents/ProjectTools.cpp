/*
 * Offers the model two tools, one that replaces a single exact piece of text in a file and one
 * that runs a shell command in a sandbox, both confined to places that the refusal check accepts.
 * Each has a step that prepares the arguments, with a canonical path and a summary, and a step
 * that does the work and checks the path again, as the disk may have changed in between. For an
 * edit, the file's stamp travels from the first step to the second inside the arguments and guards
 * the write. A command is framed by a search for git folders before it and a second search after
 * it, and the difference is what the command made.
 */
#include "documents/ProjectTools.h"

#include "base/Files.h"
#include "base/Text.h"
#include "foundation/PathCanonicalizer.h"
#include "safety/PrivateFiles.h"
#include "tools/StepTexts.h"
#include "tools/With.h"

#include <QDir>
#include <QFileInfo>
#include <QStringDecoder>
#include <QUuid>

#include <algorithm>
#include <array>
#include <cstdio>

namespace orvane {

namespace {

// The result text of a command that ran too long says "two minutes" in words, so it has to change
// along with this.
constexpr auto longestRun = 120s;
// Longer output of a command is cut to its beginning and its end, where the failures are.
constexpr qsizetype shownOutput = 4000, shownStart = 1500, shownEnd = 2400;
// Builds need room for temporary files.
constexpr qint64 scratchSize = 512 << 20;

bool hasMarker(const QString& folder) {
    static const char* const markers[] = {".git",       "Package.swift",  "package.json",
                                          "Cargo.toml", "pyproject.toml", "setup.py",
                                          "go.mod",     "Makefile",       "CMakeLists.txt"};
    QDir entries(folder);
    // The names of Xcode projects vary, so they need a pattern instead of a fixed name.
    return std::ranges::any_of(markers, [&](auto* marker) { return entries.exists(marker); })
           || !entries.entryList({"*.xcodeproj", "*.xcworkspace"}).isEmpty();
}

// Whether the file is in a project below the folder. The folder itself does not count as a project.
bool isInProject(QString path, const QString& below) {
    // Climbs one folder at a time. For "/d/app/src/a.py" below "/d" it tests the file itself, then
    // "src", then "app", and ends at "/d", which no longer starts with "/d/".
    for (; path.startsWith(below + "/"); path = path.section('/', 0, -2)) {
        if (hasMarker(path)) return true;
    }
    return false;
}

// Keeps a command from creating a ".git" in a project without one: what it writes there would run once the person uses
// git. An empty folder takes that place, which git ignores.
class NoNewGit {
public:
    explicit NoNewGit(const QString& project) {
        auto path = project + "/.git";
        // Creating the folder fails if anything has that name already, be it a folder or a file.
        // The path then stays empty, and the destructor leaves what was there alone.
        if (QDir().mkdir(path)) m_path = path;
    }
    ~NoNewGit() {
        // Removes only an empty folder, so anything that was put into it meanwhile is kept.
        if (!m_path.isEmpty()) QDir().rmdir(m_path);
    }
    // A copy would remove the folder while the first object still relies on it.
    NoNewGit(const NoNewGit&) = delete;

    // Empty if the project has a real one.
    const QString& path() const { return m_path; }

private:
    QString m_path;
};

// A command can still create a ".git" in a subfolder. Renames these, so that git does not find them, and returns them.
// Does not delete them, as somebody else may have created them meanwhile.
std::vector<QString> setNewGitAside(const QString& project, const std::set<QString>& known) {
    std::vector<QString> aside;
    for (const auto& place : PrivateFiles::below({project}, {}).gitPlaces) {
        if (known.contains(place)) continue;
        // Gives a name such as ".git-unused-1a2b3c4d". The random part keeps a second run from
        // colliding with what an earlier one set aside.
        auto name = place + "-unused-" + QUuid::createUuid().toString(QUuid::Id128).first(8);
        if (::rename(QFile::encodeName(place), QFile::encodeName(name)) == 0) aside.push_back(name);
    }
    return aside;
}

} // namespace

// The data root is made canonical once here, because refusal compares it with canonical paths.
ProjectTools::ProjectTools(const PathPolicy& paths, PersonFolders folders, QString dataRoot, Sandbox& sandbox)
    : m_paths(paths),
      m_folders(std::move(folders)),
      m_dataRoot(PathCanonicalizer::canonical(dataRoot)),
      m_sandbox(sandbox) {}

// Only Documents and Desktop are tested for markers, as they also hold loose files. A folder below
// another project root passes without any marker.
bool ProjectTools::isInNoProject(const QString& path) const {
    return std::ranges::any_of(std::array{m_folders.documents, m_folders.desktop},
                               [&](const QString& folder) {
                                   auto root = PathCanonicalizer::canonical(folder);
                                   return path.startsWith(root + "/") && !isInProject(path, root);
                               });
}

std::optional<QString> ProjectTools::refusal(const QString& path) const {
    auto home = PathCanonicalizer::canonical(m_folders.home);
    if (path == home || path == "/") return "Pick the project's own folder, not " + path + ".";
    // With the home "/Users/me", the path "/Users/me/Library/x" gives "Library". Outside the home
    // this stays empty, and the check of the roots below decides.
    auto first = path.startsWith(home + "/") ? path.sliced(home.size() + 1).section('/', 0, 0) : QString();
    if (first == "Library" || first.startsWith('.'))
        return path + " is part of how the computer runs, not a project.";

    auto roots = PathPolicy::projectRoots(m_folders);
    bool isInside = std::ranges::any_of(roots, [&](const QString& root) {
        // The added slash refuses the root itself, and keeps "Projects-old" from passing as a part
        // of "Projects".
        return path.startsWith(PathCanonicalizer::canonical(root) + "/");
    });
    if (!isInside)
        return path
               + " is outside allowed project folders (Workspace, Developer, Projects, Documents, Desktop).";
    if (isInNoProject(path)) {
        return path
               + " does not appear to be a code project folder (no .git, Package.swift, package.json, "
                 "pyproject.toml, Cargo.toml, or Makefile).";
    }
    // These two checks also hold inside a real project, so a marker file does not open a blocked
    // place.
    if (auto blocked = m_paths.blockedRefusal(path)) return blocked->description;
    if (PathCanonicalizer::isInside(path, m_dataRoot)) return QString("Orvane's own data is off limits.");
    return {};
}

// ---- edit_file

ProjectTools::Edit ProjectTools::edit(const QString& asked, QString find, QString replace) const {
    // Works on a text in memory and writes nothing. prepareEdit calls this to learn whether the
    // change is possible, and editFile calls it again to get the text that it writes.
    auto path = m_paths.canonical(asked);
    if (auto reason = refusal(path)) {
        // For a loose file another path would not help, so the message names the tool that does.
        throw Error(isInNoProject(path)
                        ? path + " is in no code project. Change it with write_file: give its whole new text."
                        : *reason);
    }
    auto bytes = QFileInfo(path).isFile() ? Files::read(path) : std::nullopt;
    // The flag keeps a byte order mark as a character of the text, so it is written back with the
    // rest. Bytes that are not valid UTF-8 are an error, because their replacement characters
    // would otherwise be saved into the file.
    QStringDecoder decoder(QStringDecoder::Utf8, QStringDecoder::Flag::ConvertInitialBom);
    QString text = decoder(bytes.value_or(""));
    if (!bytes || decoder.hasError()) throw Error("Could not read " + path + " as text.");
    // The model does not see Windows line ends, so ignore them here and restore them afterwards.
    bool isOfWindows = text.contains("\r\n") && text.count("\r\n") == text.count('\n');
    // Counts as Windows text only if each line end is a pair: three pairs among three newlines do,
    // three among four do not. A mixed file is left as it is, since restoring would change its
    // plain line ends too.
    if (isOfWindows) {
        for (auto* each : {&text, &find, &replace}) each->replace("\r\n", "\n");
    }

    auto name = path.section('/', -1);
    // An empty text would match at every position, so it counts as not found. Overlapping matches
    // count separately: "aa" is in "aaa" twice and is refused as ambiguous.
    auto count = find.isEmpty() ? 0 : text.count(find);
    if (count == 1) text.replace(find, replace);
    if (count == 0) throw Error("That text is not in " + name + ". Read the file and copy it exactly.");
    if (count > 1)
        throw Error("That text appears " + QString::number(count) + " times in " + name
                    + "; include more around it.");
    if (isOfWindows) text.replace("\n", "\r\n");
    return {path, text};
}

// The person sees the exact change, and is not asked about one that is impossible.
Task<Tool::Preparation> ProjectTools::prepareEdit(JsonObject arguments) {
    auto path = arguments["path"].stringValue(), find = arguments["find"].stringValue(),
         replace = arguments["replace"].stringValue();
    if (!path || !find || !replace)
        co_return Tool::Preparation::refused("path, find and replace are required.");
    try {
        // The stamp must be taken before the text is read. If the file changes between the two,
        // the stamp is the older one and the later write fails; the other way round, the change
        // would go unnoticed.
        auto seen = Files::stamp(m_paths.canonical(*path));
        // Only the path is kept. The edited text is dropped, as the call is made for the errors
        // that it may throw.
        auto real = co_await m_worker.run([&] { return edit(*path, *find, *replace).path; });
        arguments.set("path", real);
        arguments.set("seen", seen);
        arguments.set("summary", real + "\n\n− " + *find + "\n\n+ " + *replace);
    } catch (const Error& error) {
        co_return Tool::Preparation::refused(error.description);
    }
    co_return Tool::Preparation::ready(arguments);
}

Task<ToolResult> ProjectTools::editFile(JsonObject arguments) {
    auto find = arguments.text("find"), replace = arguments.text("replace");
    try {
        auto change = [&] {
            auto edited = edit(arguments.text("path"), find, replace);
            // Fails if the file has changed since the person agreed: the edit may no longer fit.
            Files::writeForPerson(edited.path, edited.text.toUtf8(), arguments.text("seen"));
            return edited.path;
        };
        auto path = co_await m_worker.run(change);
        co_return ToolResult::ok("Edited " + path + ": replaced " + QString::number(Text::length(find))
                                 + " characters with " + QString::number(Text::length(replace)) + ".");
    } catch (const Error& error) {
        co_return ToolResult::failed(error.description);
    }
}

// ---- run_in_project

QString ProjectTools::projectFolder(const QString& directory) const {
    // The path is made canonical before the check, so a link is judged by the folder that it leads
    // to.
    auto folder = m_paths.canonical(directory);
    if (!QFileInfo(folder).isDir()) throw Error(folder + " is not a folder.");
    if (auto reason = refusal(folder)) throw Error(*reason);
    return folder;
}

Task<Tool::Preparation> ProjectTools::prepareRun(JsonObject arguments) {
    auto directory = arguments["directory"].stringValue(), command = arguments["command"].stringValue();
    if (!directory || !command || Text::trimmedSpaces(*command).isEmpty())
        co_return Tool::Preparation::refused("directory and command are required.");
    try {
        auto folder = projectFolder(*directory);
        // Replaces what the model wrote, so that the summary and the later run name the same
        // folder.
        arguments.set("directory", folder);
        arguments.set("summary", folder + "\n" + *command);
    } catch (const Error& error) {
        co_return Tool::Preparation::refused(error.description);
    }
    co_return Tool::Preparation::ready(arguments);
}

Task<ToolResult> ProjectTools::runInProject(JsonObject arguments, std::stop_token stop) {
    auto command = arguments.text("command");
    QString folder;
    try {
        // Checked again, since the folder may have been removed or replaced after the preparation.
        folder = projectFolder(arguments.text("directory"));
    } catch (const Error& error) {
        co_return ToolResult::failed(error.description);
    }
    try {
        // One search serves two ends: it fills the rules of the sandbox, and its git places later
        // tell old ones from new. It must therefore be complete before the command starts.
        auto protect = [folder, stop] { return PrivateFiles::below({folder}, stop); };
        auto found = co_await m_worker.run(protect, stop);
        // After a stop the search may be incomplete, and what it missed would count as new.
        throwIfStopped(stop);

        // Only a name: the sandbox keeps what is written there in memory.
        auto scratch = PathCanonicalizer::canonical(m_folders.temporary) + "/orvane-run-"
                       + QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
        // Git's own files can be read but not changed.
        SandboxRules rules{.readable = found.git,
                           .writable = {folder},
                           .blocked = m_paths.canonicalRoots().blocked,
                           .replaced = found.gitSettings,
                           .scratch = {scratch},
                           .scratchSize = scratchSize};
        // These files lie inside the writable folder, so they have to be blocked one by one.
        rules.blocked.insert(rules.blocked.end(), found.secrets.begin(), found.secrets.end());
        // Must exist until the command has ended and the tidying is done. The end of the try block
        // removes the folder on each way out, also after an exception.
        NoNewGit noNewGit(folder);
        if (!noNewGit.path().isEmpty()) rules.readable.push_back(noNewGit.path());
        Command shell{.program = "/bin/sh",
                      .arguments = {"-c", command},
                      .environment = plainEnvironment(scratch),
                      .folder = folder,
                      .timeLimit = longestRun};
        Ended ended;
        std::exception_ptr failure;
        // The tidying must also follow a failed or stopped run, and a catch block cannot contain
        // co_await. So the exception is kept here and thrown again after the tidying.
        try {
            ended = co_await m_sandbox.run(shell, rules, stop);
        } catch (...) {
            failure = std::current_exception();
        }
        auto known = std::move(found.gitPlaces);
        // The placeholder is still there during the tidying. If it were not known, it would be
        // renamed like a new one, and its destructor would no longer find it.
        known.insert(noNewGit.path());
        auto tidy = [folder, known] { return setNewGitAside(folder, known); };
        // Unlike the search above, this gets no stop token, so a stop does not skip it.
        auto aside = co_await m_worker.run(tidy);
        if (failure) std::rethrow_exception(failure);

        auto output = QString::fromUtf8(ended.output);
        // The two parts and the mark between them make 1500 + 2400 + 3 = 3903 characters, which is
        // below the limit. An output of 5000 characters loses the 1100 in its middle.
        if (Text::isLongerThan(output, shownOutput))
            output = Text::first(output, shownStart) + "\n…\n" + Text::last(output, shownEnd);
        auto text = "Exit status " + QString::number(ended.status) + " for `" + command + "` in " + folder
                    + " (sandboxed: no network, writes only here).\n" + output;
        if (ended.timedOut) text += "\nIt was ended after two minutes.";
        if (!aside.empty())
            text += "\nCommands here may not set up git. What this one made is called "
                    + Text::joined(aside, ", ") + " now.";
        // The model gets the same text either way, so it can read why a test or a build failed.
        co_return ended.succeeded() ? ToolResult::ok(text) : ToolResult::failed(text);
    } catch (const Error& error) {
        co_return ToolResult::failed("Could not start: " + error.description);
    }
}

// The prepared keys are those that the preparation adds beyond the declared parameters. It also
// overwrites "path" and "directory", but these are parameters already.
std::vector<Tool> ProjectTools::all() {
    return {
        {.name = "edit_file",
         .description = "Changes one exact piece of a file in a code project: replaces `find` (which must "
                        "appear exactly once) with `replace`.",
         .parameters = {{"path", JsonSchema::string("The file")},
                        {"find", JsonSchema::string("The exact text to replace, copied from the file")},
                        {"replace", JsonSchema::string("What to put there instead")}},
         .tier = SecurityTier::sensitive,
         .prepare = with(this, &ProjectTools::prepareEdit),
         .preparedKeys = {"summary", "seen"},
         .run = with(this, &ProjectTools::editFile),
         .nature = {.needs = {Need::files, Need::code},
                    .proves = {Deed::text, Deed::fileWrite},
                    .title = L10n::Key::stepWrite,
                    .titleDetail = StepTexts::file,
                    // The approval must show all of a long replacement.
                    .carriesOutInstructions = true,
                    .trace = [](const ToolCall& call,
                                const ToolResult&) { return StepTexts::trace(call, "path", "file"); }}},
        {.name = "run_in_project",
         .description =
             "Runs a command (tests, a script, a build) inside a project folder, sandboxed: no network, "
             "writes only inside that folder. Returns the exit status and output.",
         .parameters = {{"directory", JsonSchema::string("The project folder")},
                        {"command", JsonSchema::string("The command, e.g. python3 test_calc.py")}},
         .tier = SecurityTier::dangerous,
         // Longer than the command's own limit, so that the model still gets the output after that.
         .timeout = longestRun + 10s,
         .prepare = with(this, &ProjectTools::prepareRun),
         .preparedKeys = {"summary"},
         .run = [this](JsonObject arguments,
                       RequestScope scope) { return runInProject(std::move(arguments), scope.stop); },
         .nature = {.needs = {Need::code},
                    .taints = true,
                    .isPrivate = true,
                    .title = L10n::Key::stepProject,
                    .titleDetail =
                        [](const ToolCall& call) {
                            return StepTexts::fileName(call.arguments.text("directory"));
                        },
                    .carriesOutInstructions = true,
                    .runsCommand = true}},
    };
}

} // namespace orvane
