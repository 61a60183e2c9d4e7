/*
 * Turns ledger entries into lines of JSON and back. Writing takes an HMAC over the entry's fields,
 * its `prev` and the plain detail, and then stores the detail sealed. Reading only parses and
 * needs no keys, so a line that was read is not yet checked: the caller opens the detail and hands
 * it to the mac check. Both ways rest on one compact form of JSON with sorted keys, since the mac
 * is taken over bytes.
 */
#include "safety/LedgerLine.h"

#include "base/Crypto.h"

#include <QtEndian>

namespace orvane {

using Entry = AuditLedger::Entry;

static constexpr auto sealingSalt = "orvane-audit-detail";

// The parameter is moved from, so the sealing key is derived from the member `chain`, which must
// stay declared before `sealing`.
LedgerKeys::LedgerKeys(QByteArray chainKey)
    : chain(std::move(chainKey)), sealing(Crypto::hkdfSha256(chain, sealingSalt, {}, 32)) {}

static QByteArray compact(const JsonObject& object) { return JsonValue(object).toJson({.sortKeys = true}); }

// Each field has its length in front, so that no text can fake the border between two fields.
static QString macOf(const Entry& entry, const QByteArray& detail, const LedgerKeys& keys) {
    QByteArray message;
    auto add = [&](const QByteArray& field) {
        // Four bytes, big endian, so that the mac does not depend on the machine. Subject "ab"
        // with action "c" gives 2ab1c, while "a" with "bc" gives 1a2bc.
        auto size = qToBigEndian(quint32(field.size()));
        message.append(reinterpret_cast<const char*>(&size), sizeof size).append(field);
    };
    add(QByteArray::number(entry.seq));
    add(entry.at.toUtf8());
    add(entry.subject.toUtf8());
    add(entry.action.toUtf8());
    add(detail);
    add(rawValue(entry.outcome).toUtf8());
    add(entry.prev.toUtf8());
    return QString::fromLatin1(Crypto::hmacSha256(keys.chain, message).toHex());
}

QByteArray LedgerLine::write(Entry& entry, const LedgerKeys& keys) {
    auto detail = compact(entry.detail);
    entry.mac = macOf(entry, detail, keys);
    JsonObject line{{"seq", qint64(entry.seq)},
                    {"at", entry.at},
                    {"subject", entry.subject},
                    {"action", entry.action},
                    {"outcome", rawValue(entry.outcome)},
                    {"prev", entry.prev},
                    {"mac", entry.mac}};
    // An empty detail leaves no field. Reading then yields an empty object, whose compact form is
    // the same as the one the mac was taken over.
    if (!entry.detail.empty()) {
        line.set("sealedDetail", QString::fromLatin1(Crypto::seal(detail, keys.sealing).toBase64()));
    }
    return compact(line);
}

std::optional<LedgerLine> LedgerLine::read(QByteArrayView line) {
    auto json = JsonValue::parse(line);
    if (!json || !json->object()) return {};
    auto& fields = *json->object();
    auto seq = fields["seq"].intValue();
    auto at = fields["at"].stringValue(), subject = fields["subject"].stringValue(),
         action = fields["action"].stringValue(), prev = fields["prev"].stringValue(),
         mac = fields["mac"].stringValue();
    auto outcome = AuditLedger::outcome(fields["outcome"].stringValue().value_or(""));
    // A negative number would wrap in the cast below: -1 would become 18446744073709551615.
    if (!seq || *seq < 0 || !at || !subject || !action || !outcome || !prev || !mac) return {};

    LedgerLine read;
    read.m_entry = {quint64(*seq), *at, *subject, *action, {}, *outcome, *prev, *mac};
    if (auto sealed = fields["sealedDetail"].stringValue()) {
        read.m_sealed = sealed->toLatin1();
    } else if (auto* detail = fields["detail"].object()) {
        read.m_entry.detail = *detail;
    }
    return read;
}

std::optional<QByteArray> LedgerLine::detail(const LedgerKeys& keys) const {
    if (!m_sealed) return compact(m_entry.detail);
    // By default Qt skips characters that are not Base64; here a single one means that there is no
    // detail.
    auto sealed = QByteArray::fromBase64Encoding(*m_sealed, QByteArray::AbortOnBase64DecodingErrors);
    return sealed ? Crypto::open(*sealed, keys.sealing) : std::nullopt;
}

bool LedgerLine::isAsWritten(QByteArrayView line) {
    auto json = JsonValue::parse(line);
    return json && json->toJson({.sortKeys = true}) == line;
}

bool LedgerLine::matchesMac(const QByteArray& detail, const LedgerKeys& keys) const {
    return m_entry.mac == macOf(m_entry, detail, keys);
}

Entry LedgerLine::entry(const LedgerKeys& keys) const {
    auto entry = m_entry;
    // Empty bytes are not JSON, so a detail that does not open leaves the empty one from `m_entry`
    // in place.
    auto json = JsonValue::parse(detail(keys).value_or(QByteArray()));
    if (json && json->object()) entry.detail = *json->object();
    return entry;
}

} // namespace orvane
