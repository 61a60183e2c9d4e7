// From the sound of a voice to the sound of an answer: microphone, speaker and sound service are real, only the air
// between them is not. A model that follows a script answers.
#include "inference/ScriptedProvider.h"
#include "platform/MemorySecrets.h"
#include "platform/linux/LinuxPlatform.h"
#include "shell/KernelEventBridge.h"
#include "shell/OrvaneCore.h"
#include "shell/SpokenRequests.h"
#include "support/TemporaryFolder.h"
#include "voice/ScriptedRecogniser.h"
#include "voice/SphinxRecogniser.h"

#include "scripts/ConversationScript.h"

#include <gtest/gtest.h>

#include <QProcess>

#include <list>
#include <random>

namespace orvane {

// Plays synthesized speech through the computer's sound service and checks what the assistant
// makes of it. In the road tests, `say` plays into the sink "mouth", whose monitor becomes the
// default microphone "ear". From there a recognised sentence goes through `requests` and `client`
// to the kernel, whose events come back over the bridge, and `replies` speaks to the sink
// "speaker". The sound devices are shared by the whole suite, whereas `launch` builds the core
// anew for each test and must come first. The ear tests need no sound service: they feed computed
// samples straight to a wake word listener.
static void pactl(const QStringList& arguments) { QProcess::execute("pactl", arguments); }

// The order of the members matters: each may refer to those above it, and they are destroyed from
// the bottom up. So the bridge goes first, and `ear` outlives the core that holds a pointer to it.
// The optional ones stay empty until `launch`, because each test brings its own sentences.
struct VoiceRoadTest : testing::Test {
    SystemClock clock;
    TemporaryFolder folder;
    MemorySecrets keychain, secrets;
    LinuxPlatform platform{clock, keychain};
    ScriptedProvider model{clock};
    std::optional<SphinxRecogniser> ear;
    std::optional<OrvaneCore> core;
    std::optional<KernelClient> client;
    std::optional<SpokenReplies> replies;
    std::optional<SpokenRequests> requests;
    std::optional<KernelEventBridge> bridge;
    std::vector<QString> asked;

    static void SetUpTestSuite() {
        // What is said into the mouth is what the microphone hears.
        pactl({"load-module", "module-null-sink", "sink_name=mouth"});
        // A source with a name of its own can be unloaded and loaded again while the mouth stays,
        // which a test below relies on.
        pactl({"load-module", "module-remap-source", "master=mouth.monitor", "source_name=ear"});
        pactl({"set-default-source", "ear"});
        pactl({"set-default-sink", "speaker"});
        // An output that is idle swallows the first two seconds of what comes next.
        for (auto* output : {"mouth", "speaker"}) {
            // A QProcess can be neither copied nor moved, so the vector holds pointers.
            auto& silence = *s_silence.emplace_back(std::make_unique<QProcess>());
            // /dev/zero has no end, so the silence lasts until the process is killed.
            silence.start("pacat", {QString("--device=") + output, "--latency-msec=50", "/dev/zero"});
        }
    }
    static void TearDownTestSuite() {
        for (auto& silence : s_silence) {
            silence->kill();
            silence->waitForFinished();
        }
        // The list is static, so it is emptied here, while the application object still exists.
        s_silence.clear();
    }
    static inline std::vector<std::unique_ptr<QProcess>> s_silence;

