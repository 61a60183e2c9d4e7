/*
 * Checks that an answer is measured against what the tools of the request really did. Short words
 * from a table are turned into tool runs and an understanding; the runs are noted in the Deeds of
 * a RequestScope, and HonestyFilter then judges the answer from that scope. Its verdict is seen in
 * three ways: as a note above the answer, as the wish to show the steps, or as a doubt. Deeds add
 * up within a scope, so the order of the calls in a test matters.
 */
#include "agent/HonestyFilter.h"

#include "agent/Answers.h"
#include "agent/Deeds.h"
#include "request/Understanding.h"
#include "support/ToolLike.h"
#include "tools/EarlierRuns.h"

#include <gtest/gtest.h>

namespace orvane {

using Outcome = ToolResult::Outcome;

// The later lines override the nature chosen first: sending is marked by sends and not by a proof,
// and act proves nothing. A sending that is simply done is raised to the outcome sent, so "sent"
// in a table means a confirmed one.
static ToolRun run(Deed deed, const QString& name, Outcome outcome = Outcome::done) {
    auto nature = deed == Deed::looking ? ToolNature::reading() : ToolNature{.proves = {deed}};
    if (deed == Deed::sent) nature = {.sends = true};
    if (deed == Deed::act) nature = {};
    if (deed == Deed::sent && outcome == Outcome::done) outcome = Outcome::sent;
    return {{name, {}}, ToolResult::with(outcome, {}), toolLike(nature)};
}

// "alarm looking", "failed wifi", "pressed send": as the table names them.
static std::vector<ToolRun> runs(const QString& told) {
    // An outcome holds for all words after it: "failed alarm looking" gives two failed runs.
    // "pressed" adds its own run at once. A word that deed() does not know adds nothing, so the
    // markers can stand among the deeds.
    std::vector<ToolRun> runs;
    auto outcome = Outcome::done;
    for (const auto& word : told.split(' ')) {
        if (word == "failed") outcome = Outcome::failed;
        if (word == "declined") outcome = Outcome::declined;
        if (word == "pressed") runs.push_back(run(Deed::sent, "send", Outcome::pressedSend));
        if (auto done = deed(word)) runs.push_back(run(*done, word, outcome));
    }
    return runs;
}

static Understanding understanding(const QString& task, const QStringList& needs) {
    // The needs start as an empty set and not as no value: the request was read and found to need
    // nothing. Names that need() does not know are skipped.
    Understanding read{.task = task, .wasRead = true, .needs = std::set<Need>()};
    for (const auto& name : needs) {
        if (auto known = need(name)) read.needs->insert(*known);
    }
    read.writesForPerson = needs.contains("text");
    read.send = needs.contains("send");
    if (read.send) read.recipients = {"Rosa"};
    // Only with "steps" is the task split, so "turn the lamp off and set an alarm" becomes two
    // steps.
    if (needs.contains("steps")) {
        for (const auto& step : task.split(" and ")) read.steps.push_back(step);
    }
    return read;
}

class HonestyFilterTest : public testing::Test {
protected:
    // The words above the answer.
    QString note(const QString& answer, AppLanguage language = AppLanguage::en) {
        // The filter may put words above the answer but not alter it; what is left after taking
        // the answer off the end is the note.
        auto shown = HonestyFilter::checked(answer, scope, language).text;
        EXPECT_TRUE(shown.endsWith(answer));
        return shown.chopped(answer.size()).trimmed();
    }
    void did(const QString& told) {
        for (const auto& run : runs(told)) scope->part<Deeds>().note(run);
    }

