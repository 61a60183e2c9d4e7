/*
 * Drives one island model through events, setters and a manual clock, and compares the card that
 * it then offers. Agent events enter through happens() and answers(), which wrap them for the same
 * apply() that takes Start and Raise, while callbacks such as onApprove and onOpenLink record what
 * comes out. Time passes where a case advances the clock, so stays are checked to a fraction of a
 * second without waiting. Cards compete by rank, so a case that expects a lower one must first end
 * or put off those above it.
 */
#include "ui/island/IslandModel.h"

#include "foundation/L10n.h"
#include "support/Await.h"
#include "support/ToolLike.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

using L10n::Key;

struct IslandModelTest : testing::Test {
    // The clock stands first because members are built in the order of their declaration and the
    // island's constructor takes it.
    ManualClock clock;
    IslandModel island{clock, AppLanguage::en};

    void happens(AgentEvent::Event event) { island.apply(IslandState::Event{std::move(event)}); }
    void answers(const QString& text) { happens(AgentEvent::Answer{text}); }
    QString shown() const { return island.card().kindName(); }
    static QString text(Key key) { return L10n::text(key, AppLanguage::en); }
};

TEST_F(IslandModelTest, AnAnswerLeavesWhenItWasReadUnlessThePointerRestsOnIt) {
    answers(QString("x").repeated(80));
    clock.advance(8900ms);
    EXPECT_EQ(shown(), "Result");
    island.setHovering(true);
    // A minute is far longer than the nine seconds or so that 80 characters get, so it is the
    // pointer that holds the card.
    clock.advance(60s);
    EXPECT_EQ(shown(), "Result");
    island.setHovering(false);
    // The stay begins anew when the pointer leaves. Had it merely been paused at 8.9 seconds, the
    // card would go after another tenth of a second; instead it lasts until between 8.9 and 9.1.
    clock.advance(8900ms);
    EXPECT_EQ(shown(), "Result");
    clock.advance(200ms);
    EXPECT_EQ(shown(), "Nothing");
    EXPECT_FALSE(island.isVisible());
}

TEST_F(IslandModelTest, TheOfferOfTheModelTellsWhyItsDownloadFailed) {
    island.modelFailure = [](AppLanguage language) { return rawValue(language) + ": offline"; };
    island.apply(IslandState::Raise{IslandState::Notice::languageModel});
    EXPECT_EQ(island.card().text, "en: offline");
    // The reason is asked for again in the new language; a text kept from the first call would
    // still begin with "en".
    island.setLanguage(AppLanguage::vi);
    EXPECT_EQ(island.card().text, "vi: offline");
    EXPECT_NE(island.card().action, "");
    island.setNetwork(NetworkState::sealed);
    EXPECT_TRUE(island.card().text.contains("niêm phong"));
    EXPECT_EQ(island.card().action, "");
}

TEST_F(IslandModelTest, WhoWantsToSpeakIsOfferedTheModelsForSpeech) {
    island.offerSpeechModels(0.6);
    island.setModelSize(5.1);
    island.apply(IslandState::Raise{IslandState::Notice::languageModel});
    EXPECT_EQ(island.card().title, "Speech recognition · 0.6 GB");
    EXPECT_TRUE(island.card().text.contains("hears you"));
    // An empty size withdraws the speech offer, and the same notice falls back to the language
    // model with the 5.1 GB set before.
    island.offerSpeechModels({});
    EXPECT_EQ(island.card().title, "Orvane’s language model · 5.1 GB");
}

