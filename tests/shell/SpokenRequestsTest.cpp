/*
 * Plays sound into a simulated microphone and checks which requests SpokenRequests makes of it. A
 * scripted recogniser supplies the words, so the sound itself matters only by its length and
 * loudness. A request starts with the spoken name, the talk key or startListening(), and its text
 * arrives in onRequest. The microphone has to be opened by begin() first, and most steps finish in
 * the event loop, so tests wait for a condition before they go on. Client, replies and settings
 * are shared with the object under test.
 */
#include "shell/SpokenRequests.h"

#include "kernel/KernelHouse.h"
#include "shell/KernelEventBridge.h"
#include "voice/ScriptedRecogniser.h"

namespace orvane {

struct SpokenRequestsTest : testing::Test, KernelHouse {
    SpeechModels models{home.path("hub"), clock};
    KernelClient client{*kernel, clock, settings};
    SpokenReplies replies{desktop.speechOutput, settings, clock};
    // Optional, so that a test can build it anew in the middle, as after a restart. It refers to
    // the members above and is destroyed before them.
    std::optional<SpokenRequests> requests;
    std::vector<QString> asked, cues;
    int missing = 0;

    SpokenRequestsTest() {
        model.add({.text = "{}", .when = "say, as JSON, what the request needs", .always = true});
        start();
    }
    void start() {
        // A second call replaces the object but keeps the same settings and models. The callbacks
        // belong to the object, so they are set again each time.
        requests.emplace(SpokenRequests::Services{.computer = desktop.ports(),
                                                  .clock = clock,
                                                  .settings = settings,
                                                  .language = kernel->languageMode(),
                                                  .speech = models.speech,
                                                  .wakeSpeech = models.wakeSpeech,
                                                  .client = client,
                                                  .replies = replies});
        requests->onRequest = [this](const QString& text) { asked.push_back(text); };
        requests->onCue = [this](const char* name) { cues.push_back(name); };
        requests->onModelMissing = [this] { ++missing; };
    }

