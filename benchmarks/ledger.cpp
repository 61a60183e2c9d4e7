// Measures writing an entry, beside a bare append of a line of that length, both flushed to the disk; and checking a
// chain of 100,000 entries.
#include "base/Crypto.h"
#include "base/Files.h"
#include "platform/linux/FileSecrets.h"
#include "safety/AuditLedger.h"
#include "safety/LedgerLine.h"
#include "safety/SecretVault.h"
#include "support/Comparison.h"
#include "support/Finished.h"

#include <QTemporaryDir>

#include <fcntl.h>
#include <unistd.h>

using namespace orvane;

int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    QTemporaryDir folder;
    SystemClock clock;
    Settings settings;
    FileSecrets secrets(folder.filePath("secrets"));
    SecretVault vault(secrets, secrets, settings);
    AuditLedger ledger(clock, vault, folder.filePath("audit"));

    JsonObject detail{{"tool", "open_app"}, {"name", "Mail"}, {"note", "The person asked for their letters"}};
    auto record = [&] {
        finished(ledger.record("kernel", "open_app", detail, AuditLedger::Outcome::succeeded));
    };
    // Written before the measurement, because the file must exist for its line to be read below.
    // It holds just this entry, so the bare append writes exactly as many bytes.
    record();
    auto file = QDir(folder.filePath("audit")).entryInfoList({"audit-*"}).first().filePath();
    auto line = Files::read(file).value();
    // Also on a worker, because the time of a flush depends on which threads flushed before.
    Worker worker("bare");
    int bare = ::open(qPrintable(folder.filePath("bare")), O_WRONLY | O_CREAT | O_APPEND, 0600);
    // A short write or a failed flush gives false, which ends the benchmark below, so a failure
    // cannot pass for a fast append.
    auto append = [&] {
        return ::write(bare, line.constData(), size_t(line.size())) == line.size() && ::fdatasync(bare) == 0;
    };

    Comparison bench("The audit ledger");
    bench.row(
        "an entry, chained, anchored and on the disk", record,
        [&] {
            if (!finished(worker.run(append))) std::abort();
        },
        {.ratioAtMost = 2.0}, 200);

    // A year's entries, written without waiting for the disk each time.
    constexpr int count = 100'000;
    LedgerKeys keys(Crypto::randomBytes(32));
    // The long chain is made with new keys, so the vault must hold the same chain key before its
    // ledger is checked. The anchor is replaced too, as the entries measured above belong to
    // another chain.
    vault.set("audit.chain-key", keys.chain);
    vault.set("audit.chain-anchor", {});
    QByteArray chain;
    QString previous = LedgerLine::genesis();
    for (int i = 0; i < count; ++i) {
        AuditLedger::Entry entry{.seq = quint64(i),
                                 .at = "1772442000.000000",
                                 .subject = "kernel",
                                 .action = "open_app",
                                 .detail = detail,
                                 .prev = previous};
        chain += LedgerLine::write(entry, keys) + '\n';
        // LedgerLine::write fills in the entry's mac, so it has to run before this line. Each
        // entry thus names the mac of the one before, and the first names the genesis value.
        previous = entry.mac;
    }
    Files::write(folder.filePath("long/audit-2026-03-02.jsonl"), chain);
    AuditLedger longLedger(clock, vault, folder.filePath("long"));
    bench.row(
        "checking 100,000 entries; reference: their bare HMACs",
        [&] {
            // A check that stops early would look fast, so any other count ends the benchmark.
            if (finished(longLedger.verify()).entriesChecked != count) std::abort();
        },
        [&] {
            // The mean length of a line. Lines differ a little, as the sequence number grows from
            // one digit to five, so the slices do not match the entries, but the bytes and the
            // number of HMACs are nearly the same.
            qsizetype size = chain.size() / count;
            for (qsizetype at = 0; at + size <= chain.size(); at += size) {
                Crypto::hmacSha256(keys.chain, QByteArrayView(chain).sliced(at, size));
            }
        },
        {.atMost = 500ms}, 5);
    return bench.exitCode();
}