    // Builds everything from the bottom up, then starts listening. The recogniser has to exist
    // before the core, and the client and the replies before the requests that use them.
    void launch(std::vector<QString> sentences) {
        ear.emplace(std::move(sentences));
        HubCache cache{folder.path("hub")};
        SpeechModels::install(cache);
        OrvaneCore::Options options{.paths = OrvanePaths::below(folder.path("orvane")),
                                    .folders = PersonFolders::below(folder.path("home")),
                                    .hubCache = cache,
                                    .provider = &model,
                                    .recogniser = &*ear};
        core.emplace(clock, platform.ports(), secrets, std::move(options));
        client.emplace(*core->kernel, clock, core->settings);
        replies.emplace(core->computer.speechOutput, core->settings, clock);
        requests.emplace(SpokenRequests::Services{.computer = core->computer,
                                                  .clock = clock,
                                                  .settings = core->settings,
                                                  .language = core->kernel->languageMode(),
                                                  .speech = core->speech,
                                                  .wakeSpeech = core->wakeSpeech,
                                                  .client = *client,
                                                  .replies = *replies});
        // `asked` keeps each request as it was understood, so that a test can compare the words,
        // or see that there were none.
        requests->onRequest = [this](const QString& text) {
            asked.push_back(text);
            client->send(text, RequestChannel::voice);
        };
        // One kernel event reaches all three in turn, the client first.
        bridge.emplace(*core->kernel,
                       KernelEventBridge::Receivers{.chat = [this](const AgentEvent::Event& event) {
                           client->handleKernelEvent(event);
                           replies->handleKernelEvent(event);
                           requests->handleKernelEvent(event);
                       }});
        requests->begin();
        // What is said before the microphone runs would be lost.
        ASSERT_TRUE(
            runUntil([&] { return requests->microphone().get() == AudioCaptureService::State::running; }));
    }
    void TearDown() override {
        // Listening ends before the models that it uses are unloaded, and the kernel is shut down
        // while the core still exists.
        requests->end();
        core->speech.unload();
        core->wakeSpeech.unload();
        EXPECT_TRUE(await(client->shutDown()));
    }

