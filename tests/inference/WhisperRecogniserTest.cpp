/*
 * Runs the recogniser on the model file at TEST_SPEECH_MODEL and checks what it hears, how sure it
 * is, and how it stops or refuses to load. Each test loads a model through the fixture's
 * recogniser and, where it listens, feeds it the same constant signal. That signal is heard as
 * "w1000", which the tests of hints and prompts take as their starting point.
 */
#include "inference/whisper/WhisperRecogniser.h"

#include "base/Files.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <thread>

namespace orvane {

struct WhisperRecogniserTest : testing::Test {
    WhisperRecogniser recogniser;
    static Samples sound(int seconds) { return Samples(size_t(seconds) * samplesPerSecond, 0.1f); }
};

TEST_F(WhisperRecogniserTest, makesWordsOfSound) {
    auto model = recogniser.load(TEST_SPEECH_MODEL, {});
    auto heard = model->transcribe(sound(1), {.language = "vi"}, {});
    EXPECT_EQ(heard.language, "vi");
    EXPECT_EQ(heard.text, "w1000");
    EXPECT_NEAR(heard.averageLogProbability, 0, 0.5);
    // An average of logarithms of probabilities cannot be above zero. Strictly below also rules
    // out a field left at zero.
    EXPECT_LT(heard.averageLogProbability, 0);
    EXPECT_NEAR(heard.noSpeechProbability, 0, 0.1);
    EXPECT_FALSE(model->transcribe(sound(1), {}, {}).language.isEmpty()) << "it finds out by itself";
}

TEST_F(WhisperRecogniserTest, takesAnUnclearSoundForALikelyAnswer) {
    auto model = recogniser.load(TEST_SPEECH_MODEL, {});
    // Without a hint the same sound gives "w1000", so the offered answer alone makes the
    // difference here.
    EXPECT_EQ(model->transcribe(sound(1), {.language = "en", .answers = {"w2000"}}, {}).text, "w2000");
    EXPECT_EQ(model->transcribe(sound(1), {.language = "en", .answers = {"w3000"}}, {}).text, "w1000")
        << "nothing sounds like it";
}

// Real models do it too, for a quarter of a minute, when the prompt is much like what they hear.
TEST_F(WhisperRecogniserTest, aWordThatIsRepeatedWithoutEndWasSaidOnce) {
    auto model = recogniser.load(TEST_SPEECH_MODEL, {});
    auto heard = model->transcribe(sound(1), {.language = "en", .prompt = QString("w7 ").repeated(10)}, {});
    EXPECT_EQ(heard.text, "w1000");
}

TEST_F(WhisperRecogniserTest, canBeStopped) {
    auto model = recogniser.load(TEST_SPEECH_MODEL, {});
    std::stop_source stop;
    // The stop has to arrive while the hundred seconds of sound are being worked on. After the
    // join it has certainly been requested, so the load below starts with a stopped token.
    std::thread later([&] {
        std::this_thread::sleep_for(50ms);
        stop.request_stop();
    });
    EXPECT_THROW(model->transcribe(sound(100), {.language = "en"}, stop.get_token()), Cancelled);
    later.join();
    EXPECT_THROW(recogniser.load(TEST_SPEECH_MODEL, stop.get_token()), Cancelled);
}

TEST_F(WhisperRecogniserTest, refusesWhatIsNoWholeModel) {
    TemporaryFolder folder;
    auto whole = Files::read(TEST_SPEECH_MODEL).value();
    // An empty file, a mere beginning, half a model, and one that lacks only its last 1000 bytes.
    for (qsizetype length : {qsizetype(0), qsizetype(30), whole.size() / 2, whole.size() - 1000}) {
        Files::write(folder.path("cut"), whole.first(length));
        EXPECT_THROW(recogniser.load(folder.path("cut"), {}), Error) << length;
    }
    EXPECT_THROW(recogniser.load(folder.path("missing"), {}), Error);
}

} // namespace orvane
