/*
 * Puts tool calls before the approval queue and follows them until they are granted, denied or
 * timed out. A request waits in the pending list until a channel approves it, someone denies it,
 * its stop token fires or its time runs out. Policy or a failed ledger can decide it without a
 * person. The ledger gets one entry for each decision, and the tests read those entries back. Time
 * comes from a manual clock, so delays pass only when a test advances it.
 */
#include "safety/ApprovalQueue.h"
#include "safety/SafeHouse.h"

namespace orvane {

struct ApprovalQueueTest : testing::Test {
    using Decision = ApprovalQueue::Decision;
    using Denied = ApprovalQueue::Denied;
    using Pending = std::vector<ApprovalQueue::Pending>;

    SafeHouse house;
    ManualClock& clock = house.clock;
    std::optional<ApprovalQueue> queue;
    const ToolCall call{"send", {{"to", "Lan"}}};

    void SetUp() override { open({.deliberation = 1500ms}); }
    // Replaces the queue and with it whatever was pending. It also takes the ledger's address
    // anew, which matters after house.launch().
    void open(ApprovalQueue::Options options) { queue.emplace(clock, &*house.ledger, options); }

    // What became of a request that is asked now.
    std::shared_ptr<std::optional<Decision>> ask(SecurityTier tier, ApprovalQueue::Terms terms = {},
                                                 std::stop_token stop = {}) {
        // The answer is shared with the spawned task, so it stays valid even if a test drops it
        // while the request is still waiting.
        auto answer = std::make_shared<std::optional<Decision>>();
        spawn(keep(queue->request(call, tier, std::move(terms), stop), answer), "ask");
        return answer;
    }
    // A static coroutine with parameters by value keeps the request and the answer in its own
    // frame. Captures of a lambda would be gone once ask returned.
    static Task<> keep(Task<Decision> request, std::shared_ptr<std::optional<Decision>> answer) {
        answer->emplace(co_await request);
    }
    bool isDecided(const std::shared_ptr<std::optional<Decision>>& answer) {
        // A decision reaches the answer only when the waiting task runs again, so the event loop
        // has to turn first.
        return runUntil([&] { return answer->has_value(); });
    }
    // Gives each entry as "tier: decision: outcome" and checks on the way that it concerns the one
    // call that these tests make.
    QStringList written() {
        QStringList decisions;
        for (const auto& entry : await(house.ledger->entries())) {
            EXPECT_EQ(entry.subject, "approval");
            EXPECT_EQ(entry.action, "send");
            EXPECT_EQ(entry.detail["to"], "Lan");
            decisions += *entry.detail["tier"].stringValue() + ": " + *entry.detail["decision"].stringValue()
                         + ": " + rawValue(entry.outcome);
        }
        return decisions;
    }
};

TEST_F(ApprovalQueueTest, AnApprovalCountsOnceThePersonCouldReadTheRequest) {
    auto answer = ask(SecurityTier::dangerous);
    auto pending = queue->pending().at(0);
    // The waiting time runs on the steady clock, which changes of the date do not touch.
    EXPECT_EQ(pending.readyAt, clock.steady() + 1500ms);
    clock.advance(1s);
    // The wall clock does not make it readable sooner.
    clock.setNow(clock.now().addDays(1));
    EXPECT_FALSE(queue->approve(pending.id, "notch island"));
    clock.advance(500ms);
    // 1s + 500ms reaches the limit of 1500ms exactly, and that is enough.
    EXPECT_TRUE(queue->approve(pending.id, "notch island"));
    // An approval counts once; the request has already left the queue.
    EXPECT_FALSE(queue->approve(pending.id, "notch island"));
    ASSERT_TRUE(isDecided(answer));
    auto& grant = std::get<ExecutionGrant>(**answer);
    EXPECT_EQ(grant.call(), call);
    EXPECT_EQ(grant.basis(), ExecutionGrant::Basis::person);
    // The attempt that came too early and the one that came too late are not decisions and leave
    // no entry.
    EXPECT_EQ(written(), QStringList{"dangerous: approved by a person via notch island: succeeded"});
}

TEST_F(ApprovalQueueTest, DeliberationGoesByTheTier) {
    ask(SecurityTier::safe);
    ask(SecurityTier::sensitive);
    EXPECT_EQ(queue->pending()[0].readyAt, clock.steady());
    // A sensitive request waits 800ms or the configured deliberation, whichever is shorter: 800
    // out of 1500 here, 500 out of 500 below.
    EXPECT_EQ(queue->pending()[1].readyAt, clock.steady() + 800ms);
    open({.deliberation = 500ms});
    ask(SecurityTier::sensitive);
    EXPECT_EQ(queue->pending()[0].readyAt, clock.steady() + 500ms);
}

TEST_F(ApprovalQueueTest, OnlyAllowedChannelsApprove) {
    auto answer = ask(SecurityTier::safe, {.allowedChannels = std::set<QString>{"thumbs-up gesture"}});
    auto id = queue->pending()[0].id;
    EXPECT_FALSE(queue->approve(id, "notch island"));
    // A channel that is not allowed changes nothing, and the request can still be approved by the
    // right one.
    EXPECT_EQ(queue->pending().size(), 1u);
    EXPECT_TRUE(queue->approve(id, "thumbs-up gesture"));
    EXPECT_TRUE(isDecided(answer));
}

TEST_F(ApprovalQueueTest, EveryWayOutIsWrittenDown) {
    auto unanswered = ask(SecurityTier::sensitive, {.timeout = 5s});
    auto declined = ask(SecurityTier::sensitive);
    std::stop_source stop;
    auto stopped = ask(SecurityTier::sensitive, {}, stop.get_token());
    // Requests are pending in the order in which they were asked, so index 1 is the one to be
    // declined.
    queue->deny(queue->pending()[1].id, "declined via send preview");
    ASSERT_TRUE(isDecided(declined));
    stop.request_stop();
    ASSERT_TRUE(isDecided(stopped));
    // The token has already fired, so this request ends without waiting for anyone. The caller
    // gets the same "cancelled" as before, and only the ledger tells the two apart.
    auto tooLate = ask(SecurityTier::sensitive, {}, stop.get_token());
    ASSERT_TRUE(isDecided(tooLate));
    clock.advance(5s);
    ASSERT_TRUE(isDecided(unanswered));

    EXPECT_EQ(**declined, Decision(Denied{"declined via send preview"}));
    EXPECT_EQ(**stopped, Decision(Denied{"cancelled"}));
    EXPECT_EQ(**tooLate, Decision(Denied{"cancelled"}));
    EXPECT_EQ(**unanswered, Decision(ApprovalQueue::TimedOut{}));
    EXPECT_TRUE(queue->pending().empty());
    // Entries follow the order of the decisions, not of the requests: the first one asked timed
    // out last. A timeout is recorded as denied.
    EXPECT_EQ(written(),
              (QStringList{"sensitive: declined via send preview: denied", "sensitive: cancelled: denied",
                           "sensitive: cancelled before it was asked: denied",
                           "sensitive: no answer before the request expired: denied"}));
}

TEST_F(ApprovalQueueTest, AStopEndsAllWaitsInOneChange) {
    std::vector<size_t> seen;
    auto watching = queue->observe([&](const Pending& pending) { seen.push_back(pending.size()); });
    std::vector answers{ask(SecurityTier::safe), ask(SecurityTier::sensitive), ask(SecurityTier::dangerous)};
    queue->denyAll("stopped");
    for (const auto& answer : answers) {
        ASSERT_TRUE(isDecided(answer));
        EXPECT_EQ(**answer, Decision(Denied{"stopped"}));
    }
    // The observer is told the current size at once. After that denyAll empties the queue in a
    // single step, without passing through 2 and 1.
    EXPECT_EQ(seen, (std::vector<size_t>{0, 1, 2, 3, 0}));
}

TEST_F(ApprovalQueueTest, PolicyApprovesWhatItCoversWithoutAsking) {
    open({.autoApproveUpTo = SecurityTier::sensitive});
    int queued = 0;
    // The onQueued callback runs for a request that policy approves as well, so a caller may rely
    // on it.
    auto covered = ask(SecurityTier::sensitive, {.onQueued = [&](auto&) { ++queued; }});
    ASSERT_TRUE(isDecided(covered));
    EXPECT_EQ(std::get<ExecutionGrant>(**covered).basis(), ExecutionGrant::Basis::policy);
    EXPECT_EQ(queued, 1);
    // This tier lies above the limit of the policy, so it waits for a person and has no entry yet.
    ask(SecurityTier::dangerous);
    EXPECT_EQ(queue->pending().size(), 1u);
    EXPECT_EQ(written(), QStringList{"sensitive: auto-approved by policy: succeeded"});
}

TEST_F(ApprovalQueueTest, ADecisionStandsWhileTheLedgerAwaitsItsKey) {
    house.keychain.lock();
    house.launch();
    open({});
    auto answer = ask(SecurityTier::safe);
    EXPECT_TRUE(queue->approve(queue->pending()[0].id, "notch island"));
    ASSERT_TRUE(isDecided(answer));
    // The grant does not wait for the keychain. The entry is held unsigned and signed once the key
    // can be read.
    EXPECT_TRUE(std::holds_alternative<ExecutionGrant>(**answer));
    house.keychain.unlock();
    EXPECT_EQ(await(house.ledger->signHeldEntries()), 1);
    EXPECT_EQ(written(), QStringList{"safe: approved by a person via notch island: succeeded"});
}

TEST_F(ApprovalQueueTest, WithoutALedgerThatOpenedEverythingIsRefused) {
    // The failed ledger outweighs the policy, which would otherwise have covered this request.
    open({.autoApproveUpTo = SecurityTier::dangerous, .ledgerFailed = true});
    auto answer = ask(SecurityTier::safe);
    ASSERT_TRUE(isDecided(answer));
    EXPECT_EQ(**answer, Decision(Denied{
                            "Security audit ledger is unavailable; sensitive actions are blocked.", false}));
}

} // namespace orvane
