/*
 * Plays a conversation to a VoiceInput and compares the events it reports with those expected.
 * Sound goes in through one end of a stream, the spawned run loop reads the other end, a scripted
 * recogniser supplies the words, and the events collect in a vector until a test takes them. Time
 * is a manual clock, so windows and pauses pass without waiting. A test must set what the
 * recogniser understands before the sound is heard, and must take old events before it compares
 * new ones.
 */
#include "voice/VoiceInput.h"

#include "VoiceHouse.h"

namespace orvane {

using Kind = VoiceInput::Event::Kind;

struct VoiceInputTest : testing::Test, VoiceHouse {
    std::vector<VoiceInput::Event> events;
    std::pair<SoundStream, SoundSink> stream = makeEventStream<SoundPiece>(256);
    // Declared last so that it is destroyed first, while the events its callback writes to and the
    // engines and clock it was given still exist.
    std::optional<VoiceInput> voice;

    VoiceInputTest() {
        voice.emplace(speech, wakeSpeech, clock, VADMode::adaptive, AppLanguage::en);
        voice->onEvent = [this](const VoiceInput::Event& event) { events.push_back(event); };
        spawn(voice->run(std::move(stream.first)), "voice");
    }

    void hear(const Samples& samples) {
        // The time is read anew for each piece, so that every piece carries the moment at which it
        // is sent.
        inPieces(clock, samples, [this](const Samples& piece) {
            stream.second.send({piece, clock.steady()});
        });
    }
    // Something is said, followed by a pause that ends it, and so many events come of it.
    void say(const QString& text, size_t expected, float loudness = 0.3f) {
        // The answer and the count must be set before the sound, since the events may come while
        // it still plays. The pause of 800 ms is longer than the 720 ms that end an utterance. The
        // last settle lets surplus events arrive, so that an exact comparison notices them.
        recogniser.understands(text);
        size_t before = events.size();
        hear(sound(1s, loudness));
        hear(sound(800ms, 0));
        EXPECT_TRUE(runUntil([&] { return events.size() >= before + expected; })) << text.toStdString();
        settle();
    }
    // Said to somebody else: the recogniser looks at it once.
    void chat(const QString& text) {
        // With no event expected, say has nothing to wait for. The rising count of questions to
        // the recogniser proves that the words were judged and not merely still on their way.
        int before = recogniser.asked;
        say(text, 0);
        EXPECT_TRUE(runUntil([&] { return recogniser.asked > before; }));
        settle();
    }
    bool hasEvent() {
        return runUntil([&] { return !events.empty(); });
    }
    // Leaves the vector empty, so each comparison covers only what came since the last one.
    std::vector<VoiceInput::Event> take() { return std::exchange(events, {}); }
    using Events = std::vector<VoiceInput::Event>;
};

TEST_F(VoiceInputTest, takesARequestAfterTheName) {
    chat("what a nice day");
    EXPECT_TRUE(take().empty());
    say("Hey Orvane.", 1);
    EXPECT_EQ(take(), (Events{{Kind::woke}}));
    say("What time is it?", 1);
    EXPECT_EQ(take(), (Events{{Kind::heard, "What time is it?"}}));
    chat("what a nice day");
    EXPECT_TRUE(take().empty()) << "one request for each call";
}

TEST_F(VoiceInputTest, takesARequestThatIsSaidWithTheName) {
    // One utterance gives two events. The name and the punctuation around the request are gone
    // from the text that is reported.
    say("Hey Orvane, what time is it?", 2);
    EXPECT_EQ(take(), (Events{{Kind::woke}, {Kind::heard, "what time is it"}}));
}

// As long as people speak with one breath.
TEST_F(VoiceInputTest, aLongRequestIsNotCutInTheMiddle) {
    recogniser.understands([](auto&, const Samples& samples, auto&) {
        // The scripted words depend on the length: only a recording of more than 160'000 samples,
        // which is the 10 s of sound and some of the pause, gives the whole sentence. Were it cut
        // earlier, the request would end at "short".
        bool isWhole = samples.size() > 10 * samplesPerSecond;
        return SpeechEngine::Heard{.text = isWhole ? "Hey Orvane, write a short letter to my landlord"
                                                   : "Hey Orvane, write a short",
                                   .language = "en"};
    });
    hear(sound(10s));
    hear(sound(800ms, 0));
    EXPECT_TRUE(runUntil([&] { return events.size() == 2; }));
    EXPECT_EQ(take(), (Events{{Kind::woke}, {Kind::heard, "write a short letter to my landlord"}}));
}

// Most pauses are the end. Whoever speaks on is heard to the end all the same.
TEST_F(VoiceInputTest, understandsDuringThePause) {
    std::atomic<size_t> longest = 0;
    recogniser.understands([&](auto&, const Samples& samples, auto&) {
        longest = std::max(longest.load(), samples.size());
        return SpeechEngine::Heard{.text = "What time is it?", .language = "en", .soundsLike = "en"};
    });
    voice->wakeUp();
    hear(sound(1s));
    hear(sound(400ms, 0));
    // 400 ms of silence are enough to ask the recogniser but not to end the utterance. Speaking on
    // makes that first answer void, so the second question comes with the sound from the
    // beginning.
    EXPECT_TRUE(runUntil([&] { return recogniser.asked == 1; }));
    hear(sound(1s));
    hear(sound(400ms, 0));
    EXPECT_TRUE(runUntil([&] { return recogniser.asked == 2; }));
    // Two answers exist by now, yet only the waking has been reported. The text is held back until
    // the pause has grown to 800 ms.
    EXPECT_EQ(take(), (Events{{Kind::woke}}));
    hear(sound(400ms, 0));
    EXPECT_TRUE(hasEvent());
    EXPECT_EQ(take(), (Events{{Kind::heard, "What time is it?"}}));
    // The answer from during the pause is used as it is. A third question would mean that the same
    // sound was understood twice.
    EXPECT_EQ(recogniser.asked, 2);
    // Both seconds were in one recording. The second one alone with its pause would stay well
    // below 32'000 samples.
    EXPECT_GT(longest, 2 * samplesPerSecond);
}

TEST_F(VoiceInputTest, takesAShortAnswerToAQuestion) {
    QStringList likely;
    auto sayShortly = [&](const QString& text) {
        // The text is copied because the recogniser keeps this function after sayShortly has
        // returned.
        recogniser.understands([&, text](auto&, auto&, const SpeechModel::Options& options) {
            likely += options.answers;
            return SpeechEngine::Heard{.text = text, .language = "en"};
        });
        hear(sound(160ms));
        hear(sound(800ms, 0));
        // The first of these calls must give no event, so there is none to wait for.
        waitForJudgement();
        return take();
    };
    say("Orvane", 1);
    take();
    EXPECT_EQ(sayShortly("Yes."), Events{}) << "a cough";
    say("open the report", 1);
    // Says that the answer was a question. From here the same 160 ms that were dropped as a cough
    // are taken as a reply, and the recogniser is told which answers are likely.
    voice->answered(true);
    take();
    EXPECT_EQ(sayShortly("Yes."), (Events{{Kind::heard, "Yes."}}));
    EXPECT_TRUE(likely.contains("No."));
}

TEST_F(VoiceInputTest, closesTheWindowAfterAWhile) {
    say("Orvane", 1);
    hear(sound(6s, 0));
    EXPECT_EQ(take(), (Events{{Kind::woke}, {Kind::fellAsleep}}));

    // Somebody else in the room, further away.
    say("Orvane", 1);
    // At 0.05 instead of 0.3 the words are not taken as a request. The window then closes with
    // missed and not with fellAsleep, since something was said in it.
    say("turn it off", 0, 0.05f);
    hear(sound(6s, 0));
    EXPECT_EQ(take(), (Events{{Kind::woke}, {Kind::missed}}));

    // Who pressed the button may be as quiet as they like.
    voice->wakeUp();
    say("turn it off", 1, 0.05f);
    EXPECT_EQ(take(), (Events{{Kind::woke}, {Kind::heard, "turn it off"}}));

    voice->wakeUp();
    // No piece of sound arrives here, so the window has to close by the clock alone.
    clock.advance(7s);
    EXPECT_EQ(take(), (Events{{Kind::woke}, {Kind::fellAsleep}})) << "also without a sound";
}

TEST_F(VoiceInputTest, listensAgainAfterAQuestionButNotForever) {
    say("Orvane", 1);
    // Each of two questions in a row opens the window again without the name. The third request is
    // still heard, but the question after it opens nothing.
    for (int questions = 0; questions < 2; ++questions) {
        say("open the report", 1);
        voice->answered(true);
        EXPECT_EQ(take().back().kind, Kind::woke);
    }
    say("the second one", 1);
    take();
    voice->answered(true);
    EXPECT_TRUE(take().empty());
}

TEST_F(VoiceInputTest, hearsEverythingWhileTheKeyIsHeld) {
    recogniser.understands("Play some jazz.");
    hear(sound(1s, 0));
    voice->beginHold();
    hear(sound(2s, 0.1f));
    voice->endHold();
    // Letting go twice must not report the request twice, which the exact comparison below would
    // show.
    voice->endHold();
    hear(sound(400ms, 0));
    hasEvent();
    EXPECT_EQ(take(), (Events{{Kind::heard, "Play some jazz."}}));
    voice->answered(true);
    EXPECT_TRUE(take().empty()) << "the next request needs the key again";

    // Released when the microphone is off already.
    voice->beginHold();
    hear(sound(1s, 0.1f));
    voice->endHold();
    // No sound comes after the release, so it is the passing time that must finish the recording.
    clock.advance(600ms);
    hasEvent();
    EXPECT_EQ(take(), (Events{{Kind::heard, "Play some jazz."}}));
}

TEST_F(VoiceInputTest, countsWhatWasSaidWhileTheKeyWasDown) {
    size_t length = 0;
    recogniser.understands([&](auto&, const Samples& samples, auto&) {
        length = samples.size();
        return SpeechEngine::Heard{.text = "Stop the music now please", .language = "en"};
    });
    auto hold = [&](Duration time) {
        // Cleared so that a length left from an earlier hold cannot pass for the new one.
        length = 0;
        voice->beginHold();
        hear(sound(time, 0.1f));
        voice->endHold();
        clock.advance(600ms);
        hasEvent();
    };
    // The microphone has only just been opened: there is nothing from before.
    hold(400ms);
    EXPECT_EQ(take().front().kind, Kind::heard);
    // These 0.6 s come on top of the held time in each case: a hold of 400 ms gives 6'400 + 9'600
    // = 16'000 samples.
    constexpr size_t padding = 9'600;
    EXPECT_EQ(length, 6'400 + padding);
    hold(200ms);
    EXPECT_EQ(take(), (Events{{Kind::missed}})) << "a tap";

    take();
    // What was heard long ago does not belong to it.
    clock.advance(1min);
    hold(1s);
    EXPECT_EQ(length, 16'000 + padding);
    take();
    hear(sound(1s, 0.1f));
    hold(1s);
    // Of the second before the key went down, only the last half, 8'000 samples, is put in front.
    EXPECT_EQ(length, 8'000 + 16'000 + padding) << "but how it began does";
    take();
    hold(70s);
    EXPECT_NEAR(double(length), 960'000 + padding, 640) << "a minute at most";
    EXPECT_EQ(take().front().kind, Kind::heard);
}

TEST_F(VoiceInputTest, theKeyInterruptsWhatIsBeingUnderstood) {
    recogniser.hangs = true;
    hear(sound(1s));
    hear(sound(800ms, 0));
    // The first utterance has to be with the recogniser already, or the key would have nothing to
    // interrupt.
    ASSERT_TRUE(runUntil([&] { return recogniser.asked == 1; }));
    voice->beginHold();
    recogniser.hangs = false;
    recogniser.understands("What time is it?");
    hear(sound(1s));
    voice->endHold();
    hear(sound(400ms, 0));
    hasEvent();
    EXPECT_EQ(take(), (Events{{Kind::heard, "What time is it?"}}));
}

// Who mutes the microphone in the middle of a sentence takes it back.
TEST_F(VoiceInputTest, whatWasCutOffIsNotHeardLater) {
    recogniser.understands("Hey Orvane, delete the report.");
    hear(sound(1s));
    clock.advance(1min);
    hear(sound(2s, 0));
    // Looked at before waitForJudgement, which sends sounds to the engines itself. The silence
    // after the gap of a minute must not count as the pause that ends the old sentence.
    EXPECT_EQ(recogniser.asked, 0);
    waitForJudgement();
    EXPECT_TRUE(take().empty());
}

TEST_F(VoiceInputTest, hearsTheOtherLanguageWhenItIsAskedFor) {
    recogniser.understands([](auto&, auto&, const SpeechModel::Options& options) {
        // The voice input was made for English, so the Vietnamese words can only come if it also
        // asks with "vi". The English attempt must not be reported.
        bool vi = options.language == "vi";
        return SpeechEngine::Heard{.text = vi ? "Tiếng Việt." : "Thank yet.", .language = options.language};
    });
    voice->wakeUp();
    hear(sound(1s));
    hear(sound(800ms, 0));
    EXPECT_TRUE(runUntil([&] { return events.size() == 2; }));
    EXPECT_EQ(take(), (Events{{Kind::woke}, {Kind::heard, "Tiếng Việt."}}));
}

} // namespace orvane