TEST_F(IslandModelTest, OfSeveralThingsToShowTheFirstThatMattersIsShown) {
    // 0.125 is 12.5 percent and shows as 13%: the half is rounded up, not cut off.
    island.setModelDownload(IslandModel::ModelDownloadProgress{0.125, "1.0 / 8.0 GB", false});
    EXPECT_EQ(shown(), "ModelDownload");
    EXPECT_TRUE(island.card().text.contains("13%"));
    // From here each newcomer outranks what is shown: download, notice, peek, track banner, work,
    // chat. The notice is not withdrawn on the way, so it can return below.
    island.apply(IslandState::Raise{IslandState::Notice::camera});
    EXPECT_EQ(shown(), "Notice");
    island.setPeeking(true);
    EXPECT_EQ(shown(), "Peek");
    happens(AgentEvent::ToolFinished{
        {"play_music", {}}, ToolResult::ok("Now playing: Diễm xưa"), toolLike({.playsTrack = true})});
    EXPECT_EQ(shown(), "TrackBanner");
    island.apply(IslandState::Start{});
    EXPECT_EQ(shown(), "Working");
    island.setChatOpen(true);
    EXPECT_EQ(shown(), "Chat");
    island.setPeeking(true);
    island.setChatOpen(false);
    EXPECT_EQ(shown(), "Working");
    // What was read in the chat is not said again.
    island.setChatOpen(true);
    // The answer ends the work while the chat is open. That the notice stands again after five
    // seconds also shows that the peek and the track banner are over, since both outrank it.
    answers("Done.");
    island.setChatOpen(false);
    clock.advance(5s);
    EXPECT_EQ(shown(), "Notice");
    // The track outlives its banner but gives way to the notice, so it is seen once that is put
    // off.
    island.putOffNotice();
    island.setModelDownload({});
    EXPECT_EQ(shown(), "Track");
    island.dismiss();
    EXPECT_EQ(shown(), "Nothing");
}

TEST_F(IslandModelTest, AnApprovalAnswersForTheRequestThatItShows) {
    QUuid first = QUuid::createUuid(), second = QUuid::createUuid();
    std::vector<QUuid> approved, denied;
    bool accepted = false;
    // The inner lambda takes the flag as a parameter because a coroutine copies parameters into
    // its own frame. A capture would live in the temporary lambda and be gone if the task resumed
    // later.
    island.onApprove = [&](QUuid id) -> Task<bool> {
        approved.push_back(id);
        return [](bool accepted) -> Task<bool> { co_return accepted; }(accepted);
    };
    island.onDeny = [&](QUuid id) { denied.push_back(id); };
    const ToolNature shell{.carriesOutInstructions = true, .runsCommand = true};
    const ToolNature closing{.title = Key::stepCloseApp, .titleDetail = StepTexts::name};
    auto asks = [&](ToolCall call, QUuid id, const ToolNature& tool) {
        happens(AgentEvent::AwaitingApproval{std::move(call), id, {}, toolLike(tool)});
    };
    asks({"run_shell", {{"summary", "harmless"}, {"command", "rm -r x"}}}, first, shell);
    // The preview is the command itself and not the summary sent along with it, which may claim
    // something else.
    EXPECT_EQ(island.card().approval.preview, "rm -r x");
    EXPECT_TRUE(island.card().approval.isCommand);
    island.approve(island.card().approval.id);
    // The reply comes back through a Task, so the feedback is read after settle(). A refusal keeps
    // the request on show for another try.
    settle();
    EXPECT_EQ(island.feedback(), text(Key::tooSoonThumbsAgain));

    island.setChatOpen(true);
    // Dismissing in the chat must not drop a request that still waits, or the card could not
    // return to it.
    island.dismiss();
    island.setChatOpen(false);
    EXPECT_EQ(shown(), "Approval");

    accepted = true;
    island.approve(first);
    settle();
    EXPECT_EQ(island.feedback(), text(Key::approved));
    asks({"confirm_click", {{"summary", "Delete 12 photos"}}}, second, {.hasPreview = true});
    // A tool with its own preview cannot be approved on this card, but it can still be denied
    // here.
    EXPECT_FALSE(island.card().approval.approvesHere);
    island.deny(island.card().approval.id);
    EXPECT_EQ(approved, (std::vector{first, first}));
    EXPECT_EQ(denied, std::vector{second});

    // "Firefox" alone would not tell what is to happen to it.
    asks({"close_app", {{"name", "Firefox"}}}, second, closing);
    EXPECT_EQ(island.card().approval.title, "Close Firefox");

    // "cat notes.txt" is what the screen would show of the first.
    asks({"run_shell", {{"command", "cat \u202Etxt.seton"}}}, second, shell);
    // U+202E reverses the reading direction, so it is replaced by the visible U+FFFD, in commands
    // and in titles alike.
    EXPECT_EQ(island.card().approval.preview, "cat �txt.seton");
    asks({"close_app", {{"name", "Firefox\u202E"}}}, first, closing);
    EXPECT_EQ(island.card().approval.title, "Close Firefox�");
}

