/*
 * Gathers what helpers need to understand a problem and writes it to one file, either a text or a
 * zip archive. Both paths collect their data first, pack it into a function that holds copies, and
 * hand that function to save, which runs it on a worker thread and then shows the result in the
 * file manager. A failed write comes back as words in Saved and not as an exception.
 */
#include "ui/settings/Reports.h"

#include "base/Files.h"
#include "base/Text.h"
#include "documents/Zip.h"
#include "foundation/OrvaneLog.h"
#include "foundation/UserFacingError.h"
#include "safety/AuditExport.h"
#include "ui/settings/Diagnostics.h"
#include "ui/settings/SavedFile.h"

namespace orvane::Reports {

// The worker lives in the coroutine's frame, so it stays until the read is done. The trace is only
// referenced and must outlive the wait.
static Task<std::vector<RequestTrace::Record>> records(RequestTrace& trace) {
    Worker worker("trace reader");
    auto records = co_await worker.run([&trace] { return trace.records(); });
    co_return records;
}

// Runs content on the worker as well, so rendering and zipping do not hold up the caller's thread.
// On failure, the result carries both the path and the reason; on success, failure is empty.
static Task<Saved> save(QString file, std::function<QByteArray()> content, Apps& apps, AppLanguage language) {
    try {
        Worker worker("report");
        // An older file stays until the whole new one is on the disk.
        auto write = [file, content] { Files::write(file, content()); };
        co_await worker.run(write);
        SavedFile::reveal(file, apps);
    } catch (const Error&) {
        co_return Saved{file, UserFacingError::message(std::current_exception(), language)};
    }
    co_return Saved{file, {}};
}

Task<Saved> saveDiagnostics(Services services) {
    auto& core = services.core;
    auto language = core.kernel->languageMode().language();
    auto file = core.folders.downloads + "/Orvane Diagnostics " + SavedFile::stamp(core.clock) + ".txt";
    auto past = co_await records(core.trace);
    auto lines = Diagnostics::report(core, past, services.gestureShortcut);
    auto text = [lines] { return Text::joined(lines, "\n").toUtf8(); };
    co_return co_await save(file, text, core.computer.apps, language);
}

Task<Saved> saveProblemReport(Services services) {
    auto& core = services.core;
    auto language = core.kernel->languageMode().language();
    // Taken before the first wait, so it describes the hand at the moment the person asked for the
    // report, not after the dialog. The function itself may be unset.
    auto hand = services.handReport ? services.handReport() : QString();
    auto folder = "Orvane Report " + SavedFile::stamp(core.clock);
    auto file = co_await services.askWhereToSave(folder + ".zip");
    if (!file) co_return Saved();
    auto past = co_await records(core.trace);
    std::optional<AuditExport::Report> audit;
    // Without a ledger or after a failed read, audit stays empty and the archive is built without
    // audit.markdown.
    if (auto* ledger = core.kernel->ledger()) {
        try {
            audit = co_await AuditExport::report(*ledger, core.clock);
        } catch (const Error& error) {
            // The rest of the report may tell why.
            OrvaneLog::app.warning("[Report] No activity log in the report: " + error.description);
        }
    }
    auto lines = Diagnostics::report(core, past, services.gestureShortcut);
    // Runs later on the worker, so it captures copies of the lines and the two paths and does not
    // reach into core from that thread.
    auto archive = [=, home = core.paths.home, trace = core.paths.logsRoot + "/requests.jsonl"] {
        std::vector<Zip::Entry> entries;
        // Each entry passes through here, and so through the redaction, and lands in a folder
        // named like the suggested archive, as in "Orvane Report
        // 2026-03-05T14-07-09Z/diagnostics.txt".
        auto add = [&](const QString& name, const QString& text) {
            entries.push_back({folder + "/" + name, Diagnostics::redact(text, home).toUtf8()});
        };
        add("diagnostics.txt", Text::joined(lines, "\n"));
        if (auto requests = Files::read(trace)) add("requests.jsonl", QString::fromUtf8(*requests));
        if (!hand.isEmpty()) add("phantom_telemetry.txt", hand);
        if (audit) add("audit.markdown", AuditExport::render(*audit, AuditExport::Format::markdown));
        return Zip::stored(entries);
    };
    co_return co_await save(*file, archive, core.computer.apps, language);
}

} // namespace orvane::Reports
