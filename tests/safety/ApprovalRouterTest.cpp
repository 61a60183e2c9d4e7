/*
 * Turns thumbs-ups and button presses into approvals on a real queue and checks which request each
 * of them reaches. What is on the screen decides how a gesture is understood; after that the
 * queue's deliberation time and allowed channels still apply. Requests have to be reported as read
 * through noteRead before a gesture without a preview or the notch button may approve them.
 */
#include "safety/ApprovalRouter.h"
#include "support/Await.h"

#include <gtest/gtest.h>

namespace orvane {

struct ApprovalRouterTest : testing::Test {
    using Outcome = ApprovalRouter::ThumbsUpOutcome;

    ManualClock clock;
    // There is no ledger here. The router below is built on this queue and the queue on the clock,
    // so the order of these members matters.
    ApprovalQueue queue{clock, nullptr, {.deliberation = 1500ms}};
    ApprovalRouter router{queue};

    QUuid ask(SecurityTier tier, std::optional<std::set<QString>> channels = {}) {
        // The request is pending as soon as this call returns, which makes it the last in the
        // list. Its answer is not needed, because the tests look at the queue.
        queue.request({"send", {}}, tier, {.allowedChannels = channels});
        return queue.pending().back().id;
    }
};

TEST_F(ApprovalRouterTest, AThumbsUpMeansWhatIsOnTheScreen) {
    EXPECT_EQ(router.routeThumbsUp({}), Outcome::noOp);
    EXPECT_EQ(router.routeThumbsUp({.isShowingQuestion = true}), Outcome::answeredQuestion);

    auto send = ask(SecurityTier::dangerous);
    router.noteRead(send);
    // The setup test takes the gesture first, so that practising never approves a request that
    // happens to be waiting.
    EXPECT_EQ(router.routeThumbsUp({.testingThumbsInSetup = true, .previewRequest = send}),
              Outcome::capturedBySetupTest);
    EXPECT_EQ(router.routeThumbsUp({.previewRequest = send}), Outcome::ignoredPreviewNotVisible);
    clock.advance(1s);
    // The preview is visible now, but only 1s of the 1500ms has passed.
    EXPECT_EQ(router.routeThumbsUp({.previewRequest = send, .previewVisibleToPerson = true}),
              Outcome::tooSoonForSend);
    clock.advance(500ms);
    // Without a preview the person did not see what is dangerous.
    EXPECT_EQ(router.routeThumbsUp({.isShowingQuestion = true}), Outcome::tooSoonForOrdinary);
    EXPECT_EQ(router.routeThumbsUp({.previewRequest = send, .previewVisibleToPerson = true}),
              Outcome::approvedSend);
    EXPECT_TRUE(queue.pending().empty());
}

TEST_F(ApprovalRouterTest, AGestureWithoutAPreviewApprovesWhatThePersonHasJustRead) {
    auto unseen = ask(SecurityTier::sensitive), read = ask(SecurityTier::sensitive);
    auto dangerous = ask(SecurityTier::dangerous);
    // This request accepts only the preview's own channel, so a gesture must pass it by even after
    // it was read.
    auto restricted = ask(SecurityTier::sensitive, std::set<QString>{"preview hold-to-confirm"});
    clock.advance(2s);
    EXPECT_EQ(router.routeThumbsUp({}), Outcome::tooSoonForOrdinary) << "nobody has read any of them";
    for (const auto& id : {read, dangerous, restricted}) router.noteRead(id);
    EXPECT_EQ(router.routeThumbsUp({}), Outcome::approvedOrdinary);
    std::vector<QUuid> left;
    for (const auto& pending : queue.pending()) left.push_back(pending.id);
    // Only the request that was read, is not dangerous and has no restricted channels is gone.
    EXPECT_EQ(left, (std::vector{unseen, dangerous, restricted}));
}

TEST_F(ApprovalRouterTest, AButtonAnswersTheRequestThatItWasShownFor) {
    auto older = ask(SecurityTier::safe), newer = ask(SecurityTier::safe);
    EXPECT_FALSE(router.approveFromNotch(newer)) << "its end is still out of sight";
    for (const auto& id : {older, newer}) router.noteRead(id);
    // The button names its request, so the newer one is approved while the older one keeps
    // waiting.
    EXPECT_TRUE(router.approveFromNotch(newer));
    EXPECT_FALSE(router.approveFromNotch(newer));
    router.setCameraUsable(true);
    // The preview button works only while the camera cannot be used.
    EXPECT_FALSE(router.approvePreviewButton(older));
    router.setCameraUsable(false);
    EXPECT_TRUE(router.approvePreviewButton(older));
}

} // namespace orvane
