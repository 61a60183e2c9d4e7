// What Orvane decided and did, written down so that tampering shows: each entry carries a keyed hash of
// itself and of the one before it, and the key lies in the vault. An entry counts once it is on the disk.
//
//     co_await ledger.record("kernel", call.name, call.auditDetail(), AuditLedger::Outcome::succeeded);
//
// The files, a line an entry, can be checked without Orvane: ./verify-ledger.
#pragma once

#include "base/Clock.h"
#include "base/JsonValue.h"
#include "base/Worker.h"

#include <algorithm>

namespace orvane {

class SecretVault;

class AuditLedger {
public:
    enum class Outcome { succeeded, failed, denied, blocked };

    struct Entry {
        // From 0, without gaps.
        quint64 seq = 0;
        // Seconds since 1970, with six digits after the point.
        QString at;
        // Who acted: "user", "approval", "kernel", "phantom", "settings", "airgap".
        QString subject;
        QString action;
        // Texts only, without secrets and contact data, each at most 120 characters. "held: unsigned" stands with what
        // lay on the disk unsigned before, where anybody could change it.
        JsonObject detail;
        Outcome outcome = Outcome::succeeded;
        // The `mac` of the entry before this one.
        QString prev;
        QString mac;
        bool operator==(const Entry&) const = default;
    };

    struct Verification {
        struct Break {
            quint64 seq = 0;
            QString reason;
            bool operator==(const Break&) const = default;
        };
        // Those before the first break; all when there is none.
        qint64 entriesChecked = 0;
        std::optional<Break> firstBreak;
        // Entries that wait for the key, outside the chain.
        qint64 heldCount = 0;
        // Chains before this one, whose key was lost: nobody can tell whether they were changed before that. What
        // became of their files since then, this chain knows.
        struct SetAside {
            QString folder;
            bool isUnchanged = false;
            bool operator==(const SetAside&) const = default;
        };
        std::vector<SetAside> setAside;

        bool isIntact() const { return !firstBreak && std::ranges::all_of(setAside, &SetAside::isUnchanged); }
        bool operator==(const Verification&) const = default;
    };

    // The vault cannot give the key before the person allows it. What was to be written is held, and joins
    // the chain later.
    class KeyAwaitingPermission : public Error {
    public:
        KeyAwaitingPermission();
    };

    // Makes the folder. Throws an Error when the folder or a file in it cannot be used.
    AuditLedger(Clock& clock, SecretVault& vault, QString folder);
    ~AuditLedger();

    // What `record` throws costs nothing that was to be written: it is held and tried again with the next
    // entry.
    Task<Entry> record(QString subject, QString action, JsonObject detail, Outcome outcome);
    // The same for those who do not wait for it. A failure goes to the log.
    void note(QString subject, QString action, JsonObject detail, Outcome outcome);
    // What can be read of the chain, oldest first. A detail that cannot be opened is empty.
    Task<std::vector<Entry>> entries();
    Task<Verification> verify();
    // Entries that wait for the key, also where nothing can be verified.
    Task<qint64> heldCount();
    // Once the vault is open: gives the number of entries that joined the chain.
    Task<qint64> signHeldEntries();
    // Forgets and removes everything. False when something is left.
    Task<bool> resetForFactoryReset();

    static std::optional<Outcome> outcome(const QString& rawValue);

private:
    void storeAnchorSoon();

    class State;
    Clock& m_clock;
    std::unique_ptr<State> m_state;
    Subscription m_anchorTimer;
    Worker m_worker{"ledger"};
};

QString rawValue(AuditLedger::Outcome outcome);

} // namespace orvane
