// The tools, as the agent loop runs them.
#include "documents/Documents.h"

#include "base/Files.h"
#include "platform/linux/BubblewrapSandbox.h"
#include "platform/linux/ProcessRunner.h"
#include "request/FileRead.h"
#include "screen/ScreenTask.h"
#include "support/TemporaryFolder.h"
#include "tools/TaskPlan.h"

#include "system/ToolBench.h"

#include <QFile>

#include <gmock/gmock.h>

namespace orvane {

using testing::HasSubstr;
using testing::StartsWith;

// Each test calls a tool by name as the agent loop would, on a temporary home folder. The members
// build on one another: `folders` and `paths` are worked out from `home`, and `documents` takes
// `paths`, `folders` and `sandbox`. C++ initialises members in the order of their declaration, so
// that order must stay.
class DocumentsTest : public ToolBench {
protected:
    void SetUp() override {
        // The .git folder is what marks calc as a project. Music exists but is not allowed, so a
        // refusal there cannot come from a missing folder.
        for (const auto& folder : {folders.documents, home.path("Projects/calc/.git"), home.path("Music")})
            Files::makeFolder(folder);
        for (auto& tool : documents.all()) tools.emplace(tool.name, tool);
        tools.emplace("table_query", documents.tableTool());
    }
    // The home folder has another name on each run. Putting "~" in its place lets the tests
    // compare whole answers.
    std::string ask(const QString& tool, JsonObject arguments) {
        return call(tools.at(tool), std::move(arguments)).replace(home.path(), "~").toStdString();
    }
    // Goes straight to the disk, past the tools and their path policy, so a test can also place
    // files where a tool may not write. Returns the full path.
    QString write(const QString& path, const QByteArray& bytes) {
        Files::write(home.path(path), bytes);
        return home.path(path);
    }

