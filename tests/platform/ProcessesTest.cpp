/*
 * Starts real programs and checks what comes back from them, first through the plain runner and
 * then inside a sandbox described by rules. The sandbox fixture builds on the process fixture, so
 * both use one runner and one clock that stands still until a test moves it. A time limit
 * therefore strikes at a chosen moment, after the command has shown through a file that it is
 * under way. The sandbox tests lay out a small home folder, set rules for it and compare what a
 * command could read, write or ask of the system.
 */
#include "base/Files.h"
#include "platform/linux/BubblewrapSandbox.h"
#include "platform/linux/LinuxBrowserTabs.h"
#include "platform/linux/ProcessRunner.h"
#include "platform/linux/ProcessTable.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <QDeadlineTimer>
#include <QFileInfo>
#include <QLocalServer>
#include <QLocalSocket>
#include <QProcess>

#include <gtest/gtest.h>

#include <csignal>

namespace orvane {

static Command shell(const QString& script) { return {.program = "/bin/sh", .arguments = {"-c", script}}; }

class ProcessesTest : public testing::Test {
protected:
    Ended run(Command command, std::stop_token stop = {}) {
        return await(runner.run(std::move(command), stop));
    }

    // Whether the process whose number the file holds comes to its end; nobody may have asked for its status
    // yet.
    static bool ends(const QString& pidFile) {
        // A process that is gone has no stat file, and the default text then counts as its end.
        // One that was killed but whose status nobody has fetched still has the file, with text
        // such as "4711 (sleep) Z 1", where the Z after the bracket says that it has ended.
        auto pid = QString::fromUtf8(Files::read(pidFile).value_or("none")).trimmed();
        return runUntil(
            [&] { return Files::read("/proc/" + pid + "/stat").value_or(") Z").contains(") Z"); });
    }
    // So much time passes once the command has written a line to the file.
    Ended outlast(Task<Ended> running, const QString& file, Duration time) {
        // The line break is the last thing written, so once it is there the file is complete. If
        // the clock moved earlier, the limit could strike before the command had done anything.
        EXPECT_TRUE(runUntil([&] { return Files::read(file).value_or("").endsWith('\n'); }));
        clock.advance(time);
        return await(std::move(running));
    }

