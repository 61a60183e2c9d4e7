#include "safety/AuditLedger.h"

#include "base/Crypto.h"
#include "base/Descriptor.h"
#include "base/Files.h"
#include "base/Text.h"
#include "foundation/OrvaneLog.h"
#include "safety/LedgerLine.h"
#include "safety/Redactor.h"
#include "safety/SecretVault.h"

#include <QDir>
#include <QFile>
#include <QtConcurrentMap>

#include <fcntl.h>
#include <sys/file.h>

namespace orvane {

using Entry = AuditLedger::Entry;
using Outcome = AuditLedger::Outcome;

static constexpr auto chainKey = "audit.chain-key";
static constexpr auto chainAnchor = "audit.chain-anchor";
static constexpr auto newChain = "new_chain";

static constexpr const char* outcomes[] = {"succeeded", "failed", "denied", "blocked"};

QString rawValue(Outcome outcome) { return outcomes[int(outcome)]; }

std::optional<Outcome> AuditLedger::outcome(const QString& rawValue) {
    auto found = std::find(std::begin(outcomes), std::end(outcomes), rawValue);
    return found == std::end(outcomes) ? std::nullopt : std::optional(Outcome(found - std::begin(outcomes)));
}

AuditLedger::KeyAwaitingPermission::KeyAwaitingPermission()
    : Error("ledger", 1, "The key of the audit ledger awaits the person's permission") {}

namespace {

// The first and the last entry of the chain. A copy in the vault shows when entries were removed at either end.
struct Anchor {
    quint64 firstSeq = 0;
    QString firstMac;
    quint64 headSeq = 0;
    QString headMac;

    static std::optional<Anchor> read(const QByteArray& bytes) {
        auto json = JsonValue::parse(bytes).value_or(nullptr);
        auto firstSeq = json["firstSeq"].intValue(), headSeq = json["headSeq"].intValue();
        auto firstMac = json["firstMac"].stringValue(), headMac = json["headMac"].stringValue();
        if (!firstSeq || !headSeq || !firstMac || !headMac) return {};
        return Anchor{quint64(*firstSeq), *firstMac, quint64(*headSeq), *headMac};
    }
    QByteArray toJson() const {
        return JsonValue(JsonObject{{"firstSeq", qint64(firstSeq)},
                                    {"firstMac", firstMac},
                                    {"headSeq", qint64(headSeq)},
                                    {"headMac", headMac}})
            .toJson({.sortKeys = true});
    }
};

// The entry without its place in the chain.
JsonObject contentOf(const Entry& entry) {
    return {{"at", entry.at},
            {"subject", entry.subject},
            {"action", entry.action},
            {"detail", entry.detail},
            {"outcome", rawValue(entry.outcome)}};
}

std::optional<Entry> entryOf(const JsonValue& content) {
    auto at = content["at"].stringValue(), subject = content["subject"].stringValue(),
         action = content["action"].stringValue();
    auto outcome = AuditLedger::outcome(content["outcome"].stringValue().value_or(""));
    auto* detail = content["detail"].object();
    if (!at || !subject || !action || !outcome || !detail) return {};
    return Entry{0, *at, *subject, *action, *detail, *outcome, {}, {}};
}

// Marks an entry that lay unsigned on the disk.
constexpr auto heldKey = "held";

Entry withoutHeldMark(Entry entry) {
    entry.detail.remove(heldKey);
    return entry;
}

// Seconds since 1970.
QString timeText(const QDateTime& time) {
    return QString::number(double(time.toMSecsSinceEpoch()) / 1000, 'f', 6);
}

QByteArray readFile(const QString& path) {
    auto bytes = Files::read(path);
    if (!bytes) throw Error("ledger", 2, "Could not read " + path);
    return *bytes;
}

std::vector<QByteArrayView> linesOf(QByteArrayView bytes) {
    std::vector<QByteArrayView> lines;
    while (!bytes.isEmpty()) {
        auto* end = static_cast<const char*>(memchr(bytes.data(), '\n', size_t(bytes.size())));
        auto line = end ? bytes.first(end - bytes.data()) : bytes;
        if (!line.isEmpty()) lines.push_back(line);
        bytes = bytes.sliced(line.size() + (end ? 1 : 0));
    }
    return lines;
}

// The digest of all files in the folder, in the order of their names.
QString digestOf(const QDir& folder) {
    Crypto::Sha256 digest;
    for (const auto& file : folder.entryList(QDir::Files, QDir::Name))
        digest.add(readFile(folder.filePath(file)));
    return QString::fromLatin1(digest.finish().toHex());
}

// The checks of one line of the chain.
struct Link {
    QByteArrayView line;
    bool isEntry = false;
    bool detailOpens = false;
    bool matchesMac = false;
    quint64 seq = 0;
    QString prev;
    QString mac;
    // The earlier chain that this entry describes, if any.
    std::optional<JsonObject> earlierChain;