    TemporaryFolder home;
    PersonFolders folders = [this] {
        auto folders = PersonFolders::below(home.path());
        folders.temporary = "/tmp";
        return folders;
    }();
    // Projects is not among these folders, yet edit_file and run_in_project work there: they judge
    // a folder by the project rules in ProjectTools.
    PathPolicy paths{
        {.readable = {folders.documents}, .writable = {folders.documents}, .blocked = {home.path(".ssh")}},
        home.path()};
    SystemClock clock;
    ProcessRunner processes{clock};
    // Commands in a project really run, inside Bubblewrap, while the `processes` handed to
    // Documents below are those of the simulated desktop.
    BubblewrapSandbox sandbox{processes};
    Documents documents{{.computer = desktop.ports(),
                         .processes = desktop.processes,
                         .sandbox = sandbox,
                         .clock = desktop.clock,
                         .paths = paths,
                         .folders = folders,
                         .dataRoot = home.path(".local/share/OrvaneOS")}};
    std::map<QString, Tool> tools;
};

TEST_F(DocumentsTest, WritesDocuments) {
    // Capital letters in the ending do not matter, and the folder "new" is made on the way. The
    // count is of characters, not bytes: "Chào" has 4, though it takes 5 bytes in UTF-8.
    EXPECT_EQ(ask("write_document", {{"path", "~/Documents/new/Plan.DOCX"}, {"text", "Chào"}}),
              "Wrote DOCX document ~/Documents/new/Plan.DOCX (4 characters).");
    // A .docx is a zip archive, and those begin with "PK". Plain text under that name would fail
    // here.
    EXPECT_TRUE(Files::read(home.path("Documents/new/Plan.DOCX"))->startsWith("PK"));
    EXPECT_EQ(
        ask("write_document", {{"path", "~/Documents/a.rtf"}, {"text", "x"}}),
        "Refused: Unsupported document format \".rtf\": only .docx, .xlsx, .pdf, .md or .txt are allowed.");
    EXPECT_EQ(ask("write_document", {{"path", "~/Music/a.txt"}, {"text", "x"}}),
              "Refused: ~/Music/a.txt: writing is only allowed under Documents");
    EXPECT_FALSE(QFile::exists(home.path("Music/a.txt")));

    // A link does not make another kind of file of it.
    QFile::link(write("Documents/run.sh", "old"), home.path("Documents/notes.txt"));
    // The name notes.txt would be allowed, but the link leads to run.sh, and the ending of the
    // target decides.
    EXPECT_EQ(
        ask("write_document", {{"path", "~/Documents/notes.txt"}, {"text", "rm -r"}}),
        "Refused: Unsupported document format \".sh\": only .docx, .xlsx, .pdf, .md or .txt are allowed.");
}

// Its text cannot be compared, so a model that is sure is let through: the person is asked anyway.
TEST_F(DocumentsTest, SomethingCanBeAddedToALetterThatIsThere) {
    // The first write finds no file. The second would replace a letter this request has not read,
    // so it is held back once. The third is the same call again, and goes through.
    scope->context.begin("add a greeting to plan.docx");
    JsonObject whole{{"path", "~/Documents/plan.docx"}, {"text", "Hello\n\nThe plan"}};
    EXPECT_THAT(ask("write_document", whole), StartsWith("Wrote"));
    EXPECT_THAT(ask("write_document", whole), HasSubstr("Not written"));
    EXPECT_THAT(ask("write_document", whole), StartsWith("Wrote"));
    // Read with the request.
    scope = RequestScope::background(desktop.clock);
    // The new scope knows nothing of the earlier refusal. With the letter listed as material the
    // request has read, the very first call is let through.
    scope->context.begin("add a greeting to plan.docx");
    scope->part<Understanding>().material = {{.path = home.path("Documents/plan.docx")}};
    EXPECT_THAT(ask("write_document", whole), StartsWith("Wrote"));
}

TEST_F(DocumentsTest, ThePersonLearnsWhatIsReplaced) {
    // Only prepares the call and never runs it, so a.md stays as the test left it and the three
    // summaries can be compared. The language comes from the plan of the request.
    auto summary = [&](AppLanguage language) {
        scope->part<TaskPlan>().language = language;
        auto prepared =
            await(tools.at("write_document").prepare({{"path", "~/Documents/a.md"}, {"text", "new"}}, scope));
        return prepared.arguments["summary"].stringValue().value_or("").replace(home.path(), "~");
    };
    EXPECT_EQ(summary(AppLanguage::en), "~/Documents/a.md\n\nnew");
    write("Documents/a.md", "old");
    EXPECT_EQ(summary(AppLanguage::en), "~/Documents/a.md\n(replaces the file that is there)\n− old\n\nnew");
    EXPECT_EQ(summary(AppLanguage::vi), "~/Documents/a.md\n(ghi đè tệp đã có)\n− old\n\nnew");
}

TEST_F(DocumentsTest, WhatIsSavedWhileThePersonIsAskedStays) {
    // The calls to write() put both files on the disk while this array is built, before the first
    // tool is prepared.
    const std::pair<const char*, JsonObject> calls[] = {
        {"write_document", {{"path", write("Documents/notes.md", "old")}, {"text", "new"}}},
        {"edit_file", {{"path", write("Projects/calc/a.py", "old")}, {"find", "old"}, {"replace", "new"}}}};
    for (const auto& [name, arguments] : calls) {
        auto prepared = await(tools.at(name).prepare(arguments, scope));
        // The new content still holds "old" exactly once, so edit_file could find its piece. The
        // refusal must therefore come from noticing the change since prepare, not from a search
        // that failed.
        Files::write(arguments.text("path"), "old, and an hour of work");
        auto result = await(tools.at(name).run(prepared.arguments, scope));
        EXPECT_THAT(result.output.toStdString(),
                    HasSubstr("was changed or replaced since the person was asked"));
        EXPECT_EQ(Files::read(arguments.text("path")), "old, and an hour of work") << name;
    }
}

TEST_F(DocumentsTest, OpensThemInAnAppButNeverInABrowser) {
    // The Editor already shows a window titled with a.txt. Writer's own window comes 2 seconds
    // after it is opened, so finding just any window with the file's name would be too early and
    // in the wrong app.
    desktop.apps.open({.name = "Editor", .firstWindow = "a.txt - Editor"});
    desktop.apps.install(
        {.name = "Writer", .id = "writer", .windowAfter = 2s, .firstWindow = "a.txt - Writer"});
    auto write = [&](const QString& app) {
        auto answer = ask("write_document", {{"path", "~/Documents/a.txt"}, {"text", "x"}, {"open_in", app}});
        // Keeps what follows "(1 characters).", which is the part about opening. Were that
        // missing, npos + 2 would wrap round to 1 and nearly the whole answer would be compared,
        // so the test would still fail.
        return answer.substr(answer.find(").") + 2);
    };
    // In the second round Writer is already running. The working app is cleared first, so a value
    // left from the first round cannot pass for a new one.
    for (auto time : {"the first time", "again"}) {
        scope->part<WorkingApp>() = {};
        EXPECT_EQ(write("Writer.app"), " Opened it in Writer. look_at_screen shows it.") << time;
        EXPECT_EQ(scope->part<WorkingApp>().app.value_or(App()).name, "Writer") << time;
        EXPECT_TRUE(scope->part<ScreenTask>().ownWindow) << "looks keep to it";
    }
    // This window does not name a.txt, so the answer cannot say that the document is on the screen
    // and sends the model to open_app instead.
    desktop.apps.install({.name = "Viewer", .firstWindow = "Welcome"});
    EXPECT_EQ(write("Viewer"), " Opened it in Viewer. To go on there, call open_app first.");
    // Only the opening is refused. The text before it, cut off by the helper, still reports the
    // file as written.
    EXPECT_EQ(write("Firefox"), " Refused opening generated documents in browser Firefox.");
    EXPECT_EQ(write("Pages"), " Pages is not installed, so it was not opened.");
    EXPECT_EQ(write(""), "");
}

TEST_F(DocumentsTest, AWorkbookWithFormulasWorksNothingOut) {
    auto write = [&](const QString& table) {
        return ask("write_document", {{"path", "~/Documents/rent.xlsx"}, {"text", table}});
    };
    // The model must learn that the cell holds plain text, or it would promise the person a total
    // that is never worked out. A lone "=" in a cell is no formula and brings no such warning.
    EXPECT_THAT(write("| May | 700 |\n| Total | =SUM(B1:B1) |"),
                HasSubstr("=SUM(B1:B1) stands there as text and works nothing out"));
    EXPECT_THAT(write("| May | 700 |\n| = | 700 |"), Not(HasSubstr("as text")));
}

TEST_F(DocumentsTest, AnswersQuestionsOnTables) {
    // Semicolons part the columns here, so the comma in 1,5 is a decimal one: 1.5 + 2 = 3.5. The
    // other file ends its lines with a bare carriage return; read as one long line it would have
    // no rows to add up.
    write("Documents/Sales 2026.csv", "Region;Amount\nNorth;1,5\nSouth;2\n");
    write("Documents/Old Mac.csv", "Region,Amount\rNorth,1\rSouth,2\r");
    EXPECT_THAT(ask("table_query", {{"file", "old mac"}, {"operation", "sum"}, {"column", "Amount"}}),
                HasSubstr("- 3 (2 rows)"));
    // A loose name and a full path must lead to the same table, and "amount" finds the column
    // "Amount". The answer gives the column as the file spells it.
    for (auto file : {"sales 2026", "~/Documents/Sales 2026.csv"}) {
        EXPECT_EQ(ask("table_query", {{"file", file}, {"operation", "sum"}, {"column", "amount"}}),
                  "Sum of \"Amount\" in Sales 2026.csv — worked out by Orvane, exact:\n- 3.5 (2 rows)");
    }
    write("Documents/letter.txt", "Dear An");
    EXPECT_EQ(ask("table_query", {{"file", "~/Documents/letter.txt"}, {"operation", "count"}}),
              "Failed: letter.txt has no table Orvane can read (xlsx, ods, csv or tsv).");
    EXPECT_EQ(ask("table_query", {{"file", "~/.ssh/id"}, {"operation", "count"}}),
              "Failed: ~/.ssh/id: .ssh is off limits");
    // Operations are matched to the letter: "Sum" counts as none given. This is settled before the
    // file is looked for, or the answer would speak of "x".
    EXPECT_EQ(ask("table_query", {{"file", "x"}, {"operation", "Sum"}}),
              "Failed: file and operation are required.");
}

TEST_F(DocumentsTest, ChangesOneExactPieceOfAProjectsFile) {
    auto path = write("Projects/calc/sum.py", "a = 1\r\nb = 1\r\n");
    auto edit = [&](const QString& find, const QString& replace,
                    const QString& file = "~/Projects/calc/sum.py") {
        return ask("edit_file", {{"path", file}, {"find", find}, {"replace", replace}});
    };
    // The piece must occur exactly once. "a = 1" does, while " = " stands in both lines and is
    // refused, since the tool could not know which one is meant. An empty piece counts as not
    // found.
    EXPECT_EQ(edit("a = 1", "a = 25"), "Edited ~/Projects/calc/sum.py: replaced 5 characters with 6.");
    // The line endings of Windows survive the edit, as nothing but the piece itself is replaced.
    EXPECT_EQ(Files::read(path), "a = 25\r\nb = 1\r\n");
    EXPECT_EQ(edit(" = ", "?"), "Refused: That text appears 2 times in sum.py; include more around it.");
    EXPECT_EQ(edit("", "?"), "Refused: That text is not in sum.py. Read the file and copy it exactly.");
    EXPECT_EQ(edit("x", "", "~/Projects/calc/no.py"),
              "Refused: Could not read ~/Projects/calc/no.py as text.");

    // Called without ask(), so the summary holds the full path rather than "~".
    auto prepared =
        await(tools.at("edit_file").prepare({{"path", path}, {"find", "b"}, {"replace", "c"}}, scope));
    EXPECT_EQ(prepared.arguments["summary"].stringValue(), path + "\n\n− b\n\n+ c")
        << "the person sees the change";
}

TEST_F(DocumentsTest, WorksOnlyInProjects) {
    // Tests have their home in /tmp, where every folder may hold a project.
    const QString an = "/home/an-who-is-not-here";
    // Each path is added to the home folder, so the empty one is the home folder itself.
    // Projects/calc passes without a project file in it, while a folder under Documents needs one.
    const std::pair<const char*, const char*> cases[] = {
        {"", "Pick the project's own folder, not ~."},
        {"/.config/app", "~/.config/app is part of how the computer runs, not a project."},
        {"/Projects", "~/Projects is outside allowed project folders (Workspace, Developer, Projects, "
                      "Documents, Desktop)."},
        {"/Music/app", "~/Music/app is outside allowed project folders (Workspace, Developer, Projects, "
                       "Documents, Desktop)."},
        {"/Documents/thesis", "~/Documents/thesis does not appear to be a code project folder (no .git, "
                              "Package.swift, package.json, "
                              "pyproject.toml, Cargo.toml, or Makefile)."},
        {"/Projects/calc/.env", "~/Projects/calc/.env: .env is off limits"},
        {"/Projects/calc/.git/hooks", "~/Projects/calc/.git/hooks: .git metadata is off limits"},
        {"/Projects/data/audit", "Orvane's own data is off limits."},
        {"/Projects/calc", "allowed"},
    };
    // The data folder is put inside Projects on purpose: Projects/data/audit would otherwise be
    // allowed, so its refusal shows that the rule for Orvane's own data goes first.
    ProjectTools anotherPersons(paths, PersonFolders::below(an), an + "/Projects/data", sandbox);
    for (const auto& [path, reason] : cases)
        EXPECT_EQ(anotherPersons.refusal(an + path).value_or("allowed").replace(an, "~"), reason) << path;

    ProjectTools projects(paths, folders, home.path("data"), sandbox);
    auto chapters = home.path("Documents/thesis/chapters");
    EXPECT_TRUE(projects.refusal(chapters));
    // The file lies in thesis, one folder above chapters. The search for a sign of a project goes
    // upwards, so the same question now gets no refusal.
    write("Documents/thesis/CMakeLists.txt", "");
    EXPECT_FALSE(projects.refusal(chapters)) << "a project is above it";
    Files::makeFolder(home.path(".ssh"));
    QFile::link(home.path(".ssh"), home.path("Projects/keys"));
    // The link itself lies under Projects. It is judged by where it leads, which is .ssh.
    EXPECT_THAT(ask("run_in_project", {{"directory", "~/Projects/keys"}, {"command", "ls"}}),
                HasSubstr("part of how the computer runs"));
}

TEST_F(DocumentsTest, RunsCommandsInsideTheProjectAlone) {
    write("Documents/diary.txt", "secret");
    write("Projects/calc/.env", "KEY=secret");
    write("Projects/calc/.git/config", "[core]");
    auto run = [&](const QString& command) {
        return ask("run_in_project", {{"directory", "~/Projects/calc"}, {"command", command}});
    };
    // A failed command still brings its output, here the 3 from 1 + 2, so the model can see what
    // went wrong.
    EXPECT_EQ(run("echo $((1 + 2)) > out; cat out; exit 3"),
              "Failed: Exit status 3 for `echo $((1 + 2)) > out; cat out; exit 3` in ~/Projects/calc "
              "(sandboxed: no network, "
              "writes only here).\n3\n");
    EXPECT_EQ(Files::read(home.path("Projects/calc/out")), "3\n");
    // In turn: reading outside the project, reading its .env, changing its git settings, writing
    // outside it, and reaching the network. The last needs bash, as /dev/tcp is bash's own and no
    // real file.
    for (auto command :
         {"cat " + home.path("Documents/diary.txt"), QString("cat .env"), QString("echo x >> .git/config"),
          "echo x > " + home.path("Documents/new.txt"), QString("exec 3<>/dev/tcp/127.0.0.1/80")}) {
        auto answer = run("bash -c '" + command + "'");
        EXPECT_THAT(answer, StartsWith("Failed: Exit status 1 ")) << command.toStdString();
        EXPECT_THAT(answer, testing::Not(HasSubstr("secret")));
    }
    EXPECT_THAT(run("echo x > $TMPDIR/x && cat $TMPDIR/x"), HasSubstr("\nx\n"));
    EXPECT_FALSE(QFile::exists(home.path("Documents/new.txt")));
    write("Projects/new/Makefile", "");
    // This project has no .git yet. The attempt must fail and also leave no empty .git behind on
    // the real disk.
    EXPECT_THAT(ask("run_in_project", {{"directory", "~/Projects/new"}, {"command", "mkdir .git/hooks"}}),
                StartsWith("Failed: "));
    EXPECT_FALSE(QFile::exists(home.path("Projects/new/.git")));
    // What is written there runs as soon as the person, or their editor, uses git.
    for (auto command : {"mkdir -p a/.git/hooks", "mkdir b evil; ln -s ../evil b/.git"}) {
        // One command makes a .git deeper down, the other links the name .git to an ordinary
        // folder. Both are cleared away afterwards.
        EXPECT_THAT(run(command), HasSubstr("Commands here may not set up git."));
        // QFile::exists follows links, so a link whose target is gone would count as absent. That
        // is why links are asked for separately.
        for (auto place : {"a/.git", "b/.git"})
            EXPECT_FALSE(QFileInfo(home.path("Projects/calc/") + place).isSymLink()
                         || QFile::exists(home.path("Projects/calc/") + place));
    }
    EXPECT_TRUE(QFile::exists(home.path("Projects/calc/.git/config"))) << "their own";
    // What it leaves running ends with it.
    EXPECT_THAT(run("sleep 100 & echo done"), HasSubstr("\ndone\n"));

    // Long output keeps its beginning and its end. After the first 1500 characters come the last
    // 2400: 2395 times "a" and the 5 characters of "\nend\n".
    auto answer = run("head -c 10000 /dev/zero | tr '\\0' a; echo; echo end");
    EXPECT_THAT(answer, HasSubstr(std::string(1500, 'a') + "\n…\n" + std::string(2395, 'a')));
    EXPECT_EQ(ask("run_in_project", {{"directory", "~/Projects/no"}, {"command", "ls"}}),
              "Refused: ~/Projects/no is not a folder.");
    // A command of blanks alone counts as missing.
    EXPECT_EQ(ask("run_in_project", {{"directory", "~/Projects/calc"}, {"command", " "}}),
              "Refused: directory and command are required.");
}

} // namespace orvane