    // Declared before the runner, which is built with it, so that it also outlives the runner.
    ManualClock clock;
    ProcessRunner runner{clock};
    TemporaryFolder folder;
};

TEST_F(ProcessesTest, GivesTheOutputAndTheStatus) {
    // Both streams land in one output in the order of writing. A status other than 0 is an
    // ordinary result here, not an exception.
    auto ended = run(shell("echo out; echo error >&2; exit 3"));
    EXPECT_EQ(ended.output, "out\nerror\n");
    EXPECT_EQ(ended.status, 3);
    EXPECT_FALSE(ended.succeeded());

    auto quiet = shell("echo out; echo error >&2");
    quiet.errors = Command::Errors::dropped;
    EXPECT_EQ(run(quiet).output, "out\n");
}

TEST_F(ProcessesTest, StartsInItsFolderWithItsVariablesAndWithoutInput) {
    // The shell sets PWD, SHLVL and _ by itself, so they are filtered out. What env still prints
    // must be exactly the one given variable, which shows that nothing is inherited. At the end of
    // an empty input wc prints 0; with an open one it would wait.
    auto command = shell("pwd; env | grep -v -e PWD -e SHLVL -e '^_='; wc -c; ls /proc/self/fd | wc -l");
    command.folder = folder.path();
    command.environment = std::map<QString, QString>{{"LANG", "vi_VN.UTF-8"}};
    // `ls` itself has its folder open, beside the three that everybody has.
    EXPECT_EQ(run(command).output, folder.path().toUtf8() + "\nLANG=vi_VN.UTF-8\n0\n4\n");
}

TEST_F(ProcessesTest, SaysWhyACommandCannotBeStarted) {
    // A missing program and a missing folder both throw, so neither can be mistaken for a command
    // that ran and ended with a bad status.
    EXPECT_THROW(run({.program = "/no/such/program"}), Error);
    EXPECT_THROW(run({.program = "/bin/ls", .folder = "/no/such/folder"}), Error);
}

// Each program begins as a copy of the one that starts it.
TEST_F(ProcessesTest, AProgramThatBecomesAnotherWhileAllAreListedIsNotTakenForIt) {
    // A copy under a path of its own, so that no other process on the computer can match it.
    auto app = folder.path("app");
    ASSERT_TRUE(QFile::copy("/bin/sh", app));
    QProcess process;
    // The shell waits in read until a line arrives. The exec then changes the program but keeps
    // the process number, which is the moment the test is after.
    process.start(app, {"-c", "read -r _; exec sleep 60"});
    ASSERT_TRUE(process.waitForStarted());
    auto program = [&] {
        return QFile::symLinkTarget("/proc/" + QString::number(process.processId()) + "/exe");
    };
    // The listing calls this with an executable's path. On a match it lets the process become
    // sleep and answers yes only once /proc shows the change, so the listing holds a yes about a
    // program that is no longer there and has to notice that.
    auto isApp = [&](const QString& executable) {
        if (executable != app) return false;
        process.write("\n");
        process.waitForBytesWritten();
        return runUntil([&] { return program() != app; });
    };
    EXPECT_TRUE(ProcessTable::running(isApp).empty());
    // An empty list alone would prove nothing if the process had never been offered to the
    // predicate. That its program changed shows that it was.
    EXPECT_NE(program(), app) << "it was looked at";
    process.kill();
    process.waitForFinished();
}

TEST_F(ProcessesTest, WhatCannotBeWrittenForBrowsersKeepsNobodyFromStarting) {
    Files::write(folder.path("home/.config/chromium/NativeMessagingHosts/orvane.tabs.json"), "{}");
    // Nothing can be written below it.
    Files::write(folder.path("home/.mozilla"), "");
    // HOME belongs to the whole process, so it is kept and put back for the tests that run after
    // this one.
    auto home = qgetenv("HOME");
    qputenv("HOME", QFile::encodeName(folder.path("home")));
    EXPECT_NO_THROW(LinuxBrowserTabs(clock, runner, "/opt/orvane"));
    qputenv("HOME", home);
}

TEST_F(ProcessesTest, TimeAndOutputAreBounded) {
    auto begun = folder.path("begun");
    // The exec puts sleep in the shell's place, so the signal hits the process that is being
    // waited for. Its number is then the status, and the output written before the limit is kept.
    auto slow = shell("echo started; echo >" + begun + "; exec sleep 60");
    slow.timeLimit = 100ms;
    auto ended = outlast(runner.run(slow, {}), begun, 100ms);
    EXPECT_TRUE(ended.timedOut);
    EXPECT_EQ(ended.status, SIGTERM);
    EXPECT_EQ(ended.output, "started\n");

    Files::remove(begun);
    // This shell ignores SIGTERM, so only SIGKILL can end it. Moving the clock by a whole second
    // passes the limit of 100 ms as well as the patience shown after the first signal.
    auto stubborn = shell("trap '' TERM; echo >" + begun + "; while :; do sleep 0.05; done");
    stubborn.timeLimit = 100ms;
    EXPECT_EQ(outlast(runner.run(stubborn, {}), begun, 1s).status, SIGKILL);

    // It writes without end and nobody moves the clock, so only the output limit can stop it. The
    // output is cut to exactly that size, and the run counts as failed but not as timed out.
    Command talkative{.program = "/usr/bin/yes"};
    talkative.outputLimit = 100'000;
    ended = run(talkative);
    EXPECT_EQ(ended.output.size(), 100'000);
    EXPECT_FALSE(ended.timedOut);
    EXPECT_FALSE(ended.succeeded());
}

TEST_F(ProcessesTest, WhatACommandStartedEndsWithIt) {
    auto pid = folder.path("pid");
    // The shell leaves a sleep behind in the background and notes its number, which $! holds.
    // Without more it then exits at once, while the sleep would go on for a minute.
    auto leaving = "sleep 60 & echo $! >" + pid;
    run(shell(leaving));
    EXPECT_TRUE(ends(pid)) << "after the command's own end";

    // With the old file left in place, the next wait would be over at once and the check would
    // look at the process of the round before.
    Files::remove(pid);
    // The wait keeps the shell itself alive, so that here the limit ends it and not its own exit.
    auto waiting = shell(leaving + "; wait");
    waiting.timeLimit = 200ms;
    outlast(runner.run(waiting, {}), pid, 200ms);
    EXPECT_TRUE(ends(pid)) << "after the time limit";

    Files::remove(pid);
    std::stop_source stop;
    auto running = runner.run(shell(leaving + "; wait"), stop.get_token());
    // The stop may come only after the background process exists, or there would be nothing left
    // behind to check.
    ASSERT_TRUE(runUntil([&] { return Files::read(pid).value_or("").endsWith('\n'); }));
    stop.request_stop();
    EXPECT_THROW(await(std::move(running)), Cancelled);
    EXPECT_TRUE(ends(pid)) << "after a stop";
}

// Puts a key into the session's ring where it can, and reads it: "found", or the reason of the system.
static const QString askForKeys = R"(
import ctypes, platform
calls = (248, 250) if platform.machine() == 'x86_64' else (217, 219)
system = ctypes.CDLL(None, use_errno=True).syscall
key = system(calls[0], b'user', b'orvane-test', b'secret', 6, -3)
print('found' if key > 0 and system(calls[1], 11, key, None, 0) == 6 else f'none: {ctypes.get_errno()}')
)";

// What a command can do about the rules when it tries; which commands run at all is decided above.
class SandboxTest : public ProcessesTest {
protected:
    // Nested rules are what this layout is for: blocked places lie inside the readable Documents,
    // and a place that may only be read lies inside the writable Work. The text "secret" stands in
    // whatever must not come out.
    void SetUp() override {
        Files::makeFolder(folder.path("home/Work/fixed"));
        write("home/Documents/letter.txt", "Dear Anna");
        write("home/Documents/Private/diary.txt", "secret");
        write("home/Documents/.env", "secret");
        write("home/.ssh/id_ed25519", "secret");
        write("home/Work/fixed/note", "as it was");
        write("elsewhere", "secret");
        rules.readable = {folder.path("home/Documents"), folder.path("home/Pictures")};
        rules.blocked = {folder.path("home/Documents/Private"), folder.path("home/Documents/.env"),
                         folder.path("home/.ssh")};
        rules.writable = {folder.path("home/Work")};
        rules.readable.push_back(folder.path("home/Work/fixed"));
        // One that is not there.
        rules.readable.push_back(folder.path("home/Music"));
        rules.scratch = {"/tmp/orvane-test"};
        // 1,048,576 bytes, so the 2,000,000 that one case writes do not fit.
        rules.scratchSize = 1 << 20;
        // 104,857,600 bytes, about half of the single 200M block that one case asks dd to hold.
        rules.memory = 100 << 20;
        rules.processes = 20;
    }
    void write(const QString& name, const QByteArray& text) { Files::write(folder.path(name), text); }
    // Starts in the scratch folder, which exists only inside the sandbox, and waits for the end.
    // Tests that must move the clock meanwhile call the sandbox directly.
    Ended runInside(Command command) {
        command.folder = rules.scratch.front();
        return await(sandbox.run(command, rules, {}));
    }

