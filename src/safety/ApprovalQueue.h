// Tool calls wait here for the person's consent. Main thread.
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
        // False when the person was not asked.
        bool byPerson = true;
        bool operator==(const Denied&) const = default;
    };
    struct TimedOut {
        bool operator==(const TimedOut&) const = default;
    };
    using Decision = std::variant<ExecutionGrant, Denied, TimedOut>;

    struct Pending {
        // Buttons hand this back, so the person approves exactly the call that they saw, even if others came in since.
        QUuid id;
        ToolCall call;
        SecurityTier tier = SecurityTier::dangerous;
        QDateTime requestedAt;
        // The steady time from which an approval counts. A button that is enabled then never answers "too soon".
        Duration readyAt{0};
        // Absent: every channel is allowed.
        std::optional<std::set<QString>> allowedChannels;
        bool operator==(const Pending&) const = default;
    };

    struct Options {
        // Calls up to this tier are approved without the person. Absent: the person is always asked.
        std::optional<SecurityTier> autoApproveUpTo;
        Duration timeout = 120s;
        // How long the person must be able to read a dangerous call before an approval counts, and a sensitive one. The
        // latter defaults to the same, but at most 0.8 seconds.
        Duration deliberation{0};
        std::optional<Duration> sensitiveDeliberation;
        // The ledger could not be opened. Every call is refused, because nothing may run unrecorded.
        bool ledgerFailed = false;
    };

    struct Terms {
        // These replace the queue's own.
        std::optional<Duration> timeout;
        std::optional<std::set<QString>> allowedChannels;
        // Called when the call begins to wait, and before an automatic approval.
        std::function<void(const Pending&)> onQueued;
    };

    // Without a ledger nothing is recorded.
    ApprovalQueue(Clock& clock, AuditLedger* ledger, Options options);
    ~ApprovalQueue();

    // Gives the decision after the ledger has recorded it. A stop gives Denied with "cancelled".
    Task<Decision> request(ToolCall call, SecurityTier tier, Terms terms = {}, std::stop_token stop = {});

    // True when the call is approved now. False when the channel is not allowed or it is too soon (the call waits on), or
    // when nothing waits under this id.
    bool approve(const QUuid& id, const QString& channel);
    void deny(const QUuid& id, const QString& reason);
    // Like deny, for a question that the person was never shown.
    void refuse(const QUuid& id, const QString& reason);
    void denyAll(const QString& reason);

    // Oldest first.
    const std::vector<Pending>& pending() const { return m_pending.get(); }
    // Called with the current list at once, then with every change.
    Subscription observe(std::function<void(const std::vector<Pending>&)> observer) const;

private:
    struct Waiting {
        Completion<Decision> decided;
        Subscription timeout;
    };

    Duration deliberation(SecurityTier tier) const;
    ExecutionGrant grant(const Pending& pending, ExecutionGrant::Basis basis) const;
    const Pending* find(const QUuid& id) const;
    // Ends the wait of one request. Does nothing when it was already answered.
    void answer(const QUuid& id, Decision decision, const QString& written);
    Completion<Decision> leave(const QUuid& id);
    // Records the decision, then gives it to the caller.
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
