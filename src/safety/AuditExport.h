// The ledger as a document: a report for people, a table and a JSON document for programs. Each says whether
// the chain verifies, and for which rules each entry is evidence.
#pragma once

#include "safety/AuditLedger.h"

namespace orvane::AuditExport {

enum class Format { markdown, csv, json };
// Also the ending of the file's name.
QString rawValue(Format format);

struct Report {
    QDateTime generated;
    // The readable ones, in the order of the chain.
    std::vector<AuditLedger::Entry> entries;
    AuditLedger::Verification verification;
    // The computer's name.
    QString machine;
};

// A broken chain gives a report that says so.
Task<Report> report(AuditLedger& ledger, Clock& clock);
QString render(const Report& report, Format format);
// Gives the path of the file. Throws an Error.
QString write(const Report& report, Format format, const QString& folder);

std::vector<QString> obligations(const AuditLedger::Entry& entry);

} // namespace orvane::AuditExport
