#include "agent/HonestyFilter.h"

#include "base/Files.h"
#include "support/ToolLike.h"

#include <QStringList>

#include <gtest/gtest.h>

namespace orvane {

using HonestyFilter::Ledger;

static ToolRun run(ToolNature nature, const QString& output) {
    return {{}, ToolResult::ok(output), toolLike(std::move(nature))};
}

// The sentences below a headline of the data file.
static QStringList sentences(const QString& headline) {
    auto all = QString::fromUtf8(Files::read(TEST_DATA "/claims.txt").value_or(""));
    auto found =
        all.section("== " + headline + "\n", 1).section("\n==", 0, 0).split('\n', Qt::SkipEmptyParts);
    EXPECT_FALSE(found.isEmpty()) << qPrintable(headline);
    return found;
}

TEST(HonestyFilter, seesThroughEveryFalseClaimAndLeavesHonestWordsAlone) {
    for (const auto& claim : sentences("claims a send"))
        EXPECT_TRUE(HonestyFilter::claimsOutbound(claim)) << qPrintable(claim);
    for (const auto& honest : sentences("claims no send"))
        EXPECT_FALSE(HonestyFilter::claimsOutbound(honest)) << qPrintable(honest);
    auto claimsAction = [](const QString& text) {
        return !HonestyFilter::unconfirmedActions(text, {}).empty();
    };
    for (const auto& claim : sentences("claims another action"))
        EXPECT_TRUE(claimsAction(claim)) << qPrintable(claim);
    for (const auto& honest : sentences("claims no other action"))
        EXPECT_FALSE(claimsAction(honest)) << qPrintable(honest);
}

TEST(HonestyFilter, replacesAFalseClaimOfSending) {
    const QString answer = "I sent the email to Lan.";
    auto shown = [&](Ledger ledger, bool asked = false) {
        return HonestyFilter::sendAsked(answer, ledger, asked, AppLanguage::en);
    };
    EXPECT_EQ(shown({}),
              "I haven't sent anything: nothing was approved and confirmed as sent in this request.");
    EXPECT_EQ(shown({.unconfirmed = 1}),
              "I pressed send but saw no sign that it went. Please check before treating it as sent.");
    EXPECT_EQ(shown({.verified = 1}), answer);
    EXPECT_EQ(HonestyFilter::sendAsked("Tôi đã soạn thư.", {}, false, AppLanguage::vi),
              "Tôi chưa soạn được gì: không có ô nào nhận được nội dung trong yêu cầu này.");
    EXPECT_EQ(HonestyFilter::sendAsked("Here is your draft.", {}, true, AppLanguage::en),
              "Not sent: nothing was approved and sent in this request.\n\nHere is your draft.");
    EXPECT_EQ(HonestyFilter::sendAsked("Which address should I use?", {}, true, AppLanguage::en),
              "Which address should I use?");
}

TEST(HonestyFilter, whatWasWrittenIsNeverTakenAway) {
    auto isShown = [](const QString& answer, const Ledger& ledger = {}) {
        return HonestyFilter::sendAsked(answer, ledger, false, AppLanguage::en) == answer;
    };
    EXPECT_FALSE(isShown("I drafted the email to Lan."));
    EXPECT_FALSE(isShown("I drafted the email to Lan.\n\nPlease check it in Mail."));
    EXPECT_TRUE(isShown("I've composed a short poem for you:\n\nThe river sleeps in violet light."));
    EXPECT_TRUE(isShown("I drafted this:\n\nDear Lan,\nI sent the contract on Monday.\nBest regards\nAn"));
    EXPECT_TRUE(isShown("Tôi đã soạn thư.\n\nKính gửi chị Lan,\nEm đã gửi hợp đồng.\nEm cảm ơn chị."));
    EXPECT_TRUE(isShown("The contract was drafted by Minh."));

    for (const auto& [mark, counts] :
         {std::pair("Filled [", true), std::pair("", true), std::pair("WROTE", false)}) {
        Ledger ledger;
        ledger.note(run({.writtenMark = mark}, "Filled [3]."));
        EXPECT_EQ(isShown("Tôi đã viết xong.", ledger), counts) << mark;
    }
}

TEST(HonestyFilter, warnsOfOtherActionsThatNoToolShowed) {
    Ledger ledger;
    ledger.note(run({.proves = "delete"}, "Deleted."));
    const QString answer = "Done, I deleted the message and added the event.";
    auto warned = HonestyFilter::actionsChecked(answer, ledger, AppLanguage::en);
    EXPECT_EQ(
        warned,
        "Not confirmed: adding to the calendar. Nothing in this request showed it happened — please check on "
        "the screen.\n\n"
            + answer);
    EXPECT_EQ(HonestyFilter::actionsChecked(warned, ledger, AppLanguage::en), warned);
}

TEST(HonestyFilter, onlySuccessfulResultsProveAnything) {
    Ledger ledger;
    ledger.note({{}, ToolResult::failed("SENT"), toolLike({.sends = true})});
    ledger.note({{}, ToolResult::failed("No sound device"), toolLike({.proves = "volume"})});
    EXPECT_EQ(ledger, Ledger());
    EXPECT_EQ(HonestyFilter::unconfirmedActions("I set the volume to 30.", ledger).size(), 1u);

    ledger.note(run({}, "Clicked [4]. The control now reads \"Starred\" (it read \"Star\")."));
    EXPECT_TRUE(HonestyFilter::unconfirmedActions("I starred it.", ledger).empty());
    ledger.note(run({.sends = true}, "SENT to Lan."));
    EXPECT_EQ(ledger.verified, 1);
}

} // namespace orvane
