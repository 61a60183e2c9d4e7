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

#include "agent/ConversationScript.h"

#include <gtest/gtest.h>

#include <QProcess>

#include <random>

namespace orvane {

static void pactl(const QStringList& arguments) { QProcess::execute("pactl", arguments); }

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
        pactl({"load-module", "module-remap-source", "master=mouth.monitor", "source_name=ear"});
        pactl({"set-default-source", "ear"});
        pactl({"set-default-sink", "speaker"});
        // An output that is idle swallows the first two seconds of what comes next.
        for (auto* output : {"mouth", "speaker"}) {
            auto& silence = *s_silence.emplace_back(std::make_unique<QProcess>());
            silence.start("pacat", {QString("--device=") + output, "--latency-msec=50", "/dev/zero"});
        }
    }
    static void TearDownTestSuite() {
        for (auto& silence : s_silence) {
            silence->kill();
            silence->waitForFinished();
        }
        s_silence.clear();
    }
    static inline std::vector<std::unique_ptr<QProcess>> s_silence;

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
        client.emplace(*core->kernel, clock, core->settings, core->notifications);
        replies.emplace(core->computer.speechOutput, core->settings, clock);
        requests.emplace(SpokenRequests::Services{.computer = core->computer,
                                                  .clock = clock,
                                                  .settings = core->settings,
                                                  .notifications = core->notifications,
                                                  .language = core->kernel->languageMode(),
                                                  .speech = core->speech,
                                                  .wakeSpeech = core->wakeSpeech,
                                                  .client = *client,
                                                  .replies = *replies});
        requests->onRequest = [this](const QString& text) {
            asked.push_back(text);
            client->send(text, RequestChannel::voice);
        };
        bridge.emplace(*core->kernel,
                       KernelEventBridge::Receivers{.chat = [this](const AgentEvent::Event& event) {
                           client->handleKernelEvent(event);
                           replies->handleKernelEvent(event);
                           requests->handleKernelEvent(event);
                       }});
        requests->begin();
        ASSERT_TRUE(
            runUntil([&] { return requests->microphone().get() == AudioCaptureService::State::running; }));
    }
    void TearDown() override {
        requests->end();
        core->speech.unload();
        core->wakeSpeech.unload();
        EXPECT_TRUE(await(client->shutDown()));
    }

    // Somebody in the room says it.
    static void say(const QString& text) {
        QProcess::execute(
            "sh",
            {"-c", "espeak-ng -v en-us -s 140 --stdout \"$0\" | paplay --latency-msec=50 --device=mouth",
             text});
    }
};

TEST_F(VoiceRoadTest, aSpokenRequestIsDoneAndAnswered) {
    launch({"hey orvane", "what time is it", "play some music", "stop"});
    model.add({.text = "{}", .when = "say, as JSON, what the request needs", .always = true});
    model.add({.text = answerOf("It is noon."), .when = "what time is it"});
    say("Hey Orvane!");
    ASSERT_TRUE(runUntil([&] { return requests->isListening.get(); }));
    say("What time is it?");

    // Somebody else listens at the speaker.
    QProcess listening;
    listening.start("parec",
                    {"--device=speaker.monitor", "--rate=16000", "--channels=1", "--format=float32le"});
    ASSERT_TRUE(runUntil([&] { return replies->isSpeaking.get(); }));
    EXPECT_EQ(asked, std::vector<QString>{"what time is it"});
    ASSERT_TRUE(runUntil([&] { return !replies->isSpeaking.get(); }));
    listening.kill();
    listening.waitForFinished();
    auto bytes = listening.readAllStandardOutput();
    auto* samples = reinterpret_cast<const float*>(bytes.constData());
    SphinxRecogniser stranger({"it is noon", "what time is it", "good morning", "i do not know"});
    auto heard = stranger.load({}, {})->transcribe(Samples(samples, samples + bytes.size() / 4), {}, {});
    EXPECT_EQ(heard.text, "it is noon");
}

