// Exports the ledger: a report for people, a table and a JSON document for programs. Each says whether the chain verifies,
// and for which rules each entry is evidence.
#pragma once

#include "safety/AuditLedger.h"

namespace orvane::AuditExport {

enum class Format { markdown, csv, json };
// Also the file name's extension.
QString rawValue(Format format);

struct Report {
    QDateTime generated;
    // The readable entries, in the order of the chain.
    std::vector<AuditLedger::Entry> entries;
    AuditLedger::Verification verification;
    QString machine;
};

// A broken chain still gives a report, which says so.
Task<Report> report(AuditLedger& ledger, Clock& clock);
QString render(const Report& report, Format format);
// Returns the path of the file. Throws an Error.
QString write(const Report& report, Format format, const QString& folder);

std::vector<QString> obligations(const AuditLedger::Entry& entry);

} // namespace orvane::AuditExport
