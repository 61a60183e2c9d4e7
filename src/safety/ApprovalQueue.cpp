/*
 * Turns a tool call into a decision, which reaches the caller only once the ledger has dealt with
 * it. A request that must wait is entered under one id in two places: m_pending, the list that
 * observers see, and m_waiting, which has the caller's completion and the timeout. An approval, a
 * denial, a timeout and a stop all end in answer, which takes the request out of both and passes
 * it to settle. The two must change together, because leave relies on finding in m_waiting what
 * find saw in m_pending.
 */
#include "safety/ApprovalQueue.h"

namespace orvane {

ApprovalQueue::ApprovalQueue(Clock& clock, AuditLedger* ledger, Options options)
    : m_clock(clock),
      m_ledger(ledger),
      m_options(std::move(options)),
      m_self(std::make_shared<ApprovalQueue*>(this)) {}

ApprovalQueue::~ApprovalQueue() {
    // Callers still waiting get Cancelled as an exception instead of hanging. Nothing is written
    // to the ledger for them.
    for (auto& [id, waiting] : m_waiting) waiting.decided.fail(std::make_exception_ptr(Cancelled()));
}

Task<ApprovalQueue::Decision> ApprovalQueue::request(ToolCall call, SecurityTier tier, Terms terms,
                                                     std::stop_token stop) {
    if (m_options.ledgerFailed) {
        co_return Denied{"Security audit ledger is unavailable; sensitive actions are blocked.", false};
    }
    // The reading time is counted on the steady clock, not in wall time. With a deliberation of 2
    // s, a dangerous call requested at steady time 10 s can be approved from 12 s on.
    Pending pending{.id = QUuid::createUuid(),
                    .call = std::move(call),
                    .tier = tier,
                    .requestedAt = m_clock.now(),
                    .readyAt = m_clock.steady() + deliberation(tier),
                    .allowedChannels = std::move(terms.allowedChannels)};
    Completion<Decision> decided;
    // The limit itself is included. Such a call never enters m_pending, so observers do not see
    // it, and neither its channels nor readyAt are checked.
    if (m_options.autoApproveUpTo && tier <= *m_options.autoApproveUpTo) {
        if (terms.onQueued) terms.onQueued(pending);
        settle(pending, decided, grant(pending, ExecutionGrant::Basis::policy), "auto-approved by policy");
        co_return co_await decided;
    }
    if (stop.stop_requested()) {
        settle(pending, decided, Denied{"cancelled"}, "cancelled before it was asked");
        co_return co_await decided;
    }

    auto id = pending.id;
    auto timeout = terms.timeout.value_or(m_options.timeout);
    // This must come before the list is updated: an observer or onQueued may answer at once, and
    // leave then needs this entry.
    m_waiting[id] = {decided, m_clock.after(timeout, [this, id] {
                         answer(id, TimedOut{}, "no answer before the request expired");
                     })};
    m_pending.update([&](auto& all) { all.push_back(pending); });
    if (terms.onQueued) terms.onQueued(pending);

    // A stop can come from any thread.
    std::stop_callback onStop(stop, [self = std::weak_ptr(m_self), id] {
        // The weak pointer is locked only on the main thread, when the event runs, as the queue
        // may be gone by then. If another answer came first, deny finds nothing and does nothing.
        QMetaObject::invokeMethod(
            QCoreApplication::instance(),
            [self, id] {
                if (auto alive = self.lock()) (*alive)->deny(id, "cancelled");
            },
            Qt::QueuedConnection);
    });
    co_return co_await decided;
}

bool ApprovalQueue::approve(const QUuid& id, const QString& channel) {
    auto* pending = find(id);
    if (!pending || (pending->allowedChannels && !pending->allowedChannels->contains(channel))
        || m_clock.steady() < pending->readyAt) {
        return false;
    }
    // The grant is built while the pointer from find is still valid; answer then removes the
    // entry.
    answer(id, grant(*pending, ExecutionGrant::Basis::person), "approved by a person via " + channel);
    return true;
}

void ApprovalQueue::deny(const QUuid& id, const QString& reason) { answer(id, Denied{reason}, reason); }

void ApprovalQueue::refuse(const QUuid& id, const QString& reason) {
    // Only the caller sees the false. In the ledger a refusal looks like a denial with the same
    // reason.
    answer(id, Denied{reason, false}, reason);
}

void ApprovalQueue::denyAll(const QString& reason) {
    // Works on a copy and empties the list first, so an observer that answers in the meantime
    // finds nothing and each leave still has its entry.
    auto all = pending();
    m_pending.set({});
    for (const auto& pending : all) settle(pending, leave(pending.id), Denied{reason}, reason);
}

Subscription ApprovalQueue::observe(std::function<void(const std::vector<Pending>&)> observer) const {
    observer(pending());
    return m_pending.observe(std::move(observer));
}

Duration ApprovalQueue::deliberation(SecurityTier tier) const {
    switch (tier) {
    case SecurityTier::safe:
        return Duration(0);
    case SecurityTier::sensitive:
        // With a deliberation of 2 s a sensitive call waits 0.8 s, with 0.5 s it waits 0.5 s. An
        // explicit sensitiveDeliberation is not capped.
        return m_options.sensitiveDeliberation.value_or(std::min<Duration>(m_options.deliberation, 800ms));
    case SecurityTier::dangerous:
        return m_options.deliberation;
    }
    return m_options.deliberation;
}

ExecutionGrant ApprovalQueue::grant(const Pending& pending, ExecutionGrant::Basis basis) const {
    return ExecutionGrant(pending.call, pending.tier, m_clock.now(), basis);
}

// The pointer leads into the list and is valid only until the list changes.
const ApprovalQueue::Pending* ApprovalQueue::find(const QUuid& id) const {
    const auto& all = pending();
    auto found = std::find_if(all.begin(), all.end(), [&](const Pending& p) { return p.id == id; });
    return found == all.end() ? nullptr : &*found;
}

void ApprovalQueue::answer(const QUuid& id, Decision decision, const QString& written) {
    auto* found = find(id);
    if (!found) return;
    // A copy, because the update below erases the element that found points to.
    auto pending = *found;
    auto decided = leave(id);
    m_pending.update([&](auto& all) { std::erase(all, pending); });
    settle(pending, decided, std::move(decision), written);
}

Completion<ApprovalQueue::Decision> ApprovalQueue::leave(const QUuid& id) {
    // The id must be in m_waiting, since an empty node has no mapped value. Taking the node out
    // also drops the timeout's subscription.
    return m_waiting.extract(id).mapped().decided;
}

// The decision holds even if the ledger could not record it.
static Task<> tellOnceWritten(Task<AuditLedger::Entry> record, Completion<ApprovalQueue::Decision> decided,
                              ApprovalQueue::Decision decision) {
    try {
        co_await record;
    } catch (const std::exception&) {
    }
    decided.finish(std::move(decision));
}

void ApprovalQueue::settle(const Pending& pending, Completion<Decision> decided, Decision decision,
                           const QString& written) {
    if (!m_ledger) {
        decided.finish(std::move(decision));
        return;
    }
    auto detail = pending.call.auditDetail();
    detail.set("tier", rawValue(pending.tier));
    detail.set("decision", written);
    // Read before the decision is moved away below. A timeout counts as denied too; only the
    // written text tells the two apart.
    auto outcome = std::holds_alternative<ExecutionGrant>(decision) ? AuditLedger::Outcome::succeeded
                                                                    : AuditLedger::Outcome::denied;
    spawn(tellOnceWritten(m_ledger->record("approval", pending.call.name, std::move(detail), outcome),
                          decided, std::move(decision)),
          "ApprovalQueue");
}

} // namespace orvane
