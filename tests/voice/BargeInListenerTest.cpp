/*
 * Feeds sound to the listener that waits for a "stop" while Orvane talks, piece by piece on a
 * clock moved by hand. The listener compares loudness with the room, asks the scripted recogniser
 * about what stands out, and calls `onStop` unless Orvane is saying that word itself.
 */
#include "voice/BargeInListener.h"

#include "VoiceHouse.h"

namespace orvane {

struct BargeInListenerTest : testing::Test, VoiceHouse {
    std::vector<QString> stops;
    std::pair<SoundStream, SoundSink> stream = makeEventStream<SoundPiece>(64);
    BargeInListener listener{speech, VADMode::adaptive};

    BargeInListenerTest() {
        listener.onStop = [this](const QString& text) { stops.push_back(text); };
        spawn(listener.run(std::move(stream.first)), "barge-in");
    }
    void hear(const Samples& samples) {
        inPieces(clock, samples, [this](const Samples& piece) {
            stream.second.send({piece, clock.steady()});
        });
    }
    // The quiet 2s teach the listener what the room sounds like, the loud 600ms are the word, and
    // the quiet after it marks its end. Without the last wait a test could look before the
    // judgement is made.
    void say(const QString& text) {
        recogniser.understands(text);
        hear(sound(2s, 0.01f));
        hear(sound(600ms));
        hear(sound(600ms, 0.01f));
        waitForJudgement();
    }
};

TEST_F(BargeInListenerTest, hearsAStopThatOrvaneDoesNotSayItself) {
    listener.speaking({"Please stop the music when you are done."}, AppLanguage::en);
    say("stop");
    EXPECT_TRUE(stops.empty()) << "its own voice";
    listener.quiet();
    listener.speaking({"The sun is out today."}, AppLanguage::en);
    say("Stop.");
    EXPECT_EQ(stops, std::vector<QString>{"Stop."});
    stops.clear();
    say("how nice");
    EXPECT_TRUE(stops.empty());
}

// Orvane's voice from the speakers is as loud as it is: only what is louder is worth a look.
TEST_F(BargeInListenerTest, comparesWithWhatTheRoomSoundsLike) {
    hear(sound(3s, 0.15f));
    int asked = recogniser.asked;
    // Twice as loud as the room is not enough. After `quiet` and 3s at 0.01 the same loudness is
    // thirty times the room.
    hear(sound(600ms, 0.3f));
    hear(sound(600ms, 0.15f));
    EXPECT_EQ(recogniser.asked, asked);
    listener.quiet();
    hear(sound(3s, 0.01f));
    say("stop");
    EXPECT_EQ(stops.size(), 1u);
}

TEST_F(BargeInListenerTest, forgetsWhatWasSaidOnceOrvaneIsSilent) {
    recogniser.understands("stop");
    recogniser.hangs = true;
    hear(sound(2s, 0.01f));
    hear(sound(600ms));
    hear(sound(600ms, 0));
    // `quiet` has to come while the recogniser is at work, not before it was asked.
    ASSERT_TRUE(runUntil([&] { return recogniser.asked == 1; }));
    listener.quiet();
    recogniser.hangs = false;
    waitForJudgement();
    EXPECT_TRUE(stops.empty());
}

} // namespace orvane
