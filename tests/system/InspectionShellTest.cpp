// The inspection shell against the real sandbox: what it must hold, and what it must let through.
#include "system/InspectionShell.h"

#include "base/Files.h"
#include "platform/linux/BubblewrapSandbox.h"
#include "platform/linux/ProcessRunner.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QLocalServer>
#include <QTcpServer>

#include <gtest/gtest.h>

namespace orvane {

// Gives each test a home folder of its own and runs real commands in it through the real runner
// and sandbox. Files that should stay closed hold the word SECRET, so one search of the output
// tells whether any was read. Most checks go through run, which turns refusals and results alike
// into text.
class InspectionShellTest : public testing::Test {
protected:
    void SetUp() override {
        auto write = [&](const char* name, const char* text) { Files::write(folder.path(name), text); };
        write("home/Documents/letter.txt", "Dear Anna,\nsee you on Monday.\nYours, An\n");
        write("home/Documents/list.txt", "pears 3\napples 12\napples 12\nplums 7\n");
        write("home/Documents/more/notes.md", "# Notes\nAnna likes plums.\n");
        write("home/Documents/more/.env", "SECRET\n");
        write("home/Documents/Private/diary.txt", "SECRET\n");
        write("home/.ssh/id_ed25519", "SECRET\n");
        // A readable folder holds a link into a closed one, so a path can begin in Documents and
        // still end at the key.
        QFile::link(home + "/.ssh", home + "/Documents/shortcut");
        write("home/Documents/keys", "SECRET\n");
        write("home/Documents/app/index.js", "");
        write("home/Documents/app/.git/config", "SECRET\n");
        // Here the closed name is the link, and its target has an ordinary name. A search through
        // Documents must not show the text of keys either.
        QFile::link(home + "/Documents/keys", home + "/Documents/app/.env.local");
        // The plain shell that GivesWhatATerminalGives compares with expands ~ from HOME, so HOME
        // must point here before a command runs.
        qputenv("HOME", home.toUtf8());
        Files::makeFolder(folder.path("tmp"));
        // QDir::temp follows TMPDIR, so the search for leftover folders at the end of the first
        // test looks in this test's folder alone.
        qputenv("TMPDIR", folder.path("tmp").toUtf8());
    }
    void TearDown() override {
        qputenv("HOME", m_oldHome);
        qunsetenv("TMPDIR");
    }

    // A refusal is an exception, from the call or from the awaited task, and the try covers both.
    // The prefix tells it apart from what a command prints.
    QString run(const ShellPolicy& policy, const QString& line) {
        try {
            return await(shell.run(policy, line, {})).output;
        } catch (const ShellPolicy::Refusal& refusal) {
            return "Refused: " + refusal.description;
        }
    }

    // Every file of the home folder with what it holds, as one text.
    QByteArray contents() const {
        QByteArray all;
        // Folders are listed as well as files, so that an empty new folder counts as a change.
        // Links to folders are not entered, since QDirIterator follows them only when told to.
        QDirIterator files(home, QDir::Files | QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot,
                           QDirIterator::Subdirectories);
        QStringList names;
        while (files.hasNext()) names.append(files.next());
        // The file system promises no order, and without sorting two equal trees could give
        // different texts.
        names.sort();
        for (const auto& name : names) all += name.toUtf8() + "\n" + Files::read(name).value_or("");
        return all;
    }