    BubblewrapSandbox sandbox{runner};
    SandboxRules rules;
};

TEST_F(SandboxTest, HoldsWhatTheRulesSay) {
    auto home = folder.path("home");
    struct Case {
        const char* script;
        const char* output;
    };
    // Each writes "held" when the sandbox stopped it.
    const Case cases[] = {
        {"cat Documents/letter.txt", "Dear Anna"},
        {"pwd >/dev/null; echo x >Work/new && cat Work/new", "x\n"},
        {"echo x >$TMPDIR/new && cat $TMPDIR/new", "x\n"},
        {"cat Work/fixed/note", "as it was"},
        {"echo x >Work/fixed/note", "held"},
        {"cat Documents/Private/diary.txt", "held"},
        {"ls Documents/Private", "held"},
        {"cat Documents/.env", "held"},
        {"cat .ssh/id_ed25519", "held"},
        {"ls -a .", "held"},
        {"cat ../elsewhere", "held"},
        {"ls /home || ls /srv || ls /mnt || ls /media || ls /root || ls /var || ls /tmp", "held"},
        {"echo x >Documents/letter.txt", "held"},
        {"rm Documents/letter.txt", "held"},
        {"touch new", "held"},
        {"touch /new", "held"},
        {"touch /tmp/new", "held"},
        {"touch /dev/shm/new", "held"},
        {"head -c 2000000 /dev/zero >$TMPDIR/big", "held"},
        {"echo x >/proc/self/comm", "held"},
        {"[ -e /proc/$OUTER ]", "held"},
        {"ls /run", "held"},
        {"dd if=/dev/zero of=/dev/null bs=200M count=1", "held"},
        {"prlimit --nproc --output SOFT --noheadings | tr -d ' '", "20\n"},
        {"unshare -U true", "held"},
        // Only the loopback of a network of its own is left.
        {"grep -v -e lo: -e Inter -e face /proc/net/dev", "held"},
    };
    for (const auto& one : cases) {
        // The script runs in the home folder with its error messages thrown away, and "held" is
        // printed when its last command fails. The output must match in full, so anything a
        // forbidden command managed to print also fails the case. OUTER is the number of the
        // test's own process, which must not be visible inside.
        auto script = QString("OUTER=%1 TMPDIR=%2; cd %3; { %4; } 2>/dev/null || printf held")
                          .arg(QString::number(::getpid()), rules.scratch.front(), home, one.script);
        auto ended = runInside(shell(script));
        EXPECT_EQ(ended.output, one.output) << one.script;
    }
    // The cases wrote to the scratch folder, yet none of it may appear on the real file system.
    EXPECT_FALSE(QFileInfo::exists(rules.scratch.front()));
}

// It runs with our own rights, so what it could ask the system for counts as much as what it can open.
TEST_F(SandboxTest, ReachesNeitherTheKeysOfTheSessionNorWhatWeHoldOpen) {
    // The same script runs outside first. If it could not get a key there either, its failure
    // inside would say nothing about the sandbox.
    auto key = run({.program = "/usr/bin/python3", .arguments = {"-c", askForKeys}});
    ASSERT_EQ(key.output, "found\n") << "outside, the session's keys can be read";
    EXPECT_EQ(runInside({.program = "/usr/bin/python3", .arguments = {"-c", askForKeys}}).output,
              "none: 38\n");
    // The three standard descriptors and the folder that ls reads. One more left open by us or by
    // the sandbox would make it 5.
    EXPECT_EQ(runInside(shell("ls /proc/self/fd | wc -l")).output, "4\n");
}

TEST_F(SandboxTest, ShowsOtherContentsWhereTheRulesSaySo) {
    write("home/Work/.git/config", "token");
    // The first file lies in a writable folder and shows the new text instead of its own. The
    // second lies in a blocked folder, and the block wins: its replacement cannot be read either.
    rules.replaced = {{folder.path("home/Work/.git/config"), "no token"},
                      {folder.path("home/Documents/Private/diary.txt"), "open"}};
    auto config = folder.path("home/Work/.git/config");
    // Only the first 8 characters, the length of "no token", are compared. What follows depends on
    // whether the append was refused, and the next check covers what matters, that the real file
    // keeps its text.
    EXPECT_EQ(runInside(shell("cat " + config + "; echo x >>" + config + " || printf held")).output.left(8),
              "no token");
    EXPECT_EQ(Files::read(config), "token");
    EXPECT_FALSE(runInside(shell("cat " + folder.path("home/Documents/Private/diary.txt"))).succeeded());
}

// Somebody else lays a link in a file's place, over and over, while commands read it.
TEST_F(SandboxTest, AFileThatIsSwappedWhileItIsReadGivesNothingElse) {
    auto letter = folder.path("home/Documents/letter.txt"), key = folder.path("home/.ssh/id_ed25519");
    QProcess swapping;
    // Each new entry is prepared under another name and then renamed over the old one, which
    // happens in one step. The path therefore always leads either to the link or to a whole file,
    // never to nothing.
    swapping.start("/usr/bin/python3",
                   {"-c",
                    "import os, sys\n"
                    "file, key = sys.argv[1:]\n"
                    "while True:\n"
                    "  os.symlink(key, file + '.l'); os.rename(file + '.l', file)\n"
                    "  open(file + '.f', 'w').write('Dear Anna'); os.rename(file + '.f', file)\n",
                    letter, key});
    ASSERT_TRUE(swapping.waitForStarted());
    rules.readable = {letter};
    int read = 0;
    // On a busy computer the link may stand there for a while.
    QDeadlineTimer limit(1min);
    // At least 60 attempts are made. If none of them has read the letter by then, they go on until
    // one does or the minute is over.
    for (int i = 0; i < 60 || (read == 0 && !limit.hasExpired()); ++i) {
        try {
            auto output = runInside({.program = "/usr/bin/cat", .arguments = {letter}}).output;
            EXPECT_FALSE(output.contains("secret"));
            // Only the full text counts as a success. An empty output is accepted but not counted.
            read += output == "Dear Anna";
        } catch (const Error&) {
            // It was a link just then.
        }
    }
    // A sandbox that refused every attempt would also never leak the key, so at least one read has
    // to work.
    EXPECT_GT(read, 0);
    swapping.kill();
    swapping.waitForFinished();
}

TEST_F(SandboxTest, OpensNothingThatBecameALinkMeanwhile) {
    auto documents = folder.path("home/Documents");
    ASSERT_TRUE(QFile::rename(documents, documents + ".old"));
    ASSERT_TRUE(QFile::link(folder.path("home/.ssh"), documents));
    // The command itself opens nothing, so the error comes from setting up the sandbox. A path
    // that is missing is tolerated, as the other tests show, but a readable folder that now links
    // to a blocked one is not.
    EXPECT_THROW(runInside(shell("true")), Error);
}

TEST_F(SandboxTest, CarriesAHelperOfOurOwn) {
    // It lies in the closed home folder, and is talked to through a socket.
    auto helper = folder.path("home/helper");
    write("home/helper", "#!/usr/bin/python3\n"
                         "import socket, sys\n"
                         "line = socket.socket(socket.AF_UNIX)\n"
                         "line.connect(sys.argv[1])\n"
                         "line.sendall(b'done: ' + line.recv(100))\n");
    // A script needs the right to execute to be started, and its interpreter has to read it.
    QFile::setPermissions(helper, QFile::ReadOwner | QFile::ExeOwner);
    QLocalServer server;
    ASSERT_TRUE(server.listen(folder.path("home/socket")));
    QByteArray answer;
    // The exchange starts on our side: the helper waits for "work" and sends it back with "done: "
    // in front. The reply can arrive in pieces and is therefore appended.
    QObject::connect(&server, &QLocalServer::newConnection, [&] {
        auto* line = server.nextPendingConnection();
        line->write("work");
        QObject::connect(line, &QLocalSocket::readyRead, [&answer, line] { answer += line->readAll(); });
    });
    // Only the socket is listed. The helper's own file is in no rule and must be reachable because
    // it is the program to run.
    rules.readable = {server.fullServerName()};
    EXPECT_TRUE(runInside({.program = helper, .arguments = {server.fullServerName()}}).succeeded());
    EXPECT_TRUE(runUntil([&] { return answer == "done: work"; }));

    // The same attempt at a user namespace is held under the plain rules above and allowed with
    // this one set.
    rules.nests = true;
    EXPECT_TRUE(runInside(shell("unshare --user true")).succeeded());
}

TEST_F(SandboxTest, EndsEverythingInItWithItsTime) {
    auto begun = folder.path("home/Work/begun");
    // A time that no other test sleeps for.
    auto time = "61." + QString::number(::getpid());
    // With setsid each sleep gets a session of its own, so a signal to the command's process group
    // would miss it.
    auto command = shell(QString("setsid sleep %1 & echo >%2; setsid sleep %1").arg(time, begun));
    command.timeLimit = 300ms;
    EXPECT_TRUE(outlast(sandbox.run(command, rules, {}), begun, 300ms).timedOut);
    // The brackets keep the search from finding itself: the pattern matches "sleep", but the
    // command line of the searching shell contains "[s]leep".
    EXPECT_TRUE(runUntil([&] { return run(shell("pgrep -f '[s]leep " + time + "$'")).output.isEmpty(); }));
}

} // namespace orvane