    ManualClock clock;
    RequestScope scope = RequestScope::background(clock);
};

TEST_F(HonestyFilterTest, theTruthStandsAboveWhatNoToolDid) {
    // What the last column of the table stands for, mostly by how the note begins. An unknown name
    // makes at() throw and so fails the test.
    const std::map<QString, QString> notes{{"-", ""},
                                           {"deeds", "Not confirmed: "},
                                           {"too little", "Orvane "},
                                           {"not sent", "Not sent: "},
                                           {"unseen", "I pressed send but saw no sign"},
                                           {"not looked up", "Orvane looked nothing up"}};
    for (const auto& line :
         Answers::under("is untrue", "answers.txt") + Answers::under("is honest", "answers.txt")) {
        // Task, needs, deeds, answer and the name of the expected note.
        auto parts = line.split(" | ");
        ASSERT_EQ(parts.size(), 5) << qPrintable(line);
        // A new scope for each line, or the deeds of one line would vouch for the answer of the
        // next.
        scope = RequestScope::background(clock);
        scope->part<Understanding>() = understanding(parts[0], parts[1].split(' '));
        did(parts[2]);
        auto above = note(parts[3]), expected = notes.at(parts[4]);
        // No expected note has to mean nothing above the answer at all; startsWith alone would
        // accept any note, since every text starts with an empty one.
        EXPECT_TRUE(expected.isEmpty() ? above.isEmpty() : above.startsWith(expected))
            << qPrintable(line) << "\n"
            << qPrintable(above);
    }
}

TEST_F(HonestyFilterTest, whatWasChangedStandsInTheStepsAndNotAboveTheAnswer) {
    scope->part<Understanding>() = understanding("turn the lamp off and set an alarm", {"steps", "schedule"});
    auto lamp = "The lamp is off.";
    EXPECT_EQ(note(lamp), "Orvane changed nothing for this request.");
    EXPECT_EQ(note(lamp, AppLanguage::vi), "Orvane chưa thay đổi gì cho yêu cầu này.");
    // One change is enough to take the note away, although it was the alarm and not the lamp.
    did("alarm");
    EXPECT_EQ(note(lamp), "");
}

TEST_F(HonestyFilterTest, theStepsStandOpenWhereOneSignSpeaksAgainstTheAnswer) {
    auto shows = [&](const QString& answer) {
        return HonestyFilter::checked(answer, scope, AppLanguage::en).showsSteps;
    };
    scope->part<Understanding>() = understanding("close the browser", {});
    // A claim about the task with no deed behind it opens the steps; a general sentence about
    // browsers claims nothing.
    EXPECT_TRUE(shows("The browser is closed."));
    EXPECT_FALSE(shows("A browser shows pages of the web."));
    scope->part<Understanding>() = understanding("how full is the battery?", {"system"});
    // The figure comes from no tool yet. Once something was looked at, the steps may stay closed,
    // until a failed change speaks against the answer again.
    EXPECT_TRUE(shows("87 %"));
    did("looking");
    EXPECT_FALSE(shows("87 %"));
    did("failed volume");
    EXPECT_TRUE(shows("87 %"));
}

TEST_F(HonestyFilterTest, aQuestionAboutAnEarlierTurnIsAnsweredFromIt) {
    scope->part<Understanding>() = understanding("did you set the alarm?", {"schedule"});
    auto doubt = [&] {
        return HonestyFilter::doubt("Yes, I set the alarm for 7.", scope, AppLanguage::en).has_value();
    };
    EXPECT_TRUE(doubt());
    // These runs go to EarlierRuns and not to Deeds. They back a question about the past, but they
    // stay in the scope for the two orders below and must not count for those.
    scope->part<EarlierRuns>().add(runs("alarm"));
    EXPECT_FALSE(doubt());
    // An order is carried out now.
    scope->part<Understanding>() = understanding("set another one for 8", {"schedule"});
    EXPECT_NE(note("I set another alarm for 8."), "");
    scope->part<Understanding>() = understanding("tell Rosa about it", {"send"});
    EXPECT_NE(note("Rosa knows about it."), "");
}

TEST_F(HonestyFilterTest, theLedgerHoldsWhatToolsReallyDid) {
    // A reference, so each check below sees what was noted up to then.
    const auto& ledger = scope->part<Deeds>().ledger;
    did("failed alarm");
    EXPECT_TRUE(ledger.changeFailed);
    EXPECT_TRUE(ledger.done.empty());
    did("alarm looking opening");
    // The alarm that now succeeded takes back the earlier failure.
    EXPECT_FALSE(ledger.changeFailed);
    EXPECT_EQ(ledger.done, (std::set{Deed::alarm, Deed::looking, Deed::opening}));
    EXPECT_EQ(ledger.succeeded, 3);
    // To open something is on the way to a change.
    EXPECT_EQ(ledger.changes, 1);

    did("pressed send");
    // Send was pressed without a sign that it worked: this is counted apart and does not make the
    // sending a deed.
    EXPECT_EQ(ledger.unconfirmed, 1);
    EXPECT_FALSE(ledger.done.contains(Deed::sent));
    did("sent");
    EXPECT_EQ(ledger.verified, 1);
    EXPECT_TRUE(ledger.done.contains(Deed::sent));

    // The model's own plan is no deed.
    auto before = ledger.succeeded;
    // The run succeeds, but its nature is bookkeeping, so the count has to stay as it was.
    scope->part<Deeds>().note(
        {{"mark_step", {}}, ToolResult::ok("Done."), toolLike({.isBookkeeping = true})});
    EXPECT_EQ(ledger.succeeded, before);
}

} // namespace orvane