    void check(const LedgerKeys& keys) {
        auto entry = LedgerLine::read(line);
        if (!entry) return;
        isEntry = true;
        seq = entry->seq();
        prev = entry->prev();
        mac = entry->mac();
        auto detail = entry->detail(keys);
        detailOpens = detail.has_value();
        matchesMac = detail && entry->matchesMac(*detail, keys) && LedgerLine::isAsWritten(line);
        if (matchesMac && entry->action() == newChain) earlierChain = entry->entry(keys).detail;
    }
};

} // namespace

// The state that the ledger's worker uses.
class AuditLedger::State {
public:
    State(SecretVault& vault, QString folder);

    Entry record(Entry entry, const QDateTime& now);
    std::vector<Entry> entries();
    Verification verify(const QDateTime& now);
    qint64 signHeldEntries(const QDateTime& now);
    void storeHeldEntries() const;
    void storeAnchor() const;
    qint64 heldCount() const { return qint64(m_held.size()); }
    bool reset();

private:
    const LedgerKeys& open();
    std::vector<Entry> chain(std::vector<Entry> entries, const QDateTime& now);
    void continueBehind(const LedgerLine& first, const LedgerLine& last);
    void setEarlierChainAside() const;
    std::vector<Entry> marksOfNewChain(const QDateTime& now) const;

    QString path(const QString& name) const { return m_folder + "/" + name; }
    QStringList files() const { return QDir(m_folder).entryList({"audit-*.jsonl"}, QDir::Files, QDir::Name); }
    std::optional<LedgerLine> firstLine() const;
    std::vector<LedgerLine> lastLines(size_t count) const;

    SecretVault& m_vault;
    const QString m_folder;
    // Two writers would break each other's chain. The system releases the lock even after a crash.
    Descriptor m_lock;
    const QString m_heldFile = path("held-unsigned.jsonl");