    // Somebody in the room says it.
    static void say(const QString& text) {
        // The text is passed as `$0`, not pasted into the command, so the shell does not interpret
        // quotes or other signs in it. The call returns only when the pipeline has ended, so
        // whoever calls `say` waits until the sentence has been played.
        QProcess::execute(
            "sh",
            {"-c", "espeak-ng -v en-us -s 140 --stdout \"$0\" | paplay --latency-msec=50 --device=mouth",
             text});
    }
};

TEST_F(VoiceRoadTest, aSpokenRequestIsDoneAndAnswered) {
    // Two of these sentences are never said here, so the request has to be told apart from them.
    launch({"hey orvane", "what time is it", "play some music", "stop"});
    model.add({.text = "{}", .when = "say, as JSON, what the request needs", .always = true});
    model.add({.text = answerOf("It is noon."), .when = "what time is it"});
    say("Hey Orvane!");
    // The question must wait until the call was understood, or it would not be taken for a
    // request.
    ASSERT_TRUE(runUntil([&] { return requests->isListening.get(); }));
    say("What time is it?");

    // Somebody else listens at the speaker.
    QProcess listening;
    // The recording starts before the answer is awaited, so that its beginning is not missed. One
    // channel of 32-bit floats can be read below as plain samples.
    listening.start("parec",
                    {"--device=speaker.monitor", "--rate=16000", "--channels=1", "--format=float32le"});
    // Without this wait, the one for silence below would be over before the answer has begun.
    ASSERT_TRUE(runUntil([&] { return replies->isSpeaking.get(); }));
    EXPECT_EQ(asked, std::vector<QString>{"what time is it"});
    ASSERT_TRUE(runUntil([&] { return !replies->isSpeaking.get(); }));
    // What was said last is still on its way to the listener.
    auto second = listening.bytesAvailable() + 16'000 * qint64(sizeof(float));
    // One second is 16'000 samples of 4 bytes, so this waits for 64'000 bytes more than there were
    // when the speaking ended. They arrive because `runUntil` processes events meanwhile.
    ASSERT_TRUE(runUntil([&] { return listening.bytesAvailable() >= second; }));
    listening.kill();
    listening.waitForFinished();
    auto bytes = listening.readAllStandardOutput();
    auto* samples = reinterpret_cast<const float*>(bytes.constData());
    // A second recogniser, apart from the core's. The question is among its choices too, so a
    // recording of the wrong sentence would give another text.
    SphinxRecogniser stranger({"it is noon", "what time is it", "good morning", "i do not know"});
    auto heard = stranger.load({}, {})->transcribe(Samples(samples, samples + bytes.size() / 4), {}, {});
    EXPECT_EQ(heard.text, "it is noon");
}

TEST_F(VoiceRoadTest, aStopIsHeardOverTheAnswerAndAMicrophoneThatComesBackIsUsed) {
    launch({"hey orvane", "what time is it", "stop"});
    // Starts as true, so only a real report of an interrupted answer can make it false.
    bool toTheEnd = true;
    // The handler that was there is copied into the new one before it is replaced, and still gets
    // each call.
    replies->onSilent = [&toTheEnd, silent = replies->onSilent](bool end) {
        toTheEnd = end;
        silent(end);
    };
    // Thirty words, ten times: 300 words leave time for many attempts to interrupt them.
    replies->speak(
        QString(
            "The sun is out today, and it stays so for the whole week. In the evening it gets cooler, with "
            "some wind from the sea, and the night is clear. ")
            .repeated(10),
        AppLanguage::en);
    ASSERT_TRUE(runUntil([&] { return replies->isSpeaking.get(); }));
    // Where the sound service cannot take the echo away, that shows only after some seconds, and nobody is heard until
    // then. People say it again.
    QDeadlineTimer again(0);
    // The condition also acts. The timer has expired at the first look, so "Stop!" is said at
    // once, and then again three seconds after the last one was played to its end.
    EXPECT_TRUE(runUntil([&] {
        if (again.hasExpired()) {
            say("Stop!");
            again.setRemainingTime(3000);
        }
        return !replies->isSpeaking.get();
    }));
    // Tells an interrupted answer from one that simply ran out.
    EXPECT_FALSE(toTheEnd);
    // A "stop" during an answer must not reach the kernel as a request.
    EXPECT_TRUE(asked.empty());

    using State = AudioCaptureService::State;
    auto state = [&] { return requests->microphone().get(); };
    pactl({"unload-module", "module-remap-source"});
    // The failure has to be seen before the source returns. Otherwise the wait for `running` could
    // be met by the state from before.
    EXPECT_TRUE(runUntil([&] { return state() == State::failed; }));
    pactl({"load-module", "module-remap-source", "master=mouth.monitor", "source_name=ear"});
    // The default may have moved to another source while this one was gone.
    pactl({"set-default-source", "ear"});
    EXPECT_TRUE(runUntil([&] { return state() == State::running; }));
    // A running state alone does not prove that sound arrives, so the name is called once more.
    say("Hey Orvane!");
    EXPECT_TRUE(runUntil([&] { return requests->isListening.get(); }));
}

// Takes a minute, so it runs only when it is asked for: voice-road-tests --gtest_also_run_disabled_tests
TEST_F(VoiceRoadTest, DISABLED_itsOwnVoiceNeitherWakesNorStopsIt) {
    // Whatever this ear hears, it takes for one of these.
    launch({"stop", "hey orvane"});
    // What the speaker plays comes back to the microphone, a little later.
    pactl({"load-module", "module-loopback", "source=speaker.monitor", "sink=mouth", "latency_msec=80",
           "sink_input_properties=media.name=echo"});
    // Is never set back, so a call at one loudness also fails the rounds after it.
    bool wasCalled = false;
    auto watching = requests->isListening.observe([&](bool) { wasCalled = true; });
    for (auto* loudness : {"30%", "60%", "100%"}) {
        pactl({"set-sink-volume", "speaker", loudness});
        // Starts as false here: only an answer that was spoken to its end makes it true.
        bool toTheEnd = false;
        auto silent = replies->onSilent;
        replies->onSilent = [&](bool end) {
            toTheEnd = end;
            silent(end);
        };
        // The text holds "stop" twice and the name once, the very words that could interrupt or
        // wake it.
        replies->speak("You can say stop at any time. Orvane, that is my name, hears you when you say stop. "
                       "Then I am quiet, and you can ask for something else.",
                       AppLanguage::en);
        EXPECT_TRUE(runUntil([&] { return !replies->isSpeaking.get(); }, 60s));
        EXPECT_TRUE(toTheEnd) << loudness;
        // The room still sounds of it.
        EXPECT_TRUE(stays([&] { return !wasCalled && asked.empty(); }, 3s)) << loudness;
        // The handler above refers to `toTheEnd`, which ends with this round, so it must not stay.
        // Putting the old one back also keeps the handlers from piling up.
        replies->onSilent = silent;
    }
}

static Samples spoken(const QString& voice, const QString& text) {
    QProcess speaking;
    speaking.start("espeak-ng", {"-v", voice, "--stdin", "--stdout"});
    speaking.write(text.toUtf8());
    // The synthesizer reads its input to the end, so without this it would wait for more, and the
    // next line would wait for ever.
    speaking.closeWriteChannel();
    speaking.waitForFinished(-1);
    // Skips the 44 bytes of the WAV header. The rest is 16-bit samples of one channel.
    auto bytes = speaking.readAllStandardOutput().mid(44);
    auto* samples = reinterpret_cast<const int16_t*>(bytes.constData());
    auto count = size_t(bytes.size()) / 2;
    // From the synthesizer's rate to ours.
    Samples sound(count * samplesPerSecond / 22'050);
    // Takes the nearest earlier sample, without smoothing. At 16'000 samples a second, sample 160
    // would come from 220 (220.5, cut off). Dividing by 32'768 brings the values into the range
    // from -1 to 1.
    for (size_t i = 0; i < sound.size(); ++i)
        sound[i] = float(samples[i * 22'050 / samplesPerSecond]) / 32'768;
    return sound;
}

// With a second of silence before and after it.
static Samples called(const QString& voice, const QString& text, float loudness = 1) {
    auto call = spoken(voice, text);
    // Only the voice is scaled. Noise is added later by the test, so a quiet voice is also harder
    // to tell from it.
    for (float& sample : call) sample *= loudness;
    return padded(call, samplesPerSecond, samplesPerSecond);
}

// Hears a sound as fast as it can understand it, without a microphone, and gives what it took for calls.
struct Ear {
    SystemClock clock;
    TemporaryFolder folder;
    SpeechModels models{folder.path(), clock};
    SphinxRecogniser recogniser;
    // Both engines share the downloader and the recogniser, which therefore stand above them.
    SpeechEngine speech{"openai_whisper-small", models.downloader, recogniser},
        wakeSpeech{SpeechEngine::wakeModel, models.downloader, recogniser};
    WakeWordListener listener{speech, wakeSpeech, VADMode::adaptive};

    explicit Ear(std::vector<QString> sentences = {}) : recogniser(std::move(sentences)) {}
    // Unloads both engines while the recogniser and the folder still exist.
    ~Ear() {
        speech.unload();
        wakeSpeech.unload();
    }

    // Holds only a reference to the sound, so the caller must keep it until the task has ended.
    Task<std::vector<QString>> hear(const Samples& sound) {
        std::vector<QString> calls;
        constexpr size_t piece = 683;
        // A rest shorter than a piece is not fed: of 2000 samples, 1366 are heard and 634 are left
        // out.
        for (size_t at = 0; at + piece <= sound.size(); at += piece) {
            Samples samples(sound.begin() + long(at), sound.begin() + long(at + piece));
            // The next piece waits until this one is dealt with, so no sound piles up or is
            // dropped, however slow the recogniser is.
            auto wake = co_await listener.feed(std::move(samples), AppLanguage::en, {});
            if (wake) calls.push_back(wake->transcript);
        }
        co_return calls;
    }
};

TEST(VoiceEarTest, hearsItsNameInBothLanguagesNearAndFar) {
    Ear ear({"hey orvane", "orvane oi", "what time is it", "how nice", "see you tomorrow", "it is late"});
    // A fixed seed, so the noise is the same in each run.
    std::mt19937 random(1);
    std::normal_distribution<float> value(0, 1);
    int heard = 0, said = 0;
    for (auto [voice, text] :
         {std::pair("en-us", "Hey Orvane!"), {"en-gb+f3", "Hey Orvane!"}, {"vi", "Orvane ơi!"}}) {
        // Three voices, three loudnesses, with and without noise: 18 calls, all to the same ear.
        for (float loudness : {0.15f, 0.4f, 1.f}) {
            for (float noise : {0.f, 0.004f}) {
                auto sound = called(voice, text, loudness);
                for (float& sample : sound) sample += noise * value(random);
                ++said;
                bool isCall = !await(ear.hear(sound)).empty();
                heard += isCall;
                EXPECT_TRUE(isCall) << voice << " at " << loudness << " in noise of " << noise;
            }
        }
    }
    std::printf("called %d times, heard %d times\n", said, heard);
    // The counter-check: an ear that takes everything for a call would pass all of the above.
    EXPECT_TRUE(await(ear.hear(called("en-us", "What time is it?"))).empty());
}

// Everything but `what` is held by reference and must outlive the task.
static Task<> count(Ear& ear, const Samples& sound, const char* what, int& calls, int& ended) {
    auto heard = co_await ear.hear(sound);
    for (const auto& call : heard) std::printf("called by '%s'\n", qPrintable(call));
    std::printf("%zu minutes of %s: %zu calls\n", sound.size() / samplesPerSecond / 60, what, heard.size());
    calls += int(heard.size());
    // Comes last, because the test reads `calls` once all tasks have counted themselves here.
    ++ended;
}

// A third each of noise, music and speech. Takes some minutes on all processors, most of them for the speech.
TEST(VoiceEarTest, DISABLED_nobodyIsCalledInAnHourOfSound) {
    // Five minutes. Four voices, four noises and four pieces of music make 12 parts, which is one
    // hour.
    constexpr size_t part = size_t(5 * 60) * samplesPerSecond;
    constexpr int parts = 4;
    std::mt19937 random(1);
    std::normal_distribution<float> value(0, 0.1f);
    // A list never moves its elements, so the tasks can keep references to them while it grows.
    std::list<std::pair<const char*, Samples>> sounds;
    // The name is taken out, so that nobody is really called in the speech.
    auto text =
        QString::fromUtf8(Files::read("ARCHITECTURE.md").value()).remove("Orvane").remove('`').remove('|');
    for (auto* voice : {"en-us", "en-gb", "en-gb-scotland+f3", "vi"}) {
        auto sound = spoken(voice, text);
        auto length = sound.size();
        sound.resize(part);
        // Repeats the speech until the part is full. With 100 samples, sample 250 copies 150,
        // which was itself copied from 50. Speech that is longer was already cut by `resize`.
        for (size_t i = length; i < part; ++i) sound[i] = sound[i - length];
        sounds.emplace_back("speech", std::move(sound));
    }
    for (int number = 0; number < parts; ++number) {
        Samples noise(part), music(part);
        float slow = 0;
        for (size_t i = 0; i < part; ++i) {
            // Wind, rain and doors.
            slow += 0.02f * (value(random) - slow);
            // Wind and rain take turns, half a minute each, beginning with wind.
            bool isRain = i / (30 * samplesPerSecond) % 2;
            // A knock fills the first 800 samples of every three seconds.
            bool isKnock = i % (3 * samplesPerSecond) < 800;
            noise[i] = (isRain ? 0.5f * value(random) : 8 * slow) + (isKnock ? 3 * value(random) : 0);
            // Chords, half a second each.
            size_t chord = i / (samplesPerSecond / 2) + size_t(number) * 7;
            // Four semitone steps above the root: a major chord with its octave. The root moves by
            // 5 semitones with each chord, modulo 12: 0, 5, 10, 3. For chord 1 and tone 7 that
            // makes 12 semitones above 220, so 440 Hz.
            for (int tone : {0, 4, 7, 12}) {
                auto pitch = 220 * std::exp2(double(tone + int(chord * 5 % 12)) / 12);
                auto phase = std::fmod(pitch * double(i) / samplesPerSecond, 1.0);
                // A sawtooth from -1 to 1, which fades from full to half loudness during its half
                // second.
                music[i] += 0.1f * float(2 * phase - 1)
                            * float(1 - double(i % (samplesPerSecond / 2)) / samplesPerSecond);
            }
        }
        sounds.emplace_back("noise", std::move(noise));
        sounds.emplace_back("music", std::move(music));
    }
    // Also a list: the members of an ear refer to each other, so it must stay where it was made.
    std::list<Ear> ears;
    int calls = 0, ended = 0;
    for (const auto& [what, sound] : sounds)
        spawn(count(ears.emplace_back(), sound, what, calls, ended), "ear");
    EXPECT_TRUE(runUntil([&] { return ended == int(sounds.size()); }, 1h));
    EXPECT_EQ(calls, 0);
    // An ear that hears nothing would also count no calls, so one of them must still hear its
    // name.
    EXPECT_FALSE(await(ears.front().hear(called("en-us", "Hey Orvane!"))).empty()) << "an ear that is deaf";
}

} // namespace orvane
