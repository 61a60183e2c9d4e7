/*
 * Checks when a speech engine loads, keeps, replaces and gives up its model. The recogniser is
 * scripted, the model files are dummies in a cache folder, and the network gate is closed, so an
 * `AirGapError` is the sign that the engine tried to download.
 */
#include "voice/SpeechEngine.h"

#include "VoiceHouse.h"

namespace orvane {

struct SpeechEngineTest : testing::Test, VoiceHouse {
    static constexpr auto turbo = "openai_whisper-large-v3-v20240930_turbo";

    // The recogniser answers with the file name of the model that was loaded, so the text tells
    // which one did the work.
    QString textOf(SpeechEngine& engine) {
        recogniser.understands(
            [](const QString& model, auto&, auto&) { return SpeechEngine::Heard{.text = model}; });
        return await(engine.listen(sound(1s), {})).text;
    }
};

TEST_F(SpeechEngineTest, loadsOnceForAllWhoAsk) {
    // Both ask before either is awaited, so the second has to join the load that the first began.
    auto first = speech.prepare(), second = speech.prepare();
    await(std::move(first));
    await(std::move(second));
    EXPECT_EQ(textOf(speech), "ggml-small.bin");
    EXPECT_EQ(recogniser.loads, 1);
    // No samples give a fixed answer without any text; a model would have answered with its name.
    auto nothing = await(speech.listen({}, {}));
    EXPECT_EQ(nothing, (SpeechEngine::Heard{.noSpeechProbability = 1}));

    speech.unload();
    EXPECT_EQ(textOf(speech), "ggml-small.bin") << "it comes back when somebody speaks";
    EXPECT_EQ(recogniser.loads, 2);
}

TEST_F(SpeechEngineTest, fetchesNothingBecauseSomebodySpoke) {
    SpeechEngine missing(SpeechEngine::wakeModel, models.downloader, recogniser);
    QFile::remove(models.cache.repositoryFolder("ggerganov/whisper.cpp") + "/snapshots/commit/ggml-tiny.bin");
    EXPECT_FALSE(missing.canListen());
    // Listening fails with what is on the disk, while `prepare` is the call that may fetch.
    EXPECT_THROW(await(missing.listen(sound(1s), {})), Error);
    EXPECT_THROW(await(missing.prepare()), AirGapError);
}

TEST_F(SpeechEngineTest, aDeletedModelWorksOnAndCanBeFetchedAgain) {
    await(speech.prepare());
    // The loaded model stays in memory, so listening goes on without its file. `prepare` looks at
    // the disk again and wants to fetch it.
    QFile::remove(models.cache.repositoryFolder("ggerganov/whisper.cpp")
                  + "/snapshots/commit/ggml-small.bin");
    EXPECT_EQ(textOf(speech), "ggml-small.bin");
    EXPECT_THROW(await(speech.prepare()), AirGapError) << "it asked for nothing";
}

// Orvane was started again, or gave its memory back.
TEST_F(SpeechEngineTest, untilTheChosenModelIsThereAnotherOneListens) {
    SpeechEngine chosen(turbo, models.downloader, recogniser);
    EXPECT_FALSE(chosen.isInstalled());
    EXPECT_TRUE(chosen.canListen());
    for (int time = 0; time < 2; ++time) {
        EXPECT_EQ(textOf(chosen), "ggml-small.bin");
        chosen.unload();
    }
    SpeechModels::install(models.cache, {"ggml-large-v3-turbo.bin"});
    EXPECT_EQ(textOf(chosen), "ggml-large-v3-turbo.bin");
}

TEST_F(SpeechEngineTest, theLastChoiceCounts) {
    SpeechModels::install(models.cache, {"ggml-large-v3-turbo.bin"});
    await(speech.prepare());
    // Holds the load of the small wake model, so that the next choice arrives while it is under
    // way. A load is counted after this wait; one that is stopped here does not count, which
    // leaves the first model and the last.
    recogniser.hangsLoading = true;
    speech.switchModel(SpeechEngine::wakeModel);
    settle();
    EXPECT_EQ(textOf(speech), "ggml-small.bin") << "until the new one is there";
    speech.switchModel(turbo);
    recogniser.hangsLoading = false;
    await(speech.prepare());
    EXPECT_EQ(textOf(speech), "ggml-large-v3-turbo.bin");
    EXPECT_EQ(recogniser.loads, 2) << "the choice in between was never loaded";
}

TEST_F(SpeechEngineTest, canBeUnloadedWhileItLoads) {
    recogniser.hangsLoading = true;
    auto preparing = speech.prepare();
    settle();
    speech.unload();
    EXPECT_THROW(await(std::move(preparing)), Cancelled);
    // Unlike `prepare`, a listener caught by `unload` is not cancelled: the model is loaded again
    // for it.
    auto listening = speech.listen(sound(1s), {});
    settle();
    speech.unload();
    recogniser.hangsLoading = false;
    EXPECT_EQ(await(std::move(listening)), SpeechEngine::Heard()) << "who has spoken still needs it";
    EXPECT_EQ(textOf(speech), "ggml-small.bin");
}

} // namespace orvane
