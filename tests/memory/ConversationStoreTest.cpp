/*
 * Fills the queue up to its limit of three, where `enqueue` returns the place taken and a fourth
 * request gets none, frees a place by taking the oldest, and checks that a sixth reply pushes out
 * the first.
 */
#include "memory/ConversationStore.h"

#include <gmock/gmock.h>

namespace orvane {

TEST(ConversationStore, threeRequestsWaitInOrderAndFiveRepliesAreKept) {
    ConversationStore store;
    for (int place = 1; place <= 3; ++place) {
        EXPECT_EQ(store.enqueue(QString::number(place), RequestChannel::voice), place);
    }
    EXPECT_FALSE(store.enqueue("4", RequestChannel::typed));
    EXPECT_EQ(store.dequeueNext(), (ConversationStore::QueuedRequest{"1", RequestChannel::voice}));
    EXPECT_EQ(store.enqueue("5", RequestChannel::typed), 3);

    for (auto* reply : {"a", "b", "c", "d", "e", "f"}) store.recordReply(reply);
    store.clearQueue();
    EXPECT_FALSE(store.dequeueNext());
    EXPECT_THAT(store.recentReplies(), testing::ElementsAre("b", "c", "d", "e", "f"));
}

} // namespace orvane
