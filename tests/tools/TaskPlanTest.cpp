/*
 * Follows a plan while tools run and checks when a step counts as done. start sets the steps,
 * noteFinished reports a run, and a step is closed by a run that fits it, by mark, or by one of
 * the complete calls for what is left. The order matters: mark is refused unless something was
 * done since the last step, so work has to be noted first.
 */
#include "tools/TaskPlan.h"

#include "support/ToolLike.h"

#include <gtest/gtest.h>

namespace orvane {

struct TaskPlanTest : testing::Test {
    TaskPlan plan;

    void start(const std::vector<QString>& steps) { plan.start(steps, "the request"); }
    // Needs a plan that start has accepted, as it is dereferenced unchecked. The numbers count
    // from 1.
    std::vector<int> left() const { return plan.plan()->remaining(); }
    // Reports one finished run. The default nature stands for a tool that acts but has no word
    // that ties it to a step.
    void runs(ToolNature nature, bool succeeded = true) {
        plan.noteFinished({{"a_tool", {}},
                           succeeded ? ToolResult::ok("") : ToolResult::failed(""),
                           toolLike(std::move(nature))});
    }
};

TEST_F(TaskPlanTest, holdsTwoToFifteenSteps) {
    // The blank step is dropped, and the one that remains is too little for a plan.
    start({"open Mail", " "});
    EXPECT_FALSE(plan.plan());
    EXPECT_EQ(plan.briefing(), "");
    // Of twenty steps the first fifteen are kept.
    start(std::vector<QString>(20, "look"));
    EXPECT_EQ(left().size(), 15u);
    // With a name as the third argument even a single step is a plan.
    plan.start({"open the news"}, "run the morning", "morning");
    EXPECT_EQ(left().size(), 1u) << "the request holds no more than its name";
}

TEST_F(TaskPlanTest, aStepIsMarkedOnceSomethingWasDone) {
    start({"open Mail", "reply to Lan"});
    // Neither looking nor a failed run counts as something done, so the mark below is refused.
    runs(ToolNature::looking());
    runs({}, false);
    EXPECT_TRUE(plan.mark(1).startsWith("Not marked: nothing has been done since the last step"));
    runs({});
    // A number outside the plan uses nothing up: step 1 can still be marked with the same run.
    EXPECT_EQ(plan.mark(3), "There is no step 3; the plan has 2.");
    EXPECT_EQ(plan.mark(1), "Step 1 marked done (1 of 2). Next: 2. reply to Lan");
    EXPECT_EQ(plan.mark(1), "Step 1 is already marked done (1 of 2). Next: 2. reply to Lan");
    EXPECT_TRUE(plan.briefing().endsWith("\n1. open Mail — DONE\n2. reply to Lan"));
    EXPECT_EQ(plan.unfinishedNudge(),
              "Steps not done yet: 2. reply to Lan. Do them now (mark_step after each), or "
              "answer which could not be done and why.");
    // The one successful run was spent on step 1. Only noteAlreadyDone brings something new that
    // step 2 can be closed with.
    EXPECT_FALSE(plan.completeRemainingIfActed());
    plan.noteAlreadyDone();
    EXPECT_TRUE(plan.completeRemainingIfActed());
    EXPECT_EQ(plan.mark(2),
              "Step 2 is already marked done — every step of the plan is done. Answer the person.");
}

TEST_F(TaskPlanTest, aToolFinishesTheStepThatSpeaksOfIt) {
    // "Nhạc" is music, "nhắc" a reminder.
    start({"mở nhạc", "nhac toi goi Lan", "đặt lịch họp"});
    // Step 2 is typed without its marks, so "nhắc" has to match "nhac" there, yet not "nhạc" in
    // step 1, which differs from it only in the marks.
    runs({.finishes = {"nhắc", "remind"}});
    EXPECT_EQ(left(), (std::vector{1, 3}));
    runs({.finishes = {"event", "lịch họp"}});
    EXPECT_EQ(left(), std::vector{1});
}

TEST_F(TaskPlanTest, whatIsOpenIsNoStepLeft) {
    start({"open Mail", "open Notes and write a list", "close Mail"});
    // This call and the successful open_app run both come before the first mark, but together they
    // pay for one step: 1 is marked and 2 is refused.
    plan.noteAlreadyDone();
    plan.noteFinished(
        {{"open_app", {{"name", "Mail"}}}, ToolResult::ok(""), toolLike({.proves = {Deed::opening}})});
    EXPECT_TRUE(plan.mark(1).startsWith("Step 1 marked done"));
    EXPECT_TRUE(plan.mark(2).startsWith("Not marked")) << "that counted once";
}

// "Stop the music, mute it and set an alarm": two tools that no word ties to their steps, and one that has its own.
TEST_F(TaskPlanTest, eachToolThatDoesSomethingFinishesAStep) {
    // The alarm tool has a word that ties it to step 3. The music tool has none and is counted for
    // step 1, so two runs leave one of three steps open.
    const ToolNature music{.proves = {Deed::media}}, alarm{.finishes = {"alarm"}}, click;
    start({"stop the music", "turn it down", "set an alarm"});
    runs(music);
    runs(alarm);
    EXPECT_FALSE(plan.completeRemainingIfActed());
    EXPECT_EQ(left(), std::vector{2});
    for (int i = 0; i < 3; ++i) runs(click);
    EXPECT_TRUE(plan.completeRemainingIfActed()) << "clicks may all belong to one step";
}

TEST_F(TaskPlanTest, readingFinishesOnlyStepsThatChangeNothing) {
    // The first two steps look at a meeting and read news, the others send and write. "Việt" in
    // the second must not be taken for "viết", to write.
    for (auto& [step, isDone] : std::vector<std::pair<QString, bool>>{{"xem cuộc họp", true},
                                                                      {"đọc tin Việt Nam", true},
                                                                      {"gửi email cho Lan", false},
                                                                      {"viết thư", false}}) {
        start({"mở lịch", step});
        // The flag and a value of at least 40 are both needed. The two refused calls leave the
        // plan as it was, so the third can still close it.
        EXPECT_FALSE(plan.completeReadOnlyIfAnswered(true, 39));
        EXPECT_FALSE(plan.completeReadOnlyIfAnswered(false, 40));
        EXPECT_EQ(plan.completeReadOnlyIfAnswered(true, 40), isDone) << qPrintable(step);
    }
}

TEST_F(TaskPlanTest, onlyTheBareWordsAskToGoOn) {
    // Case, spaces at the ends and the closing mark are ignored, but the phrase has to be the
    // whole text: one more word, as in "tiếp tục nhé", and it is no longer a request to go on.
    for (auto text : {"Tiếp tục!", " keep going ", "làm tiếp đi"})
        EXPECT_TRUE(TaskPlan::asksResume(text)) << text;
    for (auto text : {"tiếp tục nhé", "continue with the report", ""})
        EXPECT_FALSE(TaskPlan::asksResume(text)) << text;
}

} // namespace orvane
