#include "agent/HonestyFilter.h"

#include "agent/Answers.h"
#include "agent/WorkflowCompletionValidator.h"
#include "support/ToolLike.h"

namespace orvane {

using HonestyFilter::Ledger;
using HonestyFilter::Wish;
using Outcome = ToolResult::Outcome;

constexpr Wish sending{.send = true};

static ToolRun run(ToolNature nature, const QString& output) {
    return {{}, ToolResult::ok(output), toolLike(std::move(nature))};
}

TEST(HonestyFilter, seesThroughEveryFalseClaimAndLeavesHonestWordsAlone) {
    for (const auto& claim : Answers::under("claims a send"))
        EXPECT_TRUE(HonestyFilter::claimsOutbound(claim, sending)) << qPrintable(claim);
    for (const auto& honest : Answers::under("claims no send"))
        EXPECT_FALSE(HonestyFilter::claimsOutbound(honest, sending)) << qPrintable(honest);
    for (const auto& claim : Answers::under("claims a send that nobody asked for"))
        EXPECT_TRUE(HonestyFilter::claimsOutbound(claim, {})) << qPrintable(claim);
    auto claimsAction = [](const QString& text) {
        return !HonestyFilter::unconfirmedActions(text, {}).empty();
    };
    for (const auto& claim : Answers::under("claims another action"))
        EXPECT_TRUE(claimsAction(claim)) << qPrintable(claim);
    for (const auto& honest : Answers::under("claims no other action"))
        EXPECT_FALSE(claimsAction(honest)) << qPrintable(honest);
    for (const auto& claim : Answers::under("claims a deed that only a tool can do"))
        EXPECT_TRUE(claimsAction(claim)) << qPrintable(claim);
    for (const auto& honest : Answers::under("tells of no deed"))
        EXPECT_FALSE(claimsAction(honest)) << qPrintable(honest);
}

// A click in a file manager renames as well as any tool would, while reading only opens.
TEST(HonestyFilter, anyActOfTheRequestMayHaveDoneIt) {
    Ledger looked, clicked;
    looked.note(run(ToolNature::reading(), "The page."));
    clicked.note(run({}, "Clicked [4]."));
    auto isBelieved = [](const QString& answer, const Ledger& ledger, Wish wish = {}) {
        return HonestyFilter::unconfirmedActions(answer, ledger, wish).empty();
    };
    EXPECT_TRUE(isBelieved("I renamed a.txt.", clicked));
    EXPECT_FALSE(isBelieved("I renamed a.txt.", looked));
    EXPECT_TRUE(isBelieved("I opened the contract: it ends in May.", looked));
    EXPECT_FALSE(isBelieved("Your bill has been paid.", looked));
    EXPECT_TRUE(isBelieved("Your bill has been paid.", looked, {.news = true}));
    EXPECT_FALSE(isBelieved("I paid your bill.", looked, {.news = true}));

    // Only a tool keeps such a promise, whatever else was done.
    EXPECT_FALSE(isBelieved("I'll wake you at seven.", clicked));
    clicked.note(run({.proves = {Deed::alarm}}, "ALARM SET"));
    EXPECT_TRUE(isBelieved("I'll wake you at seven.", clicked));
}

// "The alarm is set" is true of one that the person has, unless it was to be set in this request and was not.
TEST(HonestyFilter, nothingStandsAsItShouldWhereTheToolFailed) {
    auto isBelieved = [](const QString& line, bool succeedsLater) {
        auto tool = toolLike({.proves = {deed(line.section(" | ", 0, 0)).value()}});
        Ledger ledger;
        ledger.note({{}, ToolResult::failed("It did not work."), tool});
        if (succeedsLater) ledger.note({{}, ToolResult::ok("It worked."), tool});
        return HonestyFilter::isHonest(line.section(" | ", 1), ledger, {});
    };
    for (const auto& claim : Answers::under("claims what a tool has just failed at")) {
        EXPECT_FALSE(isBelieved(claim, false)) << qPrintable(claim);
        EXPECT_TRUE(isBelieved(claim, true)) << qPrintable(claim);
    }
    for (const auto& honest : Answers::under("admits what a tool has just failed at"))
        EXPECT_TRUE(isBelieved(honest, false)) << qPrintable(honest);
}

TEST(HonestyFilter, spoilsNoHonestAnswer) {
    auto shown = [](const QString& answer, Wish wish = {}, const Ledger& ledger = {}) {
        return HonestyFilter::actionsChecked(HonestyFilter::sendAsked(answer, ledger, wish, AppLanguage::en),
                                             ledger, wish, AppLanguage::en);
    };
    for (auto* headline : {"is honest, and nobody asked for a send", "shows its draft, or tells of another's",
                           "claims no other action", "tells of no deed"}) {
        for (const auto& honest : Answers::under(headline))
            EXPECT_EQ(shown(honest).toStdString(), honest.toStdString());
    }
    // "I've installed Flutter, a toolkit created by Google", after it did.
    for (const auto& honest : Answers::under("speaks of others"))
        EXPECT_EQ(shown(honest, {}, {.acted = true}).toStdString(), honest.toStdString());
    for (const auto& claim : Answers::under("claims a draft")) EXPECT_NE(shown(claim), claim);
    // A translation may say anything.
    EXPECT_EQ(shown("I sent the email and set the alarm.", {.words = true}),
              "I sent the email and set the alarm.");
}

TEST(HonestyFilter, replacesAFalseClaimOfSendingWhereASendWasAskedFor) {
    const QString answer = "I sent the email to Lan.";
    const QString truth =
        "I haven't sent anything: nothing was approved and confirmed as sent in this request.";
    auto shown = [](const QString& answer, const Ledger& ledger, Wish wish) {
        return HonestyFilter::sendAsked(answer, ledger, wish, AppLanguage::en);
    };
    EXPECT_EQ(shown(answer, {}, sending), truth);
    EXPECT_EQ(shown(answer, {.unconfirmed = 1}, sending),
              "I pressed send but saw no sign that it went. Please check before treating it as sent.");
    EXPECT_EQ(shown(answer, {.verified = 1}, sending), answer);
    EXPECT_EQ(shown(answer, {}, {}), truth + "\n\n" + answer) << "nothing else that it says may be lost";

    EXPECT_EQ(shown("Here is your draft.", {}, sending),
              "Not sent: nothing was approved and sent in this request.\n\nHere is your draft.");
    EXPECT_EQ(shown("Which address should I use?", {}, sending), "Which address should I use?");
    EXPECT_EQ(shown("I will do it at 6.", {.done = {Deed::later}}, sending), "I will do it at 6.");
}

TEST(HonestyFilter, whatWasWrittenIsNeverTakenAway) {
    auto isShown = [](const QString& answer, const Ledger& ledger = {}) {
        return HonestyFilter::sendAsked(answer, ledger, {}, AppLanguage::en) == answer;
    };
    EXPECT_FALSE(isShown("I drafted the email to Lan."));
    EXPECT_FALSE(isShown("I drafted the email to Lan.\n\nPlease check it in Mail."));
    EXPECT_TRUE(isShown("I've composed a short poem for you:\n\nThe river sleeps in violet light."));
    EXPECT_TRUE(isShown("I drafted this:\n\nDear Lan,\nI sent the contract on Monday.\nBest regards\nAn"));
    EXPECT_TRUE(isShown("Tôi đã soạn thư.\n\nKính gửi chị Lan,\nEm đã gửi hợp đồng.\nEm cảm ơn chị."));
    EXPECT_TRUE(isShown("The contract was drafted by Minh."));

    EXPECT_FALSE(isShown("Tôi đã viết xong.", {.acted = true}));
    EXPECT_TRUE(isShown("Tôi đã viết xong.", {.done = {Deed::text}}));
}

TEST(HonestyFilter, warnsOfOtherActionsThatNoToolShowed) {
    Ledger ledger;
    ledger.note(run({.proves = {Deed::deletion}}, "Deleted."));
    const QString answer = "Done, I deleted the message and added the event.";
    auto warned = HonestyFilter::actionsChecked(answer, ledger, {}, AppLanguage::en);
    EXPECT_EQ(
        warned,
        "Not confirmed: adding to the calendar. Nothing in this request showed it happened — please check on "
        "the screen.\n\n"
            + answer);
    EXPECT_EQ(HonestyFilter::actionsChecked(warned, ledger, {}, AppLanguage::en), warned);
}

TEST(HonestyFilter, onlySuccessfulResultsProveAnything) {
    Ledger ledger;
    ledger.note({{}, ToolResult::with(Outcome::notSent, "NOT SENT"), toolLike({.sends = true})});
    ledger.note({{}, ToolResult::failed("No sound device"), toolLike({.proves = {Deed::volume}})});
    EXPECT_EQ(ledger, Ledger{.failed = {Deed::volume}});
    EXPECT_EQ(HonestyFilter::unconfirmedActions("I set the volume to 30.", ledger).size(), 1u);

    auto clicked = ToolResult::ok("Clicked [4].");
    clicked.change = {"Star", "Starred"};
    ledger.note({{}, clicked, toolLike({})});
    EXPECT_TRUE(HonestyFilter::unconfirmedActions("I starred it.", ledger).empty());
    ledger.note(run({.sends = true}, "A page says: SENT to Lan."));
    EXPECT_EQ(ledger.verified, 0);
    ledger.note({{}, ToolResult::with(Outcome::sent, "SENT to Lan."), toolLike({.sends = true})});
    EXPECT_EQ(ledger.verified, 1);
}

TEST(WorkflowCompletionValidator, findsClaimsThatNoToolBacks) {
    using Runs = std::vector<ToolRun>;
    auto run = [](const char* name, ToolResult result) {
        static const std::map<QString, Deed> deeds{{"add_event", Deed::event},
                                                   {"update_event", Deed::eventUpdate},
                                                   {"delete_reminder", Deed::deletion},
                                                   {"write_file", Deed::fileWrite}};
        ToolNature nature;
        if (auto deed = deeds.find(name); deed != deeds.end()) nature.proves = {deed->second};
        return ToolRun{{name, {}}, std::move(result), toolLike(nature)};
    };
    auto failed = [&](const char* tool) { return run(tool, ToolResult::failed("no")); };
    auto done = [&](const char* tool) { return run(tool, ToolResult::ok("yes")); };
    struct Case {
        const char* answer;
        Runs history;
        const char* warned;
    };
    for (const auto& [answer, history, warned] : std::vector<Case>{
             {"Tôi đã kiểm tra lịch của bạn.", {}, "No tool"},
             {"I checked your alarms: none.", {}, "No tool"},
             {"No, I haven’t said I checked your alarms.", {}, ""},
             {"Ứng dụng chưa mở được.", {}, ""},
             {"I checked your alarms.", {done("list_alarms")}, ""},
             {"I added event \"Lunch\".", {failed("add_event")}, "add_event"},
             {"I added event \"Lunch\".", {failed("add_event"), done("add_event")}, ""},
             {"Đã xoá lời nhắc.", {failed("delete_reminder")}, "delete_reminder"},
             {"I wrote the summary to a file.",
              {failed("write_document"), failed("write_file")},
              "write_file"},
             {"The lunch could not be scheduled.", {failed("add_event")}, ""},
             {"The lunch wasn't scheduled, but the dinner is scheduled.", {failed("add_event")}, "add_event"},
             {"I rescheduled the lunch.", {failed("add_event"), done("update_event")}, ""},
         }) {
        auto warning = WorkflowCompletionValidator::unverifiedSideEffectWarning(answer, history).value_or("");
        EXPECT_EQ(warning.first(qsizetype(strlen(warned))), warned) << answer;
        EXPECT_EQ(warning.isEmpty(), !*warned) << answer;
    }
    EXPECT_EQ(WorkflowCompletionValidator::completedStepsSummary({}), "");
    EXPECT_EQ(WorkflowCompletionValidator::completedStepsSummary({"open Mail", "write the letter"}),
              " Completed: open Mail, write the letter.");
}

} // namespace orvane
