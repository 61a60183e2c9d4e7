// One request and what hangs on it.
#include "request/RequestScope.h"

#include "support/Await.h"

#include <gtest/gtest.h>

namespace orvane {

struct RequestScopeTest : testing::Test {
    ManualClock clock;
};

// The first wait covers seconds 0 to 5 and the second 2 to 9. Their union is 9 seconds, where
// adding them up would give 5 + 7 = 12.
TEST_F(RequestScopeTest, overlappingWaitsForThePersonCountOnce) {
    PersonWaits waits(clock);
    auto approval = waits.begin();
    clock.advance(2s);
    auto question = waits.begin();
    clock.advance(3s);
    approval.end();
    clock.advance(4s);
    EXPECT_TRUE(waits.paused());
    EXPECT_EQ(waits.total(), 9s);
    // Taken while a wait is still open, so it can finish only after question.end().
    auto resumed = waits.resumed({});
    question.end();
    await(std::move(resumed));
    clock.advance(5s);
    EXPECT_EQ(waits.total(), 9s);
}

TEST_F(RequestScopeTest, partsAndNotesBelongToTheirRequest) {
    struct Letter {
        int drafts = 0;
    };
    RequestTrace trace;
    auto scopeOf = [&](const QString& id) {
        return RequestScope{std::make_shared<Request>(clock, trace, id), {}};
    };
    auto first = scopeOf(trace.begin("typed", clock.now()));
    auto second = scopeOf(trace.begin("voice", clock.now()));
    first->part<Letter>().drafts = 2;
    // A scope derived by with shares its request and the parts in it, so the count goes from 2 to
    // 3.
    first.with({})->part<Letter>().drafts++;
    first->note("wrote a letter");
    // A background scope has no trace to write to, so this note must turn up in neither request
    // below.
    RequestScope::background(clock)->note("belongs to nobody");

    EXPECT_EQ(first->part<Letter>().drafts, 3);
    EXPECT_EQ(second->part<Letter>().drafts, 0);
    EXPECT_EQ(trace.finish(second->traceId, "answered", clock.now())->notes.size(), 0u);
    EXPECT_EQ(trace.finish(first->traceId, "answered", clock.now())->notes.size(), 1u);
}

} // namespace orvane
