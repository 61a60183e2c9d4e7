// Where a tool call that needs the person's consent waits for it. Main thread.
//
//     auto decision = co_await approvals.request(call, tier, {.allowedChannels = channels}, scope.stop);
//     if (auto* grant = std::get_if<ExecutionGrant>(&decision)) co_return co_await tools.invoke(*grant, scope);
#pragma once

#include "base/Observable.h"
#include "safety/AuditLedger.h"
#include "tools/Tool.h"

#include <QUuid>

#include <variant>

namespace orvane {

class ApprovalQueue {
public:
    struct Denied {
        QString reason;
        // Else nobody was asked, or could be.
        bool byPerson = true;
        bool operator==(const Denied&) const = default;
    };
    struct TimedOut {
        bool operator==(const TimedOut&) const = default;
    };
    using Decision = std::variant<ExecutionGrant, Denied, TimedOut>;

    struct Pending {
        // What a button hands back: the person approves what they saw, whatever else came to wait meanwhile.
        QUuid id;
        ToolCall call;
        SecurityTier tier = SecurityTier::dangerous;
        QDateTime requestedAt;
        // On the steady clock. No approval counts before: a button that goes by it never answers "too soon".
        Duration readyAt{0};
        // Any way of answering when absent.
        std::optional<std::set<QString>> allowedChannels;
        bool operator==(const Pending&) const = default;
    };

    struct Options {
        // Calls up to this tier are approved without the person. Absent: the person is always asked.
        std::optional<SecurityTier> autoApproveUpTo;
        // How long a call waits for an answer.
        Duration timeout = 120s;
        // What the person is given to read a dangerous call before an approval counts, and a sensitive one:
        // by default as long, but at most 0.8 seconds.
        Duration deliberation{0};
        std::optional<Duration> sensitiveDeliberation;
        // The ledger could not be opened. What cannot be written down is not done: every call is refused.
        bool ledgerFailed = false;
    };

    struct Terms {
        // In place of the queue's own.
        std::optional<Duration> timeout;
        std::optional<std::set<QString>> allowedChannels;
        // Called when the call begins to wait, and before an approval without the person.
        std::function<void(const Pending&)> onQueued;
    };

    // Without a ledger nothing is written down.
    ApprovalQueue(Clock& clock, AuditLedger* ledger, Options options);
    ~ApprovalQueue();

    // The decision, once it stands in the ledger. A stop is a decision too: denied, "cancelled".
    Task<Decision> request(ToolCall call, SecurityTier tier, Terms terms = {}, std::stop_token stop = {});

    // True when the call is approved now. False, and it waits on, when the way of answering is not allowed or
    // it is too soon; false when nothing waits under this id.
    bool approve(const QUuid& id, const QString& channel);
    void deny(const QUuid& id, const QString& reason);
    // The same where the person was not shown the question.
    void refuse(const QUuid& id, const QString& reason);
    void denyAll(const QString& reason);

    // Oldest first.
    const std::vector<Pending>& pending() const { return m_pending.get(); }
    // Called with the list as it is, then with every change.
    Subscription observe(std::function<void(const std::vector<Pending>&)> observer) const;

private:
    struct Waiting {
        Completion<Decision> decided;
        Subscription timeout;
    };

    Duration deliberation(SecurityTier tier) const;
    ExecutionGrant grant(const Pending& pending, ExecutionGrant::Basis basis) const;
    const Pending* find(const QUuid& id) const;
    // Ends the wait of one request; does nothing when it was answered already.
    void answer(const QUuid& id, Decision decision, const QString& written);
    Completion<Decision> leave(const QUuid& id);
    // Writes the decision down, then hands it to the one who asked.
    void settle(const Pending& pending, Completion<Decision> decided, Decision decision,
                const QString& written);

    Clock& m_clock;
    AuditLedger* m_ledger;
    Options m_options;
    Observable<std::vector<Pending>> m_pending;
    std::map<QUuid, Waiting> m_waiting;
    std::shared_ptr<ApprovalQueue*> m_self;
};

} // namespace orvane
