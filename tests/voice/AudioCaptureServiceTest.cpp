/*
 * Drives voice capture, the gate behind it, the push-to-talk key and the choice of a speaking
 * voice against a simulated desktop, with no real sound. Time moves when a test advances a clock
 * or passes a later time to the gate, so retries and waits that would last an hour end at once.
 * The capture tests change the microphone's errors, the permission or the settings, let time pass,
 * and then look at whether the microphone runs and in which mode. The gate tests push pieces of
 * sound in and see on which stream they come out.
 */
#include "voice/AudioCaptureService.h"

#include "VoiceHouse.h"
#include "voice/PushToTalkKey.h"
#include "voice/VoiceCatalog.h"
#include "voice/VoiceListeningGate.h"

namespace orvane {

using State = AudioCaptureService::State;

// The order of the members matters. The microphone belongs to the desktop in the base class, which
// is built first, and the callback of `capture` writes to `heard`. As the last member, `capture`
// is destroyed first, while what it refers to still exists.
struct AudioCaptureServiceTest : testing::Test, VoiceHouse {
    SimulatedMicrophone& microphone = desktop.microphone;
    int heard = 0;
    AudioCaptureService capture{desktop.ports(), settings, clock,
                                [this](const Samples& samples) { heard += int(samples.size()); }};