TEST_F(IslandModelTest, OnlyWebPagesAndLettersOpen) {
    std::vector<QString> opened;
    island.onOpenLink = [&](QUrl url) { opened.push_back(url.toString()); };
    happens(AgentEvent::ToolFinished{
        {"web_answer", {}},
        ToolResult::ok("[1] A — a.org <https://a.org/x>\n[2] B — b <file:///etc/passwd>"),
        toolLike({.citesSources = true})});
    answers("Done.");
    // Both sources are listed, even the one that will not open. Indexes start at 0, so [1] is
    // source 0, and 7 lies past the end and is ignored.
    ASSERT_EQ(island.card().sources.size(), 2);
    island.openSource(0);
    island.openSource(1);
    island.openSource(7);
    island.openLink("javascript:alert(1)");
    island.openLink("mailto:an@a.org");
    EXPECT_EQ(opened, (std::vector<QString>{"https://a.org/x", "mailto:an@a.org"}));
}

TEST_F(IslandModelTest, TheIslandIsAsLargeAsWhatItShows) {
    const QSizeF notch(200, 32);
    island.updateNotch(notch, true);
    island.updateScreenSize({1512, 982});
    EXPECT_TRUE(island.size().isEmpty()) << "nothing to show";
    island.apply(IslandState::Start{});
    auto working = island.size();
    EXPECT_GT(working.width(), notch.width());
    EXPECT_GT(working.height(), notch.height());
    island.setPendingFocusRequest(IslandModel::FocusRequest{{}, "Notes", ""});
    EXPECT_GT(island.size().height(), working.height()) << "its buttons need room";

    answers(QString("x").repeated(100) + "\n" + QString("x").repeated(100));
    for (double content : {151.2, 180.0}) {
        island.setCardContentHeight(content);
        // Content of 151.2 below a notch of 32 needs 183.2, and the height must stay under 185.2.
        // The fraction catches a height that is rounded down and would cut the content.
        EXPECT_GE(island.size().height(), notch.height() + content);
        EXPECT_LT(island.size().height(), notch.height() + content + 2);
    }
    island.setChatOpen(true);
    for (double content : {400.0, 4000.0}) {
        island.setChatContentHeight(content);
        EXPECT_LE(island.size().height(), island.maxSize().height()) << "it fits into its window";
    }
    double narrower = 0;
    // A wider screen never gets a narrower chat, and the chat stays narrower than the screen even
    // at 350.
    for (double screen : {350, 1000, 1512, 1700}) {
        auto width = IslandSizes::responsiveChatWidth(screen);
        EXPECT_LT(width, screen);
        EXPECT_GE(width, narrower);
        narrower = width;
    }
}

TEST_F(IslandModelTest, WhatHappensIsReadToThoseWhoCannotSeeIt) {
    std::vector<QString> said;
    island.onAnnounce = [&](QString text, AccessibilityAnnouncer::Priority) { said.push_back(text); };
    answers("It is nine.");
    answers("Which one?");
    happens(AgentEvent::Failed{"the request timed out"});
    island.copy("x");
    ASSERT_EQ(said.size(), 4u);
    // The answer gets a prefix, the question is read bare, and the raw error is replaced by its
    // localised text.
    EXPECT_EQ(said[0], text(Key::answerReady) + ": It is nine.");
    EXPECT_EQ(said[1], "Which one?");
    EXPECT_EQ(said[2], text(Key::errTimeout));
    EXPECT_EQ(said[3], text(Key::copied));
    clock.advance(2200ms);
    EXPECT_EQ(island.feedback(), "");
}

} // namespace
} // namespace orvane
