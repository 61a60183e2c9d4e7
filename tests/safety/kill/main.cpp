// Kills a process in the midst of writing to ledger and vault, again and again, and looks each time whether
// everything is there that it was told is written.
//     safety-kill 200          so many rounds
#include "base/Worker.h"
#include "platform/linux/FileSecrets.h"
#include "safety/AuditLedger.h"
#include "safety/SecretVault.h"
#include "support/Await.h"
#include "support/KilledWriter.h"
#include "support/TemporaryFolder.h"

#include <cstdio>

using namespace orvane;

// What one launch of Orvane has of it.
struct Launch {
    explicit Launch(const QString& folder)
        : secrets(folder + "/secrets"), ledger(clock, vault, folder + "/audit") {}

    // Members are built in the order they stand here, whatever the constructor lists: the vault
    // takes the secrets and settings, the ledger takes the clock and the vault, so neither may
    // move above what it is given.
    SystemClock clock;
    Settings settings;
    FileSecrets secrets;
    SecretVault vault{secrets, secrets, settings};
    AuditLedger ledger;
};

// The flush matters: stdout into a pipe is buffered, and a killed process loses its buffer, so the
// parent would miss writes that were already confirmed.
static void say(const char* what, quint64 number) {
    std::printf("%s %llu\n", what, static_cast<unsigned long long>(number));
    std::fflush(stdout);
}

[[noreturn]] static void writeUntilKilled(const QString& folder) {
    Launch launch(folder);
    Worker other("other");
    // Ledger and vault are written from two threads at once, so a kill can hit either. Counting
    // goes on from the stored number, since the rounds share one folder.
    other.post([&] {
        for (auto number = launch.vault.data("number").value_or("0").toULongLong() + 1;; ++number) {
            launch.vault.set("number", QByteArray::number(number));
            say("vault", number);
        }
    });
    while (true) {
        auto entry = await(launch.ledger.record("kernel", "write", {{"text", QString(100, 'x')}},
                                                AuditLedger::Outcome::succeeded));
        say("ledger", entry.seq);
    }
}

int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    // Two arguments, as linesUntilKilled() is given below, make this the writing process; the word
    // "write" itself is not looked at.
    if (argc == 3) writeUntilKilled(argv[2]);

    TemporaryFolder folder;
    const int rounds = argc > 1 ? atoi(argv[1]) : 200;
    qint64 entries = 0;
    quint64 number = 0;
    for (int round = 1; round <= rounds; ++round) {
        for (const auto& line : linesUntilKilled({"write", folder.path()})) {
            // A last sequence number of 41 is taken as a promise of 42 entries.
            if (line.startsWith("ledger ")) entries = line.mid(7).toLongLong() + 1;
            if (line.startsWith("vault ")) number = line.mid(6).toULongLong();
        }
        Launch launch(folder.path());
        auto verification = await(launch.ledger.verify());
        auto stored = launch.vault.data("number").value_or("0").toULongLong();
        // More than was reported is fine, as the kill may fall between a write and its line: with
        // 7 reported, 8 stored passes and 6 fails.
        if (!verification.isIntact() || verification.entriesChecked < entries || stored < number) {
            std::printf("Round %d: %lld entries of %lld (%s), number %llu of %llu\n", round,
                        static_cast<long long>(verification.entriesChecked), static_cast<long long>(entries),
                        verification.isIntact() ? "intact" : qPrintable(verification.firstBreak->reason),
                        static_cast<unsigned long long>(stored), static_cast<unsigned long long>(number));
            return 1;
        }
    }
    std::printf("%d times killed: all %lld entries and every secret are there.\n", rounds,
                static_cast<long long>(entries));
    return 0;
}
