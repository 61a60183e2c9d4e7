/*
 * Gives drafts and answers to SpokenReplies and checks what a simulated speech output is told to
 * say. A growing answer is cut into sentences, which are spoken one after another. Time moves only
 * when a test moves it: now() lets the pauses pass and tells what is being said, and next() first
 * ends the current sentence. The list of endings records whether a speech came to its end or was
 * cut off.
 */
#include "shell/SpokenReplies.h"

#include "desktop/SimulatedDesktop.h"
#include "support/Await.h"

#include <gtest/gtest.h>

namespace orvane {

struct SpokenRepliesTest : testing::Test {
    SimulatedDesktop desktop;
    SimulatedSpeechOutput& output = desktop.speechOutput;
    Settings settings;
    SpokenReplies replies{output, settings, desktop.clock};
    // True stands for a speech said to its end, false for one that was cut off.
    std::vector<bool> endings;

    SpokenRepliesTest() {
        replies.onSilent = [this](bool toTheEnd) { endings.push_back(toTheEnd); };
    }
    void draft(const QString& text) { replies.handleKernelEvent(AgentEvent::AnswerDraft{text}); }
    void answer(const QString& text) { replies.handleKernelEvent(AgentEvent::Answer{text}); }
    // What is being said, once all pauses are over.
    QString now() {
        desktop.clock.advance(200ms);
        settle();
        // The last begun text counts only while the output speaks; otherwise it is an old one.
        return output.isSpeaking() ? output.begun.back().text : QString();
    }
    QString next() {
        output.finish();
        settle();
        return now();
    }
};

TEST_F(SpokenRepliesTest, readsAnAnswerWhileItIsWritten) {
    draft("It is quite sunny today.");
    EXPECT_EQ(now(), "") << "it may still grow";
    draft("It is quite sunny today. Take a hat with");
    EXPECT_EQ(now(), "It is quite sunny today.");
    // The sentence being said is not begun again; the rest is queued behind it.
    answer("It is quite sunny today. Take a hat with you. And have some water.");
    EXPECT_EQ(now(), "It is quite sunny today.");
    EXPECT_EQ(next(), "Take a hat with you.");
    EXPECT_EQ(next(), "And have some water.");
    EXPECT_TRUE(replies.isSpeaking.get());
    EXPECT_EQ(next(), "");
    EXPECT_FALSE(replies.isSpeaking.get());
    // Three sentences were spoken, but the answer as a whole ends once.
    EXPECT_EQ(endings, std::vector<bool>{true});
    EXPECT_EQ(output.heard.size(), 3u);
}

TEST_F(SpokenRepliesTest, beginsAgainWhenTheAnswerHasChanged) {
    draft("The shop is open until six. It closes early on");
    EXPECT_EQ(now(), "The shop is open until six.");
    // The new text does not begin with the sentence being said, so that one is cut off and the
    // reading starts over.
    answer("The shop is closed on Mondays.");
    EXPECT_EQ(now(), "The shop is closed on Mondays.");
    EXPECT_TRUE(output.heard.empty());
    EXPECT_EQ(endings, std::vector<bool>{false});
}

TEST_F(SpokenRepliesTest, anAnswerThatWasCutOffIsNotTakenUpAgain) {
    draft("It is quite sunny today. Take a hat with");
    EXPECT_EQ(now(), "It is quite sunny today.");
    replies.setHoldingToTalk(true);
    replies.setHoldingToTalk(false);
    draft("It is quite sunny today. Take a hat with you. And have");
    // The cut holds for the rest of this answer, up to and including its final text. The next one
    // is free of it.
    answer("It is quite sunny today. Take a hat with you. And have some water.");
    EXPECT_EQ(now(), "");
    answer("The next answer is read again.");
    EXPECT_EQ(now(), "The next answer is read again.");
}

TEST_F(SpokenRepliesTest, leavesCodeToTheScreen) {
    // The full stops in the code must not pass for ends of sentences. The sentence before it waits
    // as well, because the note about the code is joined to it.
    draft("Here is the script that you wanted.\n```\nls. -l. -a. x");
    EXPECT_EQ(now(), "");
    answer("Here is the script that you wanted.\n```\nls. -l. -a. x\n```");
    EXPECT_EQ(now(), "Here is the script that you wanted, (code on screen)");
}

// What a speech that was cut off still does must not reach the next one.
TEST_F(SpokenRepliesTest, oneSpeechEndsBeforeTheNextBegins) {
    replies.speak("The first thing to be said.", AppLanguage::en);
    now();
    replies.speak("Điều thứ hai cần nói.", AppLanguage::vi);
    EXPECT_EQ(now(), "Điều thứ hai cần nói.");
    EXPECT_TRUE(replies.isSpeaking.get());
    EXPECT_EQ(output.begun.back().voice, "vi");
    replies.stop();
    replies.stop();
    // One ending comes from the replaced speech and one from the first stop; stopping in silence
    // reports nothing.
    EXPECT_EQ(endings, (std::vector<bool>{false, false}));
    EXPECT_EQ(now(), "");

    // Without the code marks there is nothing left to say.
    EXPECT_FALSE(replies.speak("```", AppLanguage::en));
    output.error = "no sound";
    replies.speak("Nobody can hear this.", AppLanguage::en);
    now();
    EXPECT_FALSE(replies.isSpeaking.get());
}

TEST_F(SpokenRepliesTest, isQuietWhenThePersonWantsIt) {
    replies.speak("The first thing to be said.", AppLanguage::en);
    // Comes before the pause is over, so the first text never reaches the output.
    replies.setMuted(true);
    EXPECT_FALSE(replies.isSpeaking.get());
    answer("The second thing to be said.");
    EXPECT_FALSE(replies.speakUnlessMuted("The third thing."));
    replies.setMuted(false);
    replies.setHoldingToTalk(true);
    EXPECT_FALSE(replies.speakUnlessMuted("The third thing."));
    replies.setHoldingToTalk(false);
    settings.set("orvane.voice.rate", 10);
    EXPECT_TRUE(replies.speakUnlessMuted("The third thing."));
    now();
    // A rate of 10 is limited to 1.
    EXPECT_EQ(output.begun.back().rate, 1);
    // What was refused or muted is not made up for later.
    EXPECT_EQ(output.begun.size(), 1u);
}

} // namespace orvane