    bool isRecording() const { return desktop.microphone.running.has_value(); }
    void hear(Duration length, float loudness) {
        // The sound goes in piece by piece, as from a real microphone, and not as one block.
        inPieces(clock, sound(length, loudness),
                 [this](const Samples& piece) { desktop.microphone.hear(piece); });
    }
    // Something is said, and understood so many times.
    void say(const QString& text, int times = 1) {
        // The words are set before the sound, since the recogniser may be asked while it is still
        // coming in.
        models.recogniser.understands(text);
        int before = models.recogniser.asked;
        hear(1s, 0.3f);
        // The silence marks the end of what was said.
        hear(800ms, 0);
        EXPECT_TRUE(runUntil([&] { return models.recogniser.asked >= before + times; }));
        settle();
    }
    void hold(bool down) {
        // The talk key must be set, or there is nothing to press.
        if (down) desktop.hotKeys.press(*requests->talkKey().get());
        if (!down) desktop.hotKeys.release(*requests->talkKey().get());
        // Time passes with the key in its new position, so a press is long enough to count as
        // holding.
        clock.advance(400ms);
        settle();
    }
};

TEST_F(SpokenRequestsTest, aRequestAfterTheNameIsSent) {
    requests->begin();
    EXPECT_TRUE(isRecording());
    say("Orvane.");
    ASSERT_TRUE(runUntil([&] { return requests->isListening.get(); }));
    hear(400ms, 0);
    // Silence shows no level, although it is listening.
    EXPECT_EQ(requests->listeningLevel.get(), 0);
    say("What time is it?");
    ASSERT_TRUE(runUntil([&] { return !requests->isListening.get(); }));
    // The name that woke it is not part of the request.
    EXPECT_EQ(asked, std::vector<QString>{"What time is it?"});
}

TEST_F(SpokenRequestsTest, whoSpeaksOnAfterTheNameIsNotInterrupted) {
    requests->begin();
    say("Orvane.");
    ASSERT_TRUE(runUntil([&] { return requests->isListening.get(); }));
    // Whoever says just the name and pauses gets a sound as the sign to speak.
    EXPECT_EQ(cues, std::vector<QString>{"message"});
    say("What time is it?");
    ASSERT_TRUE(runUntil([&] { return !requests->isListening.get(); }));

    cues.clear();
    models.recogniser.understands("Orvane.");
    // The recogniser holds back its result, so that more speech can arrive before the name is
    // understood.
    models.recogniser.hangs = true;
    int before = models.recogniser.asked;
    hear(1s, 0.3f);
    hear(800ms, 0);
    ASSERT_TRUE(runUntil([&] { return models.recogniser.asked > before; }));
    // This is the speech that a cue would interrupt. Listening must still begin once the result is
    // let go.
    hear(400ms, 0.3f);
    models.recogniser.hangs = false;
    ASSERT_TRUE(runUntil([&] { return requests->isListening.get(); }));
    EXPECT_TRUE(cues.empty());
}

TEST_F(SpokenRequestsTest, theMicrophoneIsOpenOnlyWhenItIsWanted) {
    settings.set("orvane.voice.pushToTalkOnly", true);
    requests->begin();
    EXPECT_FALSE(isRecording());
    hold(true);
    EXPECT_TRUE(isRecording());
    EXPECT_TRUE(requests->isHoldingToTalk.get());
    models.recogniser.understands("What time is it?");
    hear(1s, 0.3f);
    EXPECT_GT(requests->listeningLevel.get(), 0.1f);
    hold(false);
    // The last sound after the release is still taken in before the request is closed.
    hear(400ms, 0);
    ASSERT_TRUE(runUntil([&] { return !requests->isListening.get(); }));
    EXPECT_EQ(asked, std::vector<QString>{"What time is it?"});
    EXPECT_FALSE(isRecording());

    // The change of the setting works at once, without another begin().
    settings.set("orvane.voice.pushToTalkOnly", false);
    EXPECT_TRUE(isRecording());
    requests->setMicMuted(true);
    EXPECT_FALSE(isRecording());
    hold(true);
    EXPECT_FALSE(requests->isHoldingToTalk.get());
    // The key does not override the muted microphone; the sound tells why nothing happens.
    EXPECT_EQ(cues.back(), "dialog-error");
    hold(false);

    // Whoever turned it off finds it off after a restart.
    requests->end();
    // The new object learns from the shared settings that the microphone was off.
    start();
    requests->begin();
    EXPECT_FALSE(isRecording());
    requests->setMicMuted(false);
    EXPECT_TRUE(isRecording());
}

TEST_F(SpokenRequestsTest, aCommandIsNoEchoOfItsOwnAnswer) {
    // Reports the gestures as turned on, which gives the reply that is expected below.
    client.onGestures = [](GestureCommand command) { return command == GestureCommand::on; };
    requests->begin();
    client.send("turn on gestures", RequestChannel::voice);
    ASSERT_EQ(client.recentReplies().back(), "Hand gestures are on.");
    auto hears = [&](const QString& text) {
        // Each call is judged by its own request, not by one left from before.
        asked.clear();
        models.recogniser.understands(text);
        hold(true);
        hear(1s, 0.3f);
        hold(false);
        hear(400ms, 0);
        EXPECT_TRUE(runUntil([&] { return !requests->isListening.get(); }));
        return !asked.empty();
    };
    // Two of these three words are also in the reply, and still it is a request. The reply's own
    // words, heard back, are dropped.
    EXPECT_TRUE(hears("Turn on gestures."));
    EXPECT_FALSE(hears("Hand gestures are on."));
}

TEST_F(SpokenRequestsTest, withoutASpeechModelItOffersOne) {
    models.remove();
    requests->begin();
    EXPECT_FALSE(isRecording());
    requests->startListening();
    // begin() and startListening() together ask for a model once.
    EXPECT_EQ(missing, 1);
    models.install();
    // The microphone opens by this call, with no second begin().
    requests->refreshModels();
    EXPECT_TRUE(isRecording());
    requests->startListening();
    EXPECT_TRUE(requests->isListening.get());
    EXPECT_EQ(missing, 1);
}

TEST_F(SpokenRequestsTest, whoSpeaksToADamagedModelIsToldWhyNothingComes) {
    // It cannot make words of anything.
    std::vector<QString> failures;
    requests->onFailure = [&](const QString& reason) { failures.push_back(reason); };
    requests->begin();
    // The model is loaded first, so the failure below comes from recognising and not from loading.
    await(models.speech.prepare());
    models.recogniser.understands(
        [](auto&...) -> ScriptedRecogniser::Heard { throw Error("Out of memory"); });
    requests->startListening();
    hear(1s, 0.3f);
    hear(800ms, 0);
    ASSERT_TRUE(runUntil([&] { return !requests->isListening.get(); }));
    // The reason is passed on as it is, and no download is offered for it.
    EXPECT_EQ(failures, std::vector<QString>{"Out of memory"});
    EXPECT_EQ(missing, 0);

    // Its file is not what it was.
    models.speech.unload();
    // Unloaded above, the model has to be read from its files again, and both now hold a single
    // letter.
    for (const char* name : {"ggml-small.bin", "ggml-tiny.bin"})
        Files::write(models.cache.repositoryFolder("ggerganov/whisper.cpp") + "/snapshots/commit/" + name,
                     "x");
    requests->refreshModels();
    EXPECT_TRUE(runUntil([&] { return missing > 0; }));
    EXPECT_FALSE(models.speech.isInstalled()) << "the settings offer a new download";
    EXPECT_FALSE(isRecording());
}

TEST_F(SpokenRequestsTest, whoChoosesAnotherModelIsHeardUntilItIsThere) {
    requests->begin();
    // A model is in memory before another is chosen. It goes on serving, so the microphone stays
    // open and nothing is reported missing.
    await(models.speech.prepare());
    models.speech.switchModel("openai_whisper-large-v3-v20240930_turbo");
    requests->refreshModels();
    EXPECT_TRUE(isRecording());
    requests->startListening();
    EXPECT_TRUE(requests->isListening.get());
    EXPECT_EQ(missing, 0);
}

TEST_F(SpokenRequestsTest, withoutAMicrophoneItDoesNotSeemToListen) {
    desktop.microphone.error = "There is no microphone.";
    requests->begin();
    requests->startListening();
    EXPECT_FALSE(requests->isListening.get());
    EXPECT_EQ(cues.back(), "dialog-error");
    desktop.microphone.error.clear();
    desktop.microphone.configurationChanged.send();
    // The microphone is not tried again at once after the change, but a moment later.
    clock.advance(200ms);
    requests->startListening();
    EXPECT_TRUE(requests->isListening.get());
}

TEST_F(SpokenRequestsTest, whoTurnsTheMicrophoneOffIsNotWaitedFor) {
    requests->begin();
    requests->startListening();
    EXPECT_TRUE(requests->isListening.get());
    // Listening ends within the call, without waiting for speech or silence.
    requests->setMicMuted(true);
    EXPECT_FALSE(requests->isListening.get());

    requests->setMicMuted(false);
    // The request really goes to the client as a spoken one, the kind after which a question is
    // listened to.
    requests->onRequest = [&](const QString& text) { client.send(text, RequestChannel::voice); };
    say("Orvane.");
    ASSERT_TRUE(runUntil([&] { return requests->isListening.get(); }));
    hear(400ms, 0);
    say("open it");
    ASSERT_TRUE(runUntil([&] { return !requests->isListening.get(); }));
    requests->setMicMuted(true);
    // No bridge is connected in this test, so the question is handed over directly. It comes after
    // the muting and must not start to listen.
    requests->handleKernelEvent(AgentEvent::Answer{"Which one?"});
    EXPECT_FALSE(requests->isListening.get());
}

TEST_F(SpokenRequestsTest, aStopOverTheAnswerSilencesIt) {
    requests->begin();
    replies.speak("The sun is out today, and it stays so.", AppLanguage::en);
    hear(2s, 0.01f);
    EXPECT_TRUE(replies.isSpeaking.get());
    // What is heard during an answer is recognised twice here, so both results are awaited. The
    // name alone does not stop the speech.
    say("What a nice day, Orvane.", 2);
    EXPECT_TRUE(replies.isSpeaking.get());
    hear(2s, 0.01f);
    say("Stop!");
    EXPECT_TRUE(runUntil([&] { return !replies.isSpeaking.get(); }));
    // The stop is used up by the silencing and does not become a request or start one.
    EXPECT_TRUE(asked.empty());
    EXPECT_FALSE(requests->isListening.get());
}

TEST_F(SpokenRequestsTest, listensAgainAfterAQuestionToWhoeverSpoke) {
    // One event goes to the client, then to the replies, then to the listening, which has to wait
    // for the speech to end.
    KernelEventBridge bridge(*kernel, {.chat = [this](const AgentEvent::Event& event) {
        client.handleKernelEvent(event);
        replies.handleKernelEvent(event);
        requests->handleKernelEvent(event);
    }});
    requests->begin();
    // Both passes are the same but for the channel: after a spoken request it listens for the
    // reply, after a typed one it does not.
    for (auto channel : {RequestChannel::voice, RequestChannel::typed}) {
        model.add(
            {.text = answerOf("Which report do you mean?"), .when = "execute THIS request now]\nopen it"});
        requests->onRequest = [&](const QString& text) { client.send(text, channel); };
        say("Orvane.");
        ASSERT_TRUE(runUntil([&] { return requests->isListening.get(); }));
        hear(400ms, 0);
        say("open it");
        ASSERT_TRUE(runUntil([&] { return replies.isSpeaking.get(); }));
        clock.advance(200ms);
        settle();
        EXPECT_FALSE(requests->isListening.get()) << "not while it speaks";
        // The question has been said to its end; listening starts only after a further pause.
        desktop.speechOutput.finish();
        settle();
        clock.advance(200ms);
        settle();
        EXPECT_EQ(requests->isListening.get(), channel == RequestChannel::voice);
        // Ends the open question and its turn, so the second pass starts from rest.
        client.stopAll();
        ASSERT_TRUE(runUntil([&] { return !kernel->isBusy(); }));
    }
}

TEST_F(SpokenRequestsTest, whoIsCalledAfterAGoodbyeStaysAwake) {
    requests->begin();
    client.send("goodbye", RequestChannel::voice);
    requests->startListening();
    // Time enough for a sleep planned by the goodbye; the call to listen has cancelled it.
    clock.advance(10s);
    EXPECT_FALSE(client.isSleeping.get());

    client.send("go to sleep", RequestChannel::voice);
    // Unlike the goodbye, this works at once.
    EXPECT_TRUE(client.isSleeping.get());
    // Pressing the key wakes it, without the name being said.
    hold(true);
    EXPECT_FALSE(client.isSleeping.get());
    hold(false);
}

} // namespace orvane