    std::optional<LedgerKeys> m_keys;
    // The chain as it must be, whatever the files hold. Absent before the first entry.
    std::optional<Anchor> m_anchor;
    // Entries that wait for the key, oldest first. The held file has them too.
    std::vector<Entry> m_held;
};

AuditLedger::State::State(SecretVault& vault, QString folder) : m_vault(vault), m_folder(std::move(folder)) {
    Files::makeFolder(m_folder);
    QFile::setPermissions(m_folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    m_lock = ::open(QFile::encodeName(m_folder), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (m_lock.fd < 0) throw Error::fromErrno("Could not read " + m_folder);
    if (::flock(m_lock.fd, LOCK_EX | LOCK_NB) != 0) {
        throw Error("ledger", 3, "Another Orvane is writing the ledger in " + m_folder);
    }

    // A crash can leave half a line at the end. That entry was never reported as written.
    if (auto files = this->files(); !files.isEmpty()) {
        auto newest = path(files.last());
        auto bytes = readFile(newest);
        auto whole = bytes.lastIndexOf('\n') + 1;
        if (whole < bytes.size() && !LedgerLine::read(QByteArrayView(bytes).sliced(whole))) {
            OrvaneLog::kernel.warning("[Security] AuditLedger: cut half a line off the end of " + newest);
            if (!QFile::resize(newest, whole)) throw Error("ledger", 2, "Could not mend " + newest);
        }
    }
    auto held = Files::read(m_heldFile).value_or(QByteArray());
    for (auto line : linesOf(held)) {
        if (auto entry = entryOf(JsonValue::parse(line).value_or(nullptr))) {
            entry->detail.set(heldKey, "unsigned");
            m_held.push_back(*entry);
        }
    }
}

// Gets the key from the vault and finds the end of the chain.
const LedgerKeys& AuditLedger::State::open() {
    if (m_keys) return *m_keys;
    auto first = firstLine();
    auto recent = lastLines(m_held.size() + 1);
    try {
        auto stored = m_vault.data(chainKey);
        LedgerKeys keys(stored ? *stored : Crypto::randomBytes(32));
        auto isOurs = [&](const LedgerLine& line) {
            auto detail = line.detail(keys);
            return detail && line.matchesMac(*detail, keys);
        };
        m_anchor = stored ? Anchor::read(m_vault.data(chainAnchor).value_or(QByteArray())) : std::nullopt;

        bool isEmpty = recent.empty();
        bool lastIsOurs = !isEmpty && isOurs(recent.back());
        // Once the vault knows a chain under this key, the files must match it, whoever changed them.
        bool vaultKnowsTheChain = m_anchor.has_value();
        bool filesAreUnderThisKey = lastIsOurs || (!isEmpty && isOurs(*first));
        bool chainGoesOn = stored && (vaultKnowsTheChain || isEmpty || filesAreUnderThisKey);

        if (!chainGoesOn) {
            // Entries under another key can be neither read nor continued.
            m_vault.set(chainAnchor, {});
            if (!stored) m_vault.set(chainKey, keys.chain);
            if (!isEmpty) setEarlierChainAside();
        } else if (lastIsOurs) {
            continueBehind(*first, recent.back());
        }
        m_keys = std::move(keys);
    } catch (const Secrets::Failure&) {
        throw KeyAwaitingPermission();
    }

    // After a crash an entry can be both in the chain and in the held file.
    if (!m_held.empty()) {
        std::erase_if(m_held, [&](const Entry& held) {
            return std::any_of(recent.begin(), recent.end(), [&](const LedgerLine& line) {
                return contentOf(withoutHeldMark(line.entry(*m_keys))) == contentOf(withoutHeldMark(held));
            });
        });
        if (m_held.empty()) Files::remove(m_heldFile);
    }
    return *m_keys;
}

// After a crash the vault can lack the newest entries. Where the files lack entries that the vault knows, the chain
// continues after the missing ones, so the gap stays visible.
void AuditLedger::State::continueBehind(const LedgerLine& first, const LedgerLine& last) {
    if (!m_anchor) m_anchor = {first.seq(), first.mac(), last.seq(), last.mac()};
    if (last.seq() > m_anchor->headSeq) {
        m_anchor->headSeq = last.seq();
        m_anchor->headMac = last.mac();
    }
}

Entry AuditLedger::State::record(Entry entry, const QDateTime& now) {
    try {
        open();
        auto waiting = m_held;
        waiting.push_back(entry);
        return chain(std::move(waiting), now).back();
    } catch (...) {
        m_held.push_back(entry);
        storeHeldEntries();
        throw;
    }
}

// Writes the entries to the disk together, then clears the held entries, which must be among them.
std::vector<Entry> AuditLedger::State::chain(std::vector<Entry> entries, const QDateTime& now) {
    auto& keys = open();
    auto anchor = m_anchor;
    if (!anchor) {
        auto marks = marksOfNewChain(now);
        entries.insert(entries.begin(), marks.begin(), marks.end());
        if (entries.empty()) return entries;
    }
    QByteArrayList lines;
    for (auto& entry : entries) {
        entry.seq = anchor ? anchor->headSeq + 1 : 0;
        entry.prev = anchor ? anchor->headMac : LedgerLine::genesis();
        lines += LedgerLine::write(entry, keys);
        if (!anchor) anchor = {entry.seq, entry.mac, 0, {}};
        anchor->headSeq = entry.seq;
        anchor->headMac = entry.mac;
    }
    // After the clock was set back, new entries must still follow the older ones.
    auto today = "audit-" + now.toUTC().toString("yyyy-MM-dd") + ".jsonl";
    auto existing = files();
    auto file = existing.isEmpty() ? today : std::max(today, existing.last());
    Files::appendLine(path(file), lines.join('\n'), Files::Flush::yes);

    m_anchor = anchor;
    if (!std::exchange(m_held, {}).empty()) Files::remove(m_heldFile);
    return entries;
}

// Writes all of them each time: an earlier write may have failed on a full disk.
void AuditLedger::State::storeHeldEntries() const {
    QByteArray lines;
    for (const auto& entry : m_held) lines += JsonValue(contentOf(entry)).toJson({.sortKeys = true}) + '\n';
    Files::write(m_heldFile, lines);
}

std::vector<Entry> AuditLedger::State::entries() {
    auto& keys = open();
    std::vector<Entry> entries;
    for (const auto& file : files()) {
        auto bytes = readFile(path(file));
        for (auto line : linesOf(bytes)) {
            if (auto read = LedgerLine::read(line)) entries.push_back(read->entry(keys));
        }
    }
    return entries;
}

AuditLedger::Verification AuditLedger::State::verify(const QDateTime& now) {
    auto& keys = open();
    // A new chain first records the earlier chains, and takes in all held entries.
    if (!m_anchor) chain(m_held, now);
    Verification result;
    auto broken = [&](quint64 seq, const QString& reason) {
        result.firstBreak = {seq, reason};
        return result;
    };
    QString firstMac, mac = LedgerLine::genesis();
    for (const auto& file : files()) {
        auto bytes = readFile(path(file));
        std::vector<Link> links;
        for (auto line : linesOf(bytes)) links.push_back({line});
        // The slow checks concern single lines, so they run in parallel.
        QtConcurrent::blockingMap(links, [&](Link& link) { link.check(keys); });
        for (const auto& link : links) {
            auto position = quint64(result.entriesChecked);
            if (!link.isEntry) return broken(position, "a line of " + file + " cannot be read");
            if (!link.detailOpens) return broken(link.seq, "encrypted detail could not be authenticated");
            if (link.seq != position) {
                return broken(link.seq, "sequence jumped; expected " + QString::number(position));
            }
            if (link.prev != mac) return broken(position, "previous MAC does not match the entry before it");
            if (!link.matchesMac) return broken(position, "content does not match its MAC");
            mac = link.mac;
            if (position == 0) firstMac = mac;
            ++result.entriesChecked;
            if (link.earlierChain) {
                auto folder = (*link.earlierChain)["earlier"].stringValue().value_or("");
                result.setAside.push_back(
                    {folder, (*link.earlierChain)["sha256"] == digestOf(QDir(path(folder)))});
            }
        }
    }
    if (m_anchor) {
        if (result.entriesChecked == 0) {
            return broken(m_anchor->firstSeq, "ledger entries missing compared to vault anchor");
        }
        if (m_anchor->firstSeq != 0 || m_anchor->firstMac != firstMac) {
            return broken(0, "ledger start does not match vault anchor");
        }
        if (qint64(m_anchor->headSeq) + 1 != result.entriesChecked || m_anchor->headMac != mac) {
            return broken(m_anchor->headSeq, "ledger head does not match vault anchor");
        }
    }
    result.heldCount = qint64(m_held.size());
    return result;
}

qint64 AuditLedger::State::signHeldEntries(const QDateTime& now) {
    if (m_held.empty()) return 0;
    try {
        open();
        auto count = m_held.size();
        if (count > 0) chain(m_held, now);
        return qint64(count);
    } catch (const Error&) {
        return 0;
    }
}

void AuditLedger::State::storeAnchor() const {
    if (m_anchor) m_vault.setSoon(chainAnchor, m_anchor->toJson());
}

bool AuditLedger::State::reset() {
    m_held.clear();
    m_keys.reset();
    m_anchor.reset();
    try {
        m_vault.set(chainAnchor, {});
    } catch (const Secrets::Failure&) {
        // The factory reset also empties the vault.
    }
    return Files::remove(m_folder);
}

// Moves the files unchanged into a folder of their own.
void AuditLedger::State::setEarlierChainAside() const {
    QString folder;
    for (int number = 1; folder.isEmpty() || QFileInfo::exists(folder); ++number) {
        folder = path("earlier-" + QString::number(number));
    }
    Files::makeFolder(folder);
    for (const auto& file : files()) {
        if (!QFile::rename(path(file), folder + "/" + file)) {
            throw Error("ledger", 2, "Could not set aside " + path(file));
        }
    }
    OrvaneLog::kernel.fault(
        "[Security] AuditLedger: the vault has no key for the earlier entries; they are kept in " + folder
        + " and a new chain begins.");
}

// The first entries of a chain that replaces another. Each names the folder of an earlier chain and the digest of its
// files.
std::vector<Entry> AuditLedger::State::marksOfNewChain(const QDateTime& now) const {
    std::vector<Entry> marks;
    for (const auto& earlier : QDir(m_folder).entryList({"earlier-*"}, QDir::Dirs, QDir::Name)) {
        marks.push_back({.at = timeText(now),
                         .subject = "ledger",
                         .action = newChain,
                         .detail = {{"reason", "the vault had no key for the earlier entries"},
                                    {"earlier", earlier},
                                    {"sha256", digestOf(QDir(path(earlier)))}},
                         .outcome = Outcome::failed});
    }
    return marks;
}

std::optional<LedgerLine> AuditLedger::State::firstLine() const {
    for (const auto& file : files()) {
        auto bytes = readFile(path(file));
        for (auto line : linesOf(bytes)) {
            if (auto read = LedgerLine::read(line)) return read;
        }
    }
    return {};
}

std::vector<LedgerLine> AuditLedger::State::lastLines(size_t count) const {
    std::vector<LedgerLine> found;
    auto files = this->files();
    for (auto file = files.rbegin(); file != files.rend() && found.size() < count; ++file) {
        auto bytes = readFile(path(*file));
        auto lines = linesOf(bytes);
        for (auto line = lines.rbegin(); line != lines.rend() && found.size() < count; ++line) {
            if (auto read = LedgerLine::read(*line)) found.push_back(*read);
        }
    }
    std::reverse(found.begin(), found.end());
    return found;
}

AuditLedger::AuditLedger(Clock& clock, SecretVault& vault, QString folder)
    : m_clock(clock), m_state(std::make_unique<State>(vault, std::move(folder))) {}

AuditLedger::~AuditLedger() {
    // The last chance for entries that did not fit on the disk.
    m_worker.post([this, now = m_clock.now()] {
        m_state->signHeldEntries(now);
        m_state->storeAnchor();
    });
}

// A keychain stores the anchor more slowly than a disk takes an entry, so entries that come together share one store. Until
// then the anchor in memory counts.
void AuditLedger::storeAnchorSoon() {
    if (m_anchorTimer) return;
    m_anchorTimer = m_clock.after(100ms, [this] {
        m_anchorTimer.end();
        m_worker.post([this] { m_state->storeAnchor(); });
    });
}

Task<Entry> AuditLedger::record(QString subject, QString action, JsonObject detail, Outcome outcome) {
    storeAnchorSoon();
    auto now = m_clock.now();
    Entry entry{.at = timeText(now), .subject = subject, .action = action, .outcome = outcome};
    return m_worker.run([this, entry, detail, now]() mutable {
        for (const auto& [key, value] : detail) {
            entry.detail.set(key, Text::shortened(Redactor::redact(value.auditDescription()), 120));
        }
        return m_state->record(entry, now);
    });
}

static Task<> finish(Task<Entry> record) {
    try {
        co_await record;
    } catch (const AuditLedger::KeyAwaitingPermission&) {
        // The entry is held, so nothing is lost.
    }
}

void AuditLedger::note(QString subject, QString action, JsonObject detail, Outcome outcome) {
    spawn(finish(record(std::move(subject), std::move(action), std::move(detail), outcome)), "AuditLedger");
}

Task<std::vector<Entry>> AuditLedger::entries() {
    return m_worker.run([this] { return m_state->entries(); });
}

Task<AuditLedger::Verification> AuditLedger::verify() {
    return m_worker.run([this, now = m_clock.now()] { return m_state->verify(now); });
}

Task<qint64> AuditLedger::heldCount() {
    return m_worker.run([this] { return m_state->heldCount(); });
}

Task<qint64> AuditLedger::signHeldEntries() {
    storeAnchorSoon();
    return m_worker.run([this, now = m_clock.now()] { return m_state->signHeldEntries(now); });
}

Task<bool> AuditLedger::resetForFactoryReset() {
    return m_worker.run([this] { return m_state->reset(); });
}

} // namespace orvane
