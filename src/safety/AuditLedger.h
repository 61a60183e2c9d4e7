// Records what Orvane decided and did, so that tampering shows: each entry carries a keyed hash of itself and of the one
// before it, and the key lies in the vault. An entry counts once it is on the disk.
//
//     co_await ledger.record("kernel", call.name, call.auditDetail(), AuditLedger::Outcome::succeeded);
//
// The files hold one entry per line. ./verify-ledger checks them without Orvane.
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
        // Texts only, without secrets and contact data, each at most 120 characters. "held: unsigned" marks an entry that
        // lay unsigned on the disk before, where anybody could change it.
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
        // The entries before the first break, or all of them.
        qint64 entriesChecked = 0;
        std::optional<Break> firstBreak;
        // Entries that wait for the key, outside the chain.
        qint64 heldCount = 0;
        // Earlier chains whose key was lost. Nobody can tell whether they were changed before that. This chain knows
        // whether their files changed since.
        struct SetAside {
            QString folder;
            bool isUnchanged = false;
            bool operator==(const SetAside&) const = default;
        };
        std::vector<SetAside> setAside;

        bool isIntact() const { return !firstBreak && std::ranges::all_of(setAside, &SetAside::isUnchanged); }
        bool operator==(const Verification&) const = default;
    };

    // The vault cannot give the key until the person allows it. The entries are held and join the chain later.
    class KeyAwaitingPermission : public Error {
    public:
        KeyAwaitingPermission();
    };

    // Creates the folder. Throws an Error when the folder or a file in it cannot be used.
    AuditLedger(Clock& clock, SecretVault& vault, QString folder);
    ~AuditLedger();

    // An exception loses no entry: it is held and tried again with the next one.
    Task<Entry> record(QString subject, QString action, JsonObject detail, Outcome outcome);
    // The same for callers that do not wait. A failure goes to the log.
    void note(QString subject, QString action, JsonObject detail, Outcome outcome);
    // The readable entries, oldest first. A detail that cannot be opened is empty.
    Task<std::vector<Entry>> entries();
    Task<Verification> verify();
    // The number of entries that wait for the key. Works even when nothing can be verified.
    Task<qint64> heldCount();
    // Call this once the vault is open. Returns the number of entries that joined the chain.
    Task<qint64> signHeldEntries();
    // Removes everything. False when something is left.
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
