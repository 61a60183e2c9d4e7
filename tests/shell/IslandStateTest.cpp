/*
 * Feeds inputs to an IslandState and checks the phase it reaches, the steps it lists and the
 * notices it holds. A test passes agent events through happens() and other inputs through apply(),
 * which adds the fixture's fixed time. It then reads the state with phaseAs(), which gives null
 * when another phase is current. The state changes during the call itself, so no event loop has to
 * run between an input and its check.
 */
#include "shell/IslandState.h"

#include "foundation/L10n.h"
#include "support/ToolLike.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

using L10n::Key;
using Status = IslandState::Step::Status;

struct IslandStateTest : testing::Test {
    IslandState state{AppLanguage::vi};
    QDateTime now{QDate(2026, 3, 2), QTime(9, 0), Qt::UTC};

    void apply(IslandState::Input input) { state.apply(input, now); }
    void happens(AgentEvent::Event event) { apply(IslandState::Event{std::move(event)}); }
    // Outside Working this gives a text that no key has, so a wrong phase shows as a failed
    // comparison and not as a null access.
    QString step() const {
        auto* working = state.phaseAs<IslandState::Working>();
        return working ? working->step : QString("no step");
    }
    static QString text(Key key) { return L10n::text(key, AppLanguage::vi); }
    std::vector<Status> statuses(const std::vector<IslandState::Step>& steps) const {
        std::vector<Status> statuses;
        for (const auto& step : steps) statuses.push_back(step.status);
        return statuses;
    }
};

TEST_F(IslandStateTest, ARequestFromItsBeginningToItsAnswer) {
    const ToolCall search{"web_answer", {{"query", "Huế"}}};
    const auto web = toolLike({.doing = Key::searchingWeb, .citesSources = true});
    apply(IslandState::Start{});
    EXPECT_EQ(step(), text(Key::thinking));
    happens(AgentEvent::ToolStarted{search, web});
    EXPECT_EQ(step(), text(Key::searchingWeb));
    // A failure leaves the shown step as it was; the success further down moves it on to the
    // answer.
    happens(AgentEvent::ToolFinished{search, ToolResult::failed(""), web});
    EXPECT_EQ(step(), text(Key::searchingWeb));
    // The same tool again is another step.
    happens(AgentEvent::ToolStarted{search, web});
    // One numbered source line, from a tool with citesSources, gives the result its single source
    // below.
    happens(AgentEvent::ToolFinished{search, ToolResult::ok("[1] A — a.org <https://a.org>"), web});
    EXPECT_EQ(step(), text(Key::stepAnswer));
    // The answer step is shown but not listed, so two runs of the tool make two entries.
    EXPECT_EQ(statuses(state.steps), (std::vector{Status::failed, Status::done}));

    happens(AgentEvent::Answer{"Trời mưa."});
    ASSERT_TRUE(state.phaseAs<IslandState::Result>());
    EXPECT_EQ(state.phaseAs<IslandState::Result>()->sources.size(), 1u);
    EXPECT_EQ(state.lastSteps.size(), 2u);

    // The next request empties steps, while lastSteps keeps the two of the request before.
    happens(AgentEvent::Thinking{"(a note of the loop)"});
    EXPECT_TRUE(state.steps.empty());
    EXPECT_EQ(state.lastSteps.size(), 2u);
    // The full-width question mark stands inside bold marks, so it is not the last character, and
    // still the text counts as a question.
    happens(AgentEvent::Answer{"**Bạn muốn đi đâu？**"});
    EXPECT_TRUE(state.phaseAs<IslandState::Question>());
}

TEST_F(IslandStateTest, NewsWaitsUntilNothingElseIsToBeSeen) {
    happens(AgentEvent::AwaitingApproval{{"run_shell", {}}, QUuid::createUuid()});
    apply(IslandState::Tell{"You missed this."});
    apply(IslandState::Tell{"And that."});
    EXPECT_TRUE(state.phaseAs<IslandState::Approval>());
    happens(AgentEvent::Answer{"Done."});
    // The answer comes first, then the news in the order it was told. The third Dismiss finds
    // nothing waiting and ends in Idle.
    for (const char* shown : {"Done.", "You missed this.", "And that."}) {
        ASSERT_TRUE(state.phaseAs<IslandState::Result>());
        EXPECT_EQ(state.phaseAs<IslandState::Result>()->text, shown);
        apply(IslandState::Dismiss{});
    }
    EXPECT_TRUE(state.phaseAs<IslandState::Idle>());
}

