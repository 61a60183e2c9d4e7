// An entry of the ledger as a line of its files: how it is sealed, and how it is chained to the one before.
#pragma once

#include "safety/AuditLedger.h"

namespace orvane {

// The chain key, and the key derived from it under which the details are sealed.
struct LedgerKeys {
    explicit LedgerKeys(QByteArray chainKey);

    QByteArray chain;
    QByteArray sealing;
};

class LedgerLine {
public:
    // The `prev` of the first entry.
    static QString genesis() { return QString(64, '0'); }

    // Sets the entry's `mac` and gives its line, without the line feed.
    static QByteArray write(AuditLedger::Entry& entry, const LedgerKeys& keys);
    // Absent when this is no line of a ledger.
    static std::optional<LedgerLine> read(QByteArrayView line);
    // Byte for byte. The mac covers only the known fields, and an extra field could mislead people.
    static bool isAsWritten(QByteArrayView line);

    quint64 seq() const { return m_entry.seq; }
    const QString& prev() const { return m_entry.prev; }
    const QString& mac() const { return m_entry.mac; }
    const QString& action() const { return m_entry.action; }

    // The detail as it was written. Absent when it was changed or belongs to another key.
    std::optional<QByteArray> detail(const LedgerKeys& keys) const;
    bool matchesMac(const QByteArray& detail, const LedgerKeys& keys) const;
    // The detail is empty when it cannot be opened.
    AuditLedger::Entry entry(const LedgerKeys& keys) const;

private:
    // Without its detail when that is sealed.
    AuditLedger::Entry m_entry;
    std::optional<QByteArray> m_sealed;
};

} // namespace orvane
