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

} // namespace orvane