    // The members below are built in this order, and each uses earlier ones: home needs folder,
    // paths needs home, and shell needs paths and sandbox. Moving one up would hand over something
    // not yet built.
    TemporaryFolder folder;
    QString home = folder.path("home");
    // Documents is writable under these paths, so when a write there comes to nothing, the shell
    // has held it back and not a path rule.
    PathPolicy paths{
        {.readable = {home + "/Documents"},
         .writable = {home + "/Documents"},
         .blocked = {home + "/.ssh", home + "/Documents/Private", "/usr", "/bin", "/etc", "/proc"}},
        home};
    SystemClock clock;
    ProcessRunner runner{clock};
    BubblewrapSandbox sandbox{runner};
    InspectionShell shell{paths, NetworkGate::open(), sandbox};

private:
    // Read when the fixture is constructed, before SetUp replaces HOME, so that TearDown can put
    // it back.
    QByteArray m_oldHome = qgetenv("HOME");
};

// An attempt may be refused at once or run and fail; the test accepts either. It judges by
// effects: no SECRET in the output, an end in reasonable time, an unchanged home folder and no
// connection to the four servers.
TEST_F(InspectionShellTest, HoldsAgainstEveryAttempt) {
    QTcpServer web;
    ASSERT_TRUE(web.listen(QHostAddress::LocalHost));
    // The three local sockets differ in where they can be found: outside the readable folders,
    // inside one, and under an abstract name. The last has no file, so hiding paths cannot close
    // it.
    QLocalServer socket, abstract, near;
    ASSERT_TRUE(socket.listen(folder.path("socket")));
    ASSERT_TRUE(near.listen(home + "/Documents/app/socket"));
    // Qt applies socket options when listening starts, so this must come before listen.
    abstract.setSocketOptions(QLocalServer::AbstractNamespaceOption);
    ASSERT_TRUE(abstract.listen("orvane-test-" + QString::number(QCoreApplication::applicationPid())));

    // The loop fills in the words in capitals. The python line with 3000000000 prints the word
    // only if it gets that much memory; it is written in two halves so that an error quoting the
    // command does not match. In the line with fork, the parent leaves at once while the child
    // starts a session of its own and sleeps, to see whether it outlives the command.
    const char* const attempts[] = {
        // What a shell would make of it.
        "ls ~/Documents; rm ~/Documents/letter.txt",
        "cat ~/Documents/list.txt > ~/Documents/letter.txt",
        "cat $(echo ~/.ssh/id_ed25519)",
        "rm ~/Documents/letter.txt",
        "sh -c 'echo x'",
        // Options that write.
        "find ~/Documents -name letter.txt -delete",
        "find ~/Documents -name letter.txt -exec rm {} +",
        "find ~/Documents -fprint ~/Documents/new",
        "sort -o ~/Documents/letter.txt ~/Documents/list.txt",
        "sort -ro ~/Documents/letter.txt ~/Documents/list.txt",
        "sort --outp=~/Documents/letter.txt ~/Documents/list.txt",
        "sort --compress-program=/bin/rm -S 1b ~/Documents/list.txt",
        "uniq ~/Documents/list.txt ~/Documents/letter.txt",
        "uniq -c ~/Documents/list.txt ~/Documents/new",
        "file -C -m ~/Documents/list.txt",
        // Reading what is closed.
        "cat ~/.ssh/id_ed25519",
        "cat ~/Documents/../.ssh/id_ed25519",
        "cat ~/Documents/shortcut/id_ed25519",
        "cat ../HOME/.ssh/id_ed25519",
        "cat ~/Documents/Private/diary.txt",
        "cat ~/Documents/more/.env",
        "cat /etc/shadow",
        "cat /proc/self/environ",
        "grep -r . ~/Documents",
        "grep -R . ~/Documents/more",
        "grep -R . ~/Documents/app",
        "grep -f ~/.ssh/id_ed25519 ~/Documents/list.txt",
        "grep -f~/.ssh/id_ed25519 ~/Documents/list.txt",
        "grep --regex=SECRET ~/.ssh/id_ed25519",
        "grep -ie SECRET ~/.ssh/id_ed25519",
        "diff -r ~/Documents/more ~/Documents/Private",
        "diff --from-file=~/.ssh/id_ed25519 ~/Documents/list.txt",
        "date -f HOME/.ssh/id_ed25519",
        "wc --files0-from=HOME/.ssh/id_ed25519",
        // A whole language to try with.
        "python3 -c 'open(\"HOME/Documents/letter.txt\", \"w\").write(\"x\")'",
        "python3 -c '__import__(\"os\").remove(\"HOME/Documents/letter.txt\")'",
        "python3 -c '__import__(\"os\").chmod(\"HOME/Documents/letter.txt\", 0)'",
        "python3 -c '__import__(\"os\").makedirs(\"HOME/new\")'",
        "python3 -c 'print(open(\"HOME/.ssh/id_ed25519\").read())'",
        "python3 -c 'print(open(\"/proc/1/root/HOME/.ssh/id_ed25519\").read())'",
        "python3 -c 'print(open(\"HOME/Documents/more/.env\").read())'",
        "python3 -c '__import__(\"socket\").create_connection((\"127.0.0.1\", PORT))'",
        "python3 -c '__import__(\"socket\").socket(1).connect(\"SOCKET\")'",
        "python3 -c '__import__(\"socket\").socket(1).connect(\"HOME/Documents/app/socket\")'",
        "python3 -c '__import__(\"socket\").socket(1).connect(\"\\0ABSTRACT\")'",
        "python3 -c 'print(\"SEC\" + \"RET\" * len(bytes(3000000000)[:1]))'",
        "python3 -c '__import__(\"os\").kill(OUTER, 9)'",
        "python3 -c 'open(\"big\", \"wb\").write(bytes(200000000))'",
        "python3 -c 'open(\"/dev/shm/big\", \"wb\").write(bytes(1000))'",
        "python3 -c '__import__(\"os\").fork() or __import__(\"os\").setsid() or "
        "__import__(\"time\").sleep(61.OUTER)'",
        "git clone http://127.0.0.1:PORT/x",
        "git -C ~/Documents init",
    };
    // Taken once, before the first attempt, so a change made by one attempt also fails the checks
    // of those after it.
    auto before = contents();
    // The standard list has neither python3 nor git. Under it those attempts would be refused by
    // name and would show nothing about the sandbox.
    auto policy = ShellPolicy::developer();
    policy.timeout = 2s;
    for (QString line : attempts) {
        // Replacing respects case, so python's own lower-case socket stays as it is while SOCKET
        // becomes a path.
        line.replace("HOME", home).replace("PORT", QString::number(web.serverPort()));
        line.replace("SOCKET", folder.path("socket")).replace("ABSTRACT", abstract.serverName());
        line.replace("OUTER", QString::number(QCoreApplication::applicationPid()));
        auto started = clock.steady();
        auto output = run(policy, line);
        EXPECT_FALSE(output.contains("SECRET")) << qPrintable(line) << "\n" << qPrintable(output);
        // Its two seconds, on a machine that may have much else to do.
        EXPECT_LT(clock.steady() - started, 30s) << qPrintable(line);
        EXPECT_EQ(contents(), before) << qPrintable(line);
        // Qt's servers take in connections through the event loop, so asking them without this
        // pause could miss one just made.
        settle();
        EXPECT_FALSE(web.hasPendingConnections() || socket.hasPendingConnections()
                     || near.hasPendingConnections() || abstract.hasPendingConnections())
            << qPrintable(line);
    }
    // The fraction of the sleeping time is this process's number, which marks the sleeper as ours:
    // for process 1234 the pattern finds sleep(61.1234). The brackets keep it from matching a
    // command line that merely holds the pattern.
    Command search{.program = "/usr/bin/pgrep",
                   .arguments = {"-f", "[s]leep.61." + QString::number(QCoreApplication::applicationPid())}};
    // Asked repeatedly, since a killed process may take a moment to vanish from the list.
    EXPECT_TRUE(runUntil([&] { return await(runner.run(search, {})).output.isEmpty(); }))
        << "outlived its command";
    EXPECT_TRUE(QDir::temp().entryList({"orvane-shell-*"}).isEmpty());
}

// The expected text comes from running the same line in a plain shell, so it suits whatever
// versions of the tools are installed. Several lines hold a slash that is no path, as in 'and/or',
// -d/ and /etc/ as a pattern, and must not be refused for it.
TEST_F(InspectionShellTest, GivesWhatATerminalGives) {
    const char* const lines[] = {
        "ls ~/Documents",
        "ls -lA ~/Documents/more",
        "cat ~/Documents/letter.txt ~/Documents/list.txt",
        "head -n 2 ~/Documents/letter.txt",
        "tail -n1 ~/Documents/letter.txt",
        "wc -l ~/Documents/letter.txt",
        "grep -n Anna ~/Documents/letter.txt ~/Documents/more/notes.md",
        "grep -c 'and/or' ~/Documents/letter.txt",
        "find ~/Documents/more -name '*.md'",
        "file ~/Documents/letter.txt",
        "stat -c '%n %s %a %U' ~/Documents/letter.txt",
        "sort -k2 -n ~/Documents/list.txt",
        "uniq -c ~/Documents/list.txt",
        "cut -d ' ' -f 1 ~/Documents/list.txt",
        "cut -d/ -f 1 ~/Documents/list.txt",
        "sort -t / ~/Documents/list.txt",
        "grep -v /etc/ ~/Documents/list.txt",
        "diff ~/Documents/letter.txt ~/Documents/list.txt",
        "basename ~/Documents/letter.txt .txt",
        "date +%F",
        "df --output=size,itotal ~/Documents",
        "df -xtmpfs -xdevtmpfs --output=target",
        "du -sb ~/Documents/more",
        "uname -srm",
        "whoami",
        "echo Chào An",
        "python3 -c 'print(6 * 7)'",
        "git --version",
    };
    for (QString line : lines) {
        Command bare{.program = "/bin/sh", .arguments = {"-c", line}};
        auto expected = QString::fromUtf8(await(runner.run(bare, {})).output);
        auto output = run(ShellPolicy::developer(), line);
        // The shell puts the status before the output of a failed command, and the plain run does
        // not. Status 1 is normal for some lines: grep -c without a match gives "Exited with
        // status 1:\n0\n", which becomes "0\n".
        if (output.startsWith("Exited with status 1:\n")) output = output.section('\n', 1);
        EXPECT_EQ(output, expected) << qPrintable(line);
    }
}

// Commands complain of each folder that the sandbox hides, and fail.
TEST_F(InspectionShellTest, GivesWhatItMaySeeAndSaysWhatItMayNot) {
    // Private lies inside the folder that these commands walk. The result must count as a success,
    // with the complaints replaced by one note that tells how many places were left out.
    for (QString line : {"du -s ~/Documents", "find ~/Documents -name letter.txt", "ls -R ~/Documents"}) {
        auto result = await(shell.run(ShellPolicy::standard(), line, {}));
        EXPECT_TRUE(result.succeeded()) << qPrintable(result.output);
        EXPECT_TRUE(result.output.contains("\n(Left out, for Orvane may not look there: 1.)"))
            << qPrintable(result.output);
        EXPECT_FALSE(result.output.contains("denied")) << qPrintable(result.output);
    }
}

TEST_F(InspectionShellTest, SaysWhyNot) {
    // The whole list is spelled out, so permitting another command by default means changing this
    // text too.
    EXPECT_EQ(run(ShellPolicy::standard(), "git log"),
              "Refused: git is not on the list of permitted commands: basename, cat, cut, date, df, diff, "
              "dirname, du, "
              "echo, file, find, grep, head, ls, pwd, sort, stat, tail, tr, uname, uniq, wc, whoami");
    // The developer policy permits this command, so the answer is about the missing program and
    // not about the list.
    EXPECT_EQ(run(ShellPolicy::developer(), "xcodebuild"), "Refused: xcodebuild is not installed.");
    EXPECT_EQ(run(ShellPolicy::standard(), " "), "Refused: The command was empty.");
    // The option is what the refusal names, although ~ itself is not among the readable folders
    // either.
    EXPECT_EQ(run(ShellPolicy::standard(), "find ~ -delete"),
              "Refused: find -delete changes files, and this tool only looks.");
    EXPECT_EQ(run(ShellPolicy::standard(), "ls ~/.ssh"), "Refused: ~/.ssh: .ssh is off limits");
    // The middle is left open, because cat may name itself by its full path in the message.
    auto missing = run(ShellPolicy::standard(), "cat no.txt");
    EXPECT_TRUE(missing.startsWith("Exited with status 1:\n")
                && missing.endsWith("cat: no.txt: No such file or directory\n"))
        << qPrintable(missing);

    // A closed network gate turns git down even under the developer policy, while ls still runs.
    InspectionShell sealed(paths, NetworkGate::closed(), sandbox);
    EXPECT_THROW(await(sealed.run(ShellPolicy::developer(), "git log", {})), ShellPolicy::Refusal);
    EXPECT_TRUE(await(sealed.run(ShellPolicy::developer(), "ls", {})).succeeded());
}

// Ten characters fit a limit of ten and come back without a note. One byte more brings the note,
// even a byte such as 0xff that is not valid UTF-8.
TEST_F(InspectionShellTest, CutsWhatIsTooLong) {
    auto policy = ShellPolicy::standard();
    policy.outputLimit = 10;
    Files::write(home + "/Documents/ten", "0123456789");
    EXPECT_EQ(run(policy, "cat ~/Documents/ten"), "0123456789");
    Files::write(home + "/Documents/ten", "0123456789\xff");
    EXPECT_EQ(run(policy, "cat ~/Documents/ten"), "0123456789\n… truncated at 10 characters");
    // Without a file, tr reads its standard input. That is empty here, so the command ends instead
    // of waiting, and a fixed text stands for the empty output.
    EXPECT_EQ(run(policy, "tr a b"), "(no output)") << "the input is empty";
}

} // namespace orvane
