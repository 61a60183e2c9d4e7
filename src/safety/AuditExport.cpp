/*
 * Turns the ledger into a file in one of three formats. The steps are report, which reads the
 * entries and verifies the chain, then render, which picks the formatter, and write, which calls
 * render and stores its text. The formatters work only on the finished Report and do not touch the
 * ledger, so one Report can be rendered in several formats with the same content. Markdown and CSV
 * share the helpers for time and detail, while JSON keeps both as the ledger has them. Markdown
 * and JSON also add the clauses from obligations.
 */
#include "safety/AuditExport.h"

#include "base/Files.h"

#include <QSysInfo>

namespace orvane::AuditExport {

using Entry = AuditLedger::Entry;
using Outcome = AuditLedger::Outcome;

namespace {

// The rows of the Markdown summary, in this order. An outcome without entries still gets its row,
// with a count of 0.
constexpr Outcome outcomes[] = {Outcome::succeeded, Outcome::failed, Outcome::denied, Outcome::blocked};

// A failed action is not a refused one. Both the count in the Markdown report and the clause about
// refusal depend on this.
bool wasRefused(const Entry& entry) {
    return entry.outcome == Outcome::denied || entry.outcome == Outcome::blocked;
}

// The Z is plain text in the pattern, so the time must be converted to UTC first.
QString timeText(const QDateTime& time) { return time.toUTC().toString("yyyy-MM-ddTHH:mm:ssZ"); }

QString readableTime(const Entry& entry) {
    bool isNumber = false;
    // The ledger stores seconds as text: "90.500000" gives 90500 ms, and the printed time drops
    // the fraction. Text that is not a number is shown as it stands.
    auto seconds = entry.at.toDouble(&isNumber);
    return isNumber ? timeText(QDateTime::fromMSecsSinceEpoch(qint64(seconds * 1000), Qt::UTC)) : entry.at;
}

// "name=Mail; tool=open_app", sorted by key.
QString detailText(const Entry& entry) {
    auto keys = entry.detail.keys();
    std::sort(keys.begin(), keys.end());
    QStringList pairs;
    for (const auto& key : keys) pairs += key + "=" + entry.detail[key].auditDescription();
    return pairs.join("; ");
}

// A bare pipe would start a new column and a line break would end the table row, so a|b becomes
// a\|b.
QString cell(QString text) { return text.replace("|", "\\|").replace("\n", " "); }
// Inner quotes are doubled, so say "hi" becomes "say ""hi""". Commas and line breaks can then stay
// inside the field.
QString quoted(QString text) { return "\"" + text.replace("\"", "\"\"") + "\""; }

QString integrity(const AuditLedger::Verification& verification) {
    auto checked = QString::number(verification.entriesChecked);
    if (!verification.firstBreak) {
        return "The chain verifies across all " + checked
               + " entries. Each record carries a MAC of the one before it, keyed from this machine's "
                 "keyring, so an entry cannot be altered or removed without breaking every record after it.";
    }
    // The count and the sequence need not be neighbours. If the vault's anchor ends at sequence 9
    // but the files hold only 0 to 7, verify checks 8 entries and reports the break at 9.
    return "**The chain does not verify.** It is intact for the first " + checked
           + " entries and breaks at sequence " + QString::number(verification.firstBreak->seq) + ": "
           + verification.firstBreak->reason + ". Everything after that point is unverifiable.";
}

QString markdown(const Report& report) {
    const auto& entries = report.entries;
    QStringList lines{"# Orvane — activity record",
                      "",
                      "Generated " + timeText(report.generated) + " on " + report.machine + ".",
                      "",
                      "## Integrity",
                      "",
                      integrity(report.verification)};
    if (report.verification.heldCount > 0) {
        lines +=
            {"", "⚠️ **Unsigned held entries:** " + QString::number(report.verification.heldCount)
                     + " entries are waiting in `held-unsigned.jsonl` outside the HMAC chain until keyring "
                       "access is granted."};
    }
    // The ledger sets isUnchanged by comparing the digest of the folder's files with the one
    // recorded in the new chain. After a break, the list has only the chains whose entries were
    // checked before it.
    for (const auto& chain : report.verification.setAside) {
        lines += {"", "⚠️ **Earlier records:** the entries in `" + chain.folder
                          + "` were written under a key that is lost, so nothing can verify them. "
                          + (chain.isUnchanged ? "Their files are as they were when the key was missed."
                                               : "**Their files were changed since the key was missed.**")};
    }
    lines += {"", "## Summary", "", "| Outcome | Count |", "|---|---|"};
    for (auto outcome : outcomes) {
        auto count = std::count_if(entries.begin(), entries.end(),
                                   [&](const Entry& entry) { return entry.outcome == outcome; });
        lines += "| " + rawValue(outcome) + " | " + QString::number(count) + " |";
    }
    lines += "";
    // The sentence is left out when nothing was refused.
    if (auto refused = std::count_if(entries.begin(), entries.end(), wasRefused)) {
        lines += {QString::number(refused) + (refused == 1 ? " action was" : " actions were")
                      + " refused and did not run.",
                  ""};
    }
    lines +=
        {"## Record", "", "| # | Time | Actor | Action | Outcome | Detail |", "|---|---|---|---|---|---|"};
    QStringList clauses;
    for (const auto& entry : entries) {
        QStringList cells{QString::number(entry.seq), readableTime(entry),    entry.subject, entry.action,
                          rawValue(entry.outcome),    cell(detailText(entry))};
        lines += "| " + cells.join(" | ") + " |";
        for (const auto& clause : obligations(entry)) {
            // Each clause is listed once, in the order of first appearance, although obligations
            // repeats the general ones for every entry.
            if (!clauses.contains("- " + clause)) clauses += "- " + clause;
        }
    }
    lines += {"", "## What these records are evidence for", ""};
    lines += clauses;
    lines +=
        {"",
         "_Clause references are a starting point for review, not a legal opinion. What is asserted here is "
         "factual: these actions, in this order, with the integrity stated above._"};
    return lines.join("\n");
}

QString csv(const Report& report) {
    QStringList lines{"seq,time,actor,action,outcome,detail"};
    for (const auto& entry : report.entries) {
        QStringList fields{QString::number(entry.seq), readableTime(entry), entry.subject, entry.action,
                           rawValue(entry.outcome),    detailText(entry)};
        // Quoting comes before the join, so that only the commas between fields separate them.
        // Numbers are quoted too.
        for (auto& field : fields) field = quoted(field);
        lines += fields.join(",");
    }
    return lines.join("\n");
}

QString json(const Report& report) {
    const auto& verification = report.verification;
    // An intact chain keeps brokenAt and reason as null, so a program finds the same keys either
    // way. The key setAside appears only when there are earlier chains.
    JsonObject integrity{{"intact", verification.isIntact()},
                         {"entriesChecked", verification.entriesChecked},
                         {"brokenAt", nullptr},
                         {"reason", nullptr}};
    if (verification.firstBreak) {
        integrity.set("brokenAt", qint64(verification.firstBreak->seq));
        integrity.set("reason", verification.firstBreak->reason);
    }
    if (!verification.setAside.empty()) {
        JsonArray chains;
        for (const auto& chain : verification.setAside)
            chains.push_back(JsonObject{{"folder", chain.folder}, {"unchanged", chain.isUnchanged}});
        integrity.set("setAside", chains);
    }
    JsonArray entries;
    for (const auto& entry : report.entries) {
        // The time stays as the stored text of seconds, unlike in the other formats. The previous
        // MAC is not exported: in an intact chain it is the mac of the entry before.
        entries.push_back(JsonObject{{"seq", qint64(entry.seq)},
                                     {"at", entry.at},
                                     {"actor", entry.subject},
                                     {"action", entry.action},
                                     {"outcome", rawValue(entry.outcome)},
                                     {"detail", entry.detail},
                                     {"mac", entry.mac},
                                     {"obligations", obligations(entry)}});
    }
    JsonValue document = JsonObject{{"generated", timeText(report.generated)},
                                    {"machine", report.machine},
                                    {"integrity", integrity},
                                    {"entries", entries}};
    // Keys come out sorted, so the order in which they are set above does not matter.
    return QString::fromUtf8(document.toJson({.sortKeys = true, .indented = true}));
}

} // namespace

QString rawValue(Format format) {
    static constexpr const char* names[] = {"markdown", "csv", "json"};
    // Indexed by the enum's value, so the names must keep the order of Format, and a new format
    // needs a name here.
    return names[int(format)];
}

// The first two clauses hold for every entry, the others add to them. A denied approval of a tool
// other than screen_capture gets four: the two general ones, oversight and refusal.
std::vector<QString> obligations(const Entry& entry) {
    std::vector<QString> clauses{
        "EU AI Act Art. 12 — automatic recording of events over the lifetime of the system",
        "Decree 142/2026 — activity log retained on the machine that performed the work"};
    // The subject under which ApprovalQueue records its decisions.
    if (entry.subject == "approval") {
        clauses.push_back(
            "EU AI Act Art. 14 — human oversight: a person decided, and the decision is recorded");
    }
    if (entry.action == "screen_capture") {
        clauses.push_back(
            "GDPR Art. 30 — record of processing: what was read, when, and at whose instruction");
    }
    if (wasRefused(entry)) clauses.push_back("EU AI Act Art. 14(4)(d) — the ability to refuse, exercised");
    return clauses;
}

Task<Report> report(AuditLedger& ledger, Clock& clock) {
    Report report{.generated = clock.now()};
    // The ledger must outlive this task. While its key awaits permission, KeyAwaitingPermission is
    // thrown here and no report is made; a broken chain, by contrast, comes back as a normal
    // result.
    report.entries = co_await ledger.entries();
    report.verification = co_await ledger.verify();
    auto machine = QSysInfo::machineHostName();
    report.machine = machine.isEmpty() ? "unknown" : machine;
    co_return report;
}

QString render(const Report& report, Format format) {
    switch (format) {
    case Format::markdown:
        return markdown(report);
    case Format::csv:
        return csv(report);
    case Format::json:
        return json(report);
    }
    // Reached only by a value outside the enum, which gives an empty text.
    return {};
}

QString write(const Report& report, Format format, const QString& folder) {
    // Colons are replaced because some file systems do not allow them in names: 10:15:30Z becomes
    // 10-15-30Z. The time is that of the report, not of the writing, so the same report in the
    // same format and folder gives the same path.
    auto path =
        folder + "/orvane-audit-" + timeText(report.generated).replace(":", "-") + "." + rawValue(format);
    Files::write(path, render(report, format).toUtf8());
    return path;
}

} // namespace orvane::AuditExport