TEST_F(IslandStateTest, AnApprovalStaysUntilTheRequestGoesOnOrIsStopped) {
    const ToolCall command{"run_shell", {{"command", "ls"}}};
    QUuid id = QUuid::createUuid();
    happens(AgentEvent::AwaitingApproval{command, id, {}, toolLike({.runsCommand = true})});
    auto* approval = state.phaseAs<IslandState::Approval>();
    ASSERT_TRUE(approval);
    EXPECT_EQ(approval->id, id);
    // With now at 9:00:00 this is 9:00:01.5, which can be compared exactly because the fixture's
    // time stands still.
    EXPECT_EQ(approval->readyAt, now.addMSecs(1500));

    IslandState waiting = state;
    // The state is compared as a whole with its copy, so these inputs may not change the steps
    // either, not just the phase.
    for (IslandState::Input input : std::initializer_list<IslandState::Input>{
             IslandState::Dismiss{}, IslandState::Expire{}, IslandState::Listen{}, IslandState::Start{},
             IslandState::Heard{true}, IslandState::Event{AgentEvent::Progress{"…"}}})
        apply(input);
    EXPECT_EQ(state, waiting);

    // The approval already has a step for this command. Its start turns that step to running and
    // adds no second one.
    happens(AgentEvent::ToolStarted{command});
    EXPECT_EQ(statuses(state.steps), std::vector{Status::running});
    EXPECT_FALSE(state.phaseAs<IslandState::Approval>());

    // Back to the copy, to try the other way out of the same approval.
    state = waiting;
    apply(IslandState::Stop{});
    EXPECT_TRUE(state.phaseAs<IslandState::Idle>());
    // The step that was still open goes to lastSteps as failed.
    EXPECT_EQ(statuses(state.lastSteps), std::vector{Status::failed});
    // The request says so itself a little later, which is no failure to show.
    happens(AgentEvent::Progress{"Stopping"});
    happens(AgentEvent::Failed::stopped());
    EXPECT_TRUE(state.phaseAs<IslandState::Idle>());
    EXPECT_EQ(state.lastSteps.size(), 1u);
}

TEST_F(IslandStateTest, WhatIsSentIsApprovedInItsPreview) {
    happens(AgentEvent::AwaitingApproval{{"propose_send", {}}, {}, {}, toolLike({.sends = true})});
    // With sends set the phase is Working and not Approval, and the waiting is told in the detail
    // of the step.
    EXPECT_EQ(step(), text(Key::checkThePreview));
    EXPECT_EQ(state.steps.front().detail, text(Key::waitingApproval));
}

TEST_F(IslandStateTest, ListeningEndsInARequestOrInNothing) {
    for (bool speech : {true, false}) {
        apply(IslandState::Listen{});
        apply(IslandState::Heard{speech});
        EXPECT_EQ(state.isBusy(), speech);
        apply(IslandState::Dismiss{});
    }
    // Without a Listen before it, even heard speech starts nothing.
    apply(IslandState::Heard{true});
    EXPECT_FALSE(state.isBusy());
}

TEST_F(IslandStateTest, NoticesWaitInTheirOrderAndStandForPermissions) {
    using Notice = IslandState::Notice;
    // The second camera is dropped and the first keeps its place, so one Clear is enough to bring
    // keychain to the front.
    for (Notice raised : {Notice::camera, Notice::keychain, Notice::camera})
        apply(IslandState::Raise{raised});
    EXPECT_EQ(state.notices, (std::vector{Notice::camera, Notice::keychain}));
    apply(IslandState::Clear{Notice::camera});
    EXPECT_EQ(state.notice(), Notice::keychain);

    EXPECT_EQ(islandNotice("screenRecording"), Notice::screenRecording);
    // The beginning of a name is not enough to find its notice.
    EXPECT_EQ(islandNotice("screen"), std::nullopt);
    EXPECT_EQ(notice(SystemPermission::inputMonitoring), Notice::inputMonitoring);
    // The mappings are partial in both directions: contacts has no notice, and keychain has no
    // permission.
    EXPECT_EQ(notice(SystemPermission::contacts), std::nullopt);
    EXPECT_EQ(permission(Notice::keychain), std::nullopt);
}

} // namespace
} // namespace orvane
