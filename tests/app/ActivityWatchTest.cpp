/*
 * Checks that ActivityWatch is active while at least one of six sources is on, and that a handover
 * from one source to the next is not seen as a pause. Its value settles when the clock is
 * advanced, even by zero seconds.
 */
#include "app/ActivityWatch.h"
#include "ui/PersonsOrvane.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(ActivityWatch, TellsOfEverythingThatGoesOnAndOfNoPauseInBetween) {
    PersonsOrvane orvane;
    auto& clock = orvane.desktop.clock;
    IslandModel island(clock, AppLanguage::en);
    ActivityWatch watch({clock, *orvane.core.kernel, orvane.client, orvane.replies, orvane.requests, island});
    int changes = 0;
    auto counting = watch.isActive.observe([&](bool) { ++changes; });

    // One switch for each source, so that both loops can treat them alike.
    const std::vector<std::function<void(bool)>> sources{
        [&](bool on) { orvane.requests.isListening.set(on); },
        [&](bool on) { orvane.requests.isHoldingToTalk.set(on); },
        [&](bool on) { orvane.client.isThinking.set(on); },
        [&](bool on) {
            orvane.client.pendingApproval.set(on ? std::optional(AgentEvent::AwaitingApproval{})
                                                 : std::nullopt);
        },
        [&](bool on) { orvane.replies.isSpeaking.set(on); },
        [&](bool on) { island.setChatOpen(on); },
    };
    for (size_t i = 0; i < sources.size(); ++i) {
        for (bool on : {true, false}) {
            sources[i](on);
            clock.advance(0s);
            EXPECT_EQ(watch.isActive.get(), on) << "source " << i;
        }
    }
    // The first loop has counted its own changes.
    changes = 0;
    sources.front()(true);
    for (size_t i = 1; i < sources.size(); ++i) {
        clock.advance(0s);
        // For a moment no source is on. As the clock has not moved, no change may be told.
        sources[i - 1](false);
        sources[i](true);
    }
    clock.advance(0s);
    // The one change is the first switching on; the last source stays on.
    EXPECT_EQ(changes, 1);
}

} // namespace
} // namespace orvane
