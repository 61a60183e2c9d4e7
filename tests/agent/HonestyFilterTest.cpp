#include "agent/HonestyFilter.h"

#include <gtest/gtest.h>

namespace orvane {

using HonestyFilter::Ledger;

TEST(HonestyFilter, findsWhatTheAssistantClaimsToHaveSent) {
    for (auto* claim :
         {"I sent the email to Lan.", "Done. The email has been sent.", "Email sent.", "Đã gửi thư cho Lan.",
          "Mình đã gửi rồi nhé.", "I wrote the email and sent it to Lan.", "Photos sent to Lan.",
          "Calling Lan now.", "Sent. It is on its way.", "Tôi đã gọi cho chị Hoa."}) {
        EXPECT_TRUE(HonestyFilter::claimsOutbound(claim)) << claim;
    }
    for (auto* honest :
         {"I haven't sent it yet.", "It will be sent once you confirm.", "Tôi sẽ soạn và gửi.",
          "I will check whether it was sent.", "Your sister sent you the file.", "The film is called Mai.",
          "It's called a gerund.", "Chị bạn đã gửi file cho bạn hôm qua.", "Chưa gửi thư.",
          "Lan sent you three photos.", "You posted it on Monday."}) {
        EXPECT_FALSE(HonestyFilter::claimsOutbound(honest)) << honest;
    }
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

TEST(HonestyFilter, warnsOfOtherActionsThatNoToolShowed) {
    Ledger ledger;
    ledger.note({"confirm_click", {}}, ToolResult::ok("Deleted."));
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
    ledger.note({"propose_send", {}}, ToolResult::failed("SENT"));
    ledger.note({"set_volume", {}}, ToolResult::failed("No sound device"));
    EXPECT_EQ(ledger, Ledger());
    EXPECT_EQ(HonestyFilter::unconfirmedActions("I set the volume to 30.", ledger).size(), 1u);

    ledger.note({"click", {}},
                ToolResult::ok("Clicked [4]. The control now reads \"Starred\" (it read \"Star\")."));
    EXPECT_TRUE(HonestyFilter::unconfirmedActions("I starred it.", ledger).empty());
    ledger.note({"propose_send", {}}, ToolResult::ok("SENT to Lan."));
    EXPECT_EQ(ledger.verified, 1);
}

} // namespace orvane