// Takes a minute, so it runs only when it is asked for: voice-road-tests --gtest_also_run_disabled_tests
TEST_F(VoiceRoadTest, DISABLED_itsOwnVoiceNeitherWakesNorStopsIt) {
    // Whatever this ear hears, it takes for one of these.
    launch({"stop", "hey orvane"});
    // What the speaker plays comes back to the microphone, a little later.
    pactl({"load-module", "module-loopback", "source=speaker.monitor", "sink=mouth", "latency_msec=80",
           "sink_input_properties=media.name=echo"});
    bool wasCalled = false;
    auto watching = requests->isListening.observe([&](bool) { wasCalled = true; });
    for (auto* loudness : {"30%", "60%", "100%"}) {
        pactl({"set-sink-volume", "speaker", loudness});
        bool toTheEnd = false;
        auto silent = replies->onSilent;
        replies->onSilent = [&](bool end) {
            toTheEnd = end;
            silent(end);
        };
        replies->speak("You can say stop at any time. Orvane, that is my name, hears you when you say stop. "
                       "Then I am quiet, and you can ask for something else.",
                       AppLanguage::en);
        EXPECT_TRUE(runUntil([&] { return !replies->isSpeaking.get(); }, 60s));
        EXPECT_TRUE(toTheEnd) << loudness;
        // The room still sounds of it.
        runUntil([] { return false; }, 3s);
        EXPECT_FALSE(wasCalled) << loudness;
        EXPECT_TRUE(asked.empty()) << loudness;
        replies->onSilent = silent;
    }
}

static Samples spoken(const QString& voice, const QString& text) {
    QProcess speaking;
    speaking.start("espeak-ng", {"-v", voice, "--stdin", "--stdout"});
    speaking.write(text.toUtf8());
    speaking.closeWriteChannel();
    speaking.waitForFinished(-1);
    auto bytes = speaking.readAllStandardOutput().mid(44);
    auto* samples = reinterpret_cast<const int16_t*>(bytes.constData());
    auto count = size_t(bytes.size()) / 2;
    // From the synthesizer's rate to ours.
    Samples sound(count * samplesPerSecond / 22'050);
    for (size_t i = 0; i < sound.size(); ++i)
        sound[i] = float(samples[i * 22'050 / samplesPerSecond]) / 32'768;
    return sound;
}

// A third each of noise, music and speech. Takes half an hour, most of it for the speech.
TEST_F(VoiceRoadTest, DISABLED_nobodyIsCalledInAnHourOfSound) {
    launch({});
    constexpr size_t third = size_t(20 * 60) * samplesPerSecond;
    std::mt19937 random(1);
    Samples speech, noise(third), music(third);
    auto text =
        QString::fromUtf8(Files::read("ARCHITECTURE.md").value()).remove("Orvane").remove('`').remove('|');
    for (int i = 0; speech.size() < third; ++i) {
        static constexpr const char* voices[] = {"en-us", "en-gb", "en-gb-scotland", "en-us+f3", "en-gb+m7"};
        auto sound = spoken(voices[i % 5], text);
        speech.insert(speech.end(), sound.begin(), sound.end());
    }
    speech.resize(third);
    std::normal_distribution<float> value(0, 0.1f);
    float slow = 0;
    for (size_t i = 0; i < third; ++i) {
        // Wind, rain and doors.
        slow += 0.02f * (value(random) - slow);
        bool isRain = i / (30 * samplesPerSecond) % 2;
        bool isKnock = i % (3 * samplesPerSecond) < 800;
        noise[i] = (isRain ? 0.5f * value(random) : 8 * slow) + (isKnock ? 3 * value(random) : 0);
        // Chords, half a second each.
        size_t chord = i / (samplesPerSecond / 2);
        for (int tone : {0, 4, 7, 12}) {
            auto pitch = 220 * std::exp2(double(tone + int(chord * 5 % 12)) / 12);
            auto phase = std::fmod(pitch * double(i) / samplesPerSecond, 1.0);
            music[i] += 0.1f * float(2 * phase - 1)
                        * float(1 - double(i % (samplesPerSecond / 2)) / samplesPerSecond);
        }
    }
    int calls = 0, pieces = 0;
    WakeWordListener listener(core->speech, core->wakeSpeech, VADMode::adaptive);
    for (const auto* sound : {&noise, &music, &speech}) {
        for (size_t at = 0; at + 683 <= third; at += 683) {
            Samples piece(sound->begin() + long(at), sound->begin() + long(at) + 683);
            auto wake = await(listener.feed(std::move(piece), {}));
            if (wake) std::printf("called by '%s'\n", qPrintable(wake->transcript));
            calls += wake.has_value();
            ++pieces;
        }
        std::printf("%d minutes, %d calls\n", pieces * 683 / samplesPerSecond / 60, calls);
    }
    EXPECT_EQ(calls, 0);
}

} // namespace orvane