    // Not the opposite of `isRaw`: both are false while nothing runs, so a test that expects
    // either one also proves that the microphone is open.
    bool isProcessed() const { return microphone.running && microphone.running->voiceProcessing; }
    bool isRaw() const { return microphone.running && !microphone.running->voiceProcessing; }
};

TEST_F(AudioCaptureServiceTest, takesTheEchoOutWhereItCan) {
    capture.start();
    EXPECT_TRUE(isProcessed());
    microphone.hear(sound(2s));
    clock.advance(4s);
    EXPECT_TRUE(isProcessed());
    // Two seconds at 16,000 samples a second.
    EXPECT_EQ(heard, 32'000);
    capture.stop();
    EXPECT_FALSE(microphone.running);

    // One that starts and brings nothing.
    capture.start();
    // Half a second of sound in 4s, against the 2s of sound above, is too little for the processed
    // microphone to be kept: the service opens it again without processing.
    microphone.hear(sound(500ms));
    clock.advance(4s);
    EXPECT_TRUE(isRaw());
    capture.stop();
    capture.start();
    EXPECT_TRUE(isProcessed()) << "the next start tries again";
    capture.stop();
    // Two starts of 2s each make 4s together, as long as the wait that gave up above. If the time
    // of the first start went on counting, the second would fall back to raw here.
    capture.start();
    clock.advance(2s);
    capture.stop();
    capture.start();
    clock.advance(2s);
    EXPECT_TRUE(isProcessed()) << "each start has its own time";
    capture.stop();

    // An error without a code counts as final: capture goes on raw at once, and the setting
    // remembers it for later starts.
    microphone.processingError = "no echo canceller";
    capture.start();
    EXPECT_TRUE(isRaw());
    EXPECT_EQ(settings.boolean("orvane.voice.processingUnsupported"), true);
}

// As it is right after log-in.
TEST_F(AudioCaptureServiceTest, triesAgainWhereTheSoundServiceWasSlowOrMissing) {
    microphone.processingError = "slow";
    // With this code the same kind of error is taken as passing. Capture falls back to raw as
    // before, but nothing is remembered, and processing is tried again within the minute without
    // another start.
    microphone.errorCode = Microphone::tooSlow;
    capture.start();
    EXPECT_TRUE(isRaw());
    EXPECT_EQ(settings.boolean("orvane.voice.processingUnsupported"), std::nullopt);
    microphone.processingError.clear();
    clock.advance(1min);
    EXPECT_TRUE(isProcessed());

    capture.stop();
    // Here the microphone itself does not open, so there is no raw sound to fall back to. The
    // state is failed, yet the service still wants to listen and tries again within 2s.
    microphone.error = "slow";
    capture.start();
    EXPECT_EQ(capture.state().get(), State::failed);
    microphone.error.clear();
    clock.advance(2s);
    EXPECT_TRUE(isProcessed());

    capture.stop();
    // A reference, so that the change to granted further down reaches the permissions that the
    // service asks. Nothing announces that change: the service has to look again by itself, and
    // after a minute of refusals it still does.
    auto& status = desktop.permissions.statuses[SystemPermission::microphone];
    status = Permissions::Status::denied;
    capture.start();
    clock.advance(1min);
    EXPECT_EQ(capture.state().get(), State::failed);
    status = Permissions::Status::granted;
    clock.advance(2s);
    EXPECT_TRUE(isProcessed());
}

TEST_F(AudioCaptureServiceTest, turnsTheEchoCancellerOnAndOffWhileItListens) {
    settings.set("OrvaneVoiceProcessing", false);
    EXPECT_FALSE(microphone.running) << "nobody wants it yet";
    capture.start();
    EXPECT_TRUE(isRaw());
    settings.set("OrvaneVoiceProcessing", true);
    EXPECT_TRUE(isProcessed());
    settings.set("OrvaneVoiceProcessing", false);
    EXPECT_TRUE(isRaw());

    // The error now meets a service that is already listening. It has to end up raw and running,
    // not stopped, and remember the failure as it does at a start.
    microphone.processingError = "no echo canceller";
    settings.set("OrvaneVoiceProcessing", true);
    EXPECT_TRUE(isRaw());
    EXPECT_EQ(settings.boolean("orvane.voice.processingUnsupported"), true);
    microphone.processingError.clear();
    // Removing what was remembered is enough to open the microphone again with processing; nobody
    // calls `start`.
    settings.remove("orvane.voice.processingUnsupported");
    EXPECT_TRUE(isProcessed()) << "the person wants to try again";
}

TEST_F(AudioCaptureServiceTest, tellsThatThereIsNoMicrophoneAndTakesTheNextOne) {
    microphone.error = "no microphone";
    capture.start();
    EXPECT_EQ(capture.state().get(), State::failed);
    EXPECT_EQ(settings.boolean("orvane.voice.processingUnsupported"), std::nullopt) << "nobody can know";
    microphone.error.clear();
    // Devices may report a change more than once, so two in a row must still end in one running
    // microphone. Only 200ms pass, a tenth of what the retry is given in the test above, so it is
    // the report that brings the microphone back.
    microphone.configurationChanged.send();
    microphone.configurationChanged.send();
    clock.advance(200ms);
    EXPECT_EQ(capture.state().get(), State::running);

    // What ran before the computer slept may be deaf now.
    microphone.running.reset();
    desktop.power.woke.send();
    clock.advance(300ms);
    EXPECT_TRUE(microphone.running);

    capture.stop();
    microphone.configurationChanged.send();
    desktop.power.woke.send();
    clock.advance(1s);
    EXPECT_FALSE(microphone.running) << "nobody wants it";

    desktop.permissions.statuses[SystemPermission::microphone] = Permissions::Status::denied;
    capture.start();
    EXPECT_EQ(capture.state().get(), State::failed);
}

TEST(VoiceListeningGate, decidesWhoHears) {
    auto [voice, voiceSink] = makeEventStream<SoundPiece>();
    auto [bargeIn, bargeInSink] = makeEventStream<SoundPiece>();
    VoiceListeningGate gate(voiceSink, bargeInSink);
    Duration now{0};
    // Sends one loud sample a second later than the last and names the stream that has it. A piece
    // on both streams would be reported as voice, since that one is asked first.
    auto heardBy = [&] {
        now += 1s;
        gate.take(Samples(1, 0.5f), now);
        // Whoever got it has it at once.
        for (auto [stream, name] : {std::pair(&voice, "voice"), {&bargeIn, "barge-in"}}) {
            auto next = stream->next();
            if (next.isReady() && await(std::move(next))) return QString(name);
        }
        return QString("nobody");
    };
    EXPECT_EQ(heardBy(), "voice");
    EXPECT_EQ(gate.level(), 0.5f);
    gate.setSpeaking(true);
    EXPECT_EQ(heardBy(), "barge-in");
    // Holding the key wins over speaking: the person talks to Orvane even while it is still
    // talking.
    gate.setHoldingToTalk(true);
    EXPECT_EQ(heardBy(), "voice");
    gate.setHoldingToTalk(false);
    gate.setSpeaking(false);
    // Three pieces have been taken, so it is 3s and the tail ends at 4.5s. The piece at 4s falls
    // into it and reaches nobody, the one at 5s is heard.
    gate.setEchoTail(now + 1500ms);
    EXPECT_EQ(heardBy(), "nobody");
    EXPECT_EQ(heardBy(), "voice");
    EXPECT_FALSE(gate.hearsSpeech(now));
    gate.setMicMuted(true);
    // The level was 0.5 from the last piece. It has to stay 0 after the next one too, so a muted
    // microphone must not set it again.
    gate.forgetLevel();
    EXPECT_EQ(heardBy(), "nobody");
    EXPECT_EQ(gate.level(), 0);
}

// Orvane's own sounds are not heard, but whoever begins to speak before they have faded is.
TEST(VoiceListeningGate, losesNoWordToAnEcho) {
    auto [voice, voiceSink] = makeEventStream<SoundPiece>();
    VoiceListeningGate gate(voiceSink, makeEventStream<SoundPiece>().second);
    Duration now = 1min;
    // Feeds pieces of 40ms, each stamped with the time at which it ends, and then empties the
    // stream. What the gate held back and let go later is counted in the call during which it came
    // out.
    auto heard = [&](Duration length, float loudness) {
        for (auto end = now + length; now < end;) gate.take(sound(40ms, loudness), now += 40ms);
        int pieces = 0;
        for (auto next = voice.next(); next.isReady(); next = voice.next(), ++pieces) await(std::move(next));
        return pieces;
    };
    gate.setEchoTail(now + 360ms);
    heard(200ms, 0.3f);
    // The loud pieces end at 40 to 200ms, the silent ones at 240 to 600ms. Seven of the silent
    // ones end at 360ms or later; nothing from within the tail is handed on, because it was quiet
    // when the tail ended.
    EXPECT_EQ(heard(400ms, 0), 7) << "it has faded";
    gate.setEchoTail(now + 360ms);
    heard(160ms, 0);
    // Four silent pieces and ten loud ones. Somebody is still speaking when the tail ends at
    // 360ms, so all that was held back since its beginning is handed on, and the first word is
    // whole.
    EXPECT_EQ(heard(400ms, 0.3f), 14) << "somebody speaks";
    EXPECT_TRUE(gate.hearsSpeech(now));
}

TEST(PushToTalkKey, isHeldAndNotPressed) {
    SimulatedDesktop desktop;
    PushToTalkKey key(desktop.hotKeys, desktop.clock);
    QString events;
    key.onBegin = [&] { events += "begin "; };
    key.onEnd = [&] { events += "end "; };
    const QKeyCombination onEveryKeyboard = Qt::CTRL | Qt::ALT | Qt::Key_M;
    key.start("");
    EXPECT_EQ(key.key().get(), onEveryKeyboard);
    // Returns what happened during this press and empties `events`, so that one press does not
    // show up in the next.
    auto press = [&](QKeyCombination keys, Duration time) {
        desktop.hotKeys.press(keys);
        desktop.clock.advance(time);
        desktop.hotKeys.release(keys);
        return std::exchange(events, {});
    };
    // A short tap is no talk: `onBegin` waits until the key has been down for a while, somewhere
    // between 300ms and 1s.
    EXPECT_EQ(press(onEveryKeyboard, 300ms), "");
    EXPECT_EQ(press(onEveryKeyboard, 1s), "begin end ");
    EXPECT_EQ(press(Qt::Key_MicMute, 1s), "") << "it mutes the microphone, as ever";
    desktop.hotKeys.press(onEveryKeyboard);
    desktop.clock.advance(1s);
    // The key is still down, and its release would come too late. Stopping has to send the end
    // itself, or whoever heard the beginning would go on recording.
    key.stop();
    EXPECT_EQ(std::exchange(events, {}), "begin end ");

    desktop.hotKeys.taken = {onEveryKeyboard};
    key.start("");
    // While another program has the key, `key()` is empty. Trying must not end after some number
    // of failures: an hour later the key still has to be taken within 10s of coming free.
    desktop.clock.advance(1h);
    EXPECT_FALSE(key.key().get());
    desktop.hotKeys.taken.clear();
    desktop.clock.advance(10s);
    EXPECT_EQ(press(onEveryKeyboard, 1s), "begin end ") << "it is ours once it comes free";
}

TEST(VoiceCatalog, prefersWhatSoundsBestButForThePersonsChoice) {
    const std::vector<SpeechOutput::Voice> installed{{"gb", "British", "en-GB"},
                                                     {"us", "American", "en-US"},
                                                     {"vi", "Northern", "vi"},
                                                     {"rp", "Recorded", "en-GB", 2}};
    Settings settings;
    auto best = [&](AppLanguage language) {
        auto voice = VoiceCatalog::best(installed, language, settings);
        return voice ? voice->id : QString();
    };
    EXPECT_EQ(best(AppLanguage::en), "rp");
    // Both have the same default quality, and the British one is installed first, yet the American
    // one comes before it.
    EXPECT_EQ(VoiceCatalog::voices(installed, AppLanguage::en)[1].id, "us");
    settings.set("orvane.voice.en", "gb");
    EXPECT_EQ(best(AppLanguage::en), "gb");
    // The chosen voice has been removed from the computer. The choice is passed over, not answered
    // with silence.
    settings.set("orvane.voice.en", "gone");
    EXPECT_EQ(best(AppLanguage::en), "rp");
    EXPECT_EQ(best(AppLanguage::vi), "vi");
    EXPECT_TRUE(VoiceCatalog::hasNaturalVoice(installed, AppLanguage::en));
    EXPECT_FALSE(VoiceCatalog::hasNaturalVoice(installed, AppLanguage::vi));
    EXPECT_EQ(VoiceCatalog::best({}, AppLanguage::vi, settings), std::nullopt);
}

} // namespace orvane
