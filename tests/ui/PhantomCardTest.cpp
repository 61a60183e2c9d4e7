/*
 * Follows the phantom card from a question to its answer, through approvals, and to its place
 * beside a screen region. The model hands questions out through onAsk and moves on by the agent
 * events that come back through apply(). begin() starts a card afresh, so it comes before the
 * first question and clears the last one.
 */
#include "ui/phantom/PhantomCardWindow.h"

#include <gtest/gtest.h>

namespace orvane {

using Phase = PhantomCardModel::Phase;

struct PhantomCardTest : testing::Test {
    ManualClock clock;
    PhantomCardModel card{clock};
    std::vector<QString> asked;
    bool isFree = true;

    PhantomCardTest() {
        // The return value tells the card whether its question was taken. Refused questions are
        // recorded as well, which is why the cases look at the last entry.
        card.onAsk = [this](const QString& question) {
            asked.push_back(question);
            return isFree;
        };
        card.begin();
    }
    void happens(AgentEvent::Event event) { card.apply(event, AppLanguage::en); }
};

TEST_F(PhantomCardTest, goesFromTheQuestionToTheAnswer) {
    card.setQuestion(" \n ");
    // A question of nothing but blanks is not passed on at all; others are trimmed first.
    card.ask();
    EXPECT_TRUE(asked.empty());
    card.setQuestion("  what is this? \n");
    isFree = false;
    // A refused question leaves the card in Asking, so the same text can be asked again without
    // typing it anew.
    card.ask();
    EXPECT_EQ(card.phase(), Phase::Asking);
    EXPECT_TRUE(card.isBusy()) << "and says so";
    isFree = true;
    card.ask();
    EXPECT_EQ(asked.back(), "what is this?");
    EXPECT_EQ(card.phase(), Phase::Reading);
    happens(AgentEvent::Thinking{"Reading the screen…"});
    EXPECT_EQ(card.phase(), Phase::Reading);
    // Thinking alone does not end the reading phase, but progress does.
    happens(AgentEvent::Progress{"Looking further…"});
    EXPECT_EQ(card.phase(), Phase::Working);
    // A fragment of a tool call is no text for a person, so a plain word takes its place.
    happens(AgentEvent::Thinking{R"({"tool": )"});
    EXPECT_EQ(card.text(), "Thinking");
    happens(AgentEvent::AnswerDraft{"It is"});
    happens(AgentEvent::Answer{"It is a map."});
    EXPECT_EQ(card.phase(), Phase::Answered);
    EXPECT_EQ(card.text(), "It is a map.");
    card.begin();
    EXPECT_EQ(card.question(), "");
    EXPECT_EQ(card.phase(), Phase::Asking);
}

TEST_F(PhantomCardTest, answersTheApprovalThatItShows) {
    std::vector<QUuid> approved, denied;
    card.onApprove = [&](const QUuid& id) { approved.push_back(id); };
    card.onDeny = [&](const QUuid& id) { denied.push_back(id); };
    auto tool = [](SecurityTier tier, bool hasPreview) {
        return std::make_shared<const Tool>(
            Tool{.name = "t", .tier = tier, .nature = {.hasPreview = hasPreview}});
    };
    auto id = QUuid::createUuid();
    happens(AgentEvent::AwaitingApproval{{"t", {}}, id, {}, tool(SecurityTier::sensitive, false)});
    EXPECT_EQ(card.phase(), Phase::AwaitingApproval);
    EXPECT_FALSE(card.isDangerous());
    card.approve();
    EXPECT_EQ(approved, std::vector<QUuid>{id});

    auto sending = QUuid::createUuid();
    happens(AgentEvent::AwaitingApproval{{"t", {}}, sending, {}, tool(SecurityTier::dangerous, true)});
    EXPECT_TRUE(card.isDangerous());
    // A tool with a preview is approved there, so approve() does nothing here, while deny() still
    // reaches the callback.
    card.approve();
    EXPECT_EQ(approved.size(), 1u) << "its preview decides";
    card.deny();
    EXPECT_EQ(denied, std::vector<QUuid>{sending});
    happens(AgentEvent::Answer{"Done."});
    card.deny();
    EXPECT_EQ(denied.size(), 1u) << "nothing waits any more";
}

TEST_F(PhantomCardTest, standsBesideTheRegion) {
    const QRectF screen(0, 0, 1440, 900);
    const QSizeF size(360, 140);
    struct Case {
        QRectF region;
        QPointF corner;
    };
    // The card is centred under the region with a gap of 12: 700 - 180 = 520 and 300 + 12 = 312.
    // In the second row it would end at 952 of 900, so it goes above, at 700 - 12 - 140 = 548.
    // Sideways it keeps 12 from the edges, 1440 - 360 - 12 = 1068. With no room above or below, it
    // lies over the region at 12.
    for (const auto& [region, corner] : std::vector<Case>{
             {{600, 200, 200, 100}, {520, 312}},
             {{600, 700, 200, 100}, {520, 548}},
             {{10, 200, 100, 100}, {12, 312}},
             {{1400, 200, 40, 100}, {1068, 312}},
             {{0, 0, 1440, 900}, {540, 12}},
         }) {
        EXPECT_EQ(PhantomCardWindow::placeBeside(region, size, screen), corner);
    }
}

} // namespace orvane
