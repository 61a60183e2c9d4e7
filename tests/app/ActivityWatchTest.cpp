#include "app/ActivityWatch.h"
#include "desktop/SimulatedDesktop.h"
#include "inference/ScriptedProvider.h"
#include "platform/MemorySecrets.h"
#include "shell/OrvaneCore.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(ActivityWatch, TellsOfEverythingThatGoesOnAndOfNoPauseInBetween) {
    ManualClock clock;
    TemporaryFolder folder;
    SimulatedDesktop desktop;
    MemorySecrets secrets;
    ScriptedProvider model(clock);
    OrvaneCore core(clock, desktop.ports(), secrets,
                    {.paths = OrvanePaths::below(folder.path("orvane")),
                     .folders = PersonFolders::below(folder.path("home")),
                     .provider = &model});
    KernelClient client(*core.kernel, clock, core.settings, core.notifications);
    SpokenReplies replies(core.computer.speechOutput, core.settings, clock);
    SpokenRequests requests({.computer = core.computer,
                             .clock = clock,
                             .settings = core.settings,
                             .notifications = core.notifications,
                             .language = core.kernel->languageMode(),
                             .speech = core.speech,
                             .wakeSpeech = core.wakeSpeech,
                             .client = client,
                             .replies = replies});
    IslandModel island(clock, AppLanguage::en);
    ActivityWatch watch({clock, *core.kernel, client, replies, requests, island});
    int changes = 0;
    auto counting = watch.isActive.observe([&](bool) { ++changes; });

    const std::vector<std::function<void(bool)>> sources{
        [&](bool on) { requests.isListening.set(on); },
        [&](bool on) { requests.isHoldingToTalk.set(on); },
        [&](bool on) { client.isThinking.set(on); },
        [&](bool on) {
            client.pendingApproval.set(on ? std::optional(AgentEvent::AwaitingApproval{}) : std::nullopt);
        },
        [&](bool on) { replies.isSpeaking.set(on); },
        [&](bool on) { island.setChatOpen(on); },
    };
    for (size_t i = 0; i < sources.size(); ++i) {
        for (bool on : {true, false}) {
            sources[i](on);
            clock.advance(0s);
            EXPECT_EQ(watch.isActive.get(), on) << "source " << i;
        }
    }
    changes = 0;
    sources.front()(true);
    for (size_t i = 1; i < sources.size(); ++i) {
        clock.advance(0s);
        sources[i - 1](false);
        sources[i](true);
    }
    clock.advance(0s);
    EXPECT_EQ(changes, 1);
    EXPECT_TRUE(await(core.kernel->shutDown(), [&] { clock.advance(1s); }));
}

} // namespace
} // namespace orvane
