// A command in the inspection shell, checks and sandbox included, beside the same command without either.
#include "base/Files.h"
#include "platform/linux/BubblewrapSandbox.h"
#include "platform/linux/ProcessRunner.h"
#include "support/Comparison.h"
#include "support/Finished.h"
#include "system/InspectionShell.h"

#include <QCoreApplication>
#include <QTemporaryDir>

using namespace orvane;

int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    SystemClock clock;
    ProcessRunner runner(clock);
    BubblewrapSandbox sandbox(runner);
    auto folders = PersonFolders::standard();
    auto paths = PathPolicy::standard(folders, OrvanePaths::standard());
    InspectionShell shell(paths, NetworkGate::open(), sandbox);

    QTemporaryDir folder;
    for (int i = 0; i < 100; ++i) Files::write(folder.filePath(QString::number(i)), "text");
    // Started directly with its arguments, while the shell below gets one line of text that it has
    // to take apart itself.
    Command bare{.program = "/bin/ls", .arguments = {"-l", folder.path()}};
    auto listBare = [&] { finished(runner.run(bare, {})); };
    auto list = [&] {
        auto result = finished(shell.run(ShellPolicy::standard(), "ls -l " + folder.path(), {}));
        // A refused or failed command would return early and pass for a fast one, so the benchmark
        // ends here instead.
        if (!result.succeeded()) qFatal("%s", qPrintable(result.output));
    };
    Comparison bench("The inspection shell");
    // The goal is a fixed surcharge and not a ratio: ls takes so little time that any sandbox
    // would be many times slower.
    bench.row("ls -l of 100 files", list, listBare, {.moreAtMost = 40ms});
    return bench.exitCode();
}
