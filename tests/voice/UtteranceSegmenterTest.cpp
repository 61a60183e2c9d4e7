/*
 * Feeds made-up sound to an UtteranceSegmenter in pieces of 40 ms and checks how many utterances
 * come out and how long they are. The helper takes its segmenter by value, so cases that share one
 * const segmenter each start from the same state. Nothing is flushed at the end, so a case needs a
 * closing pause for its last utterance to count.
 */
#include "voice/UtteranceSegmenter.h"

#include "VoiceHouse.h"

#include <random>

namespace orvane {

// The lengths of the utterances that come of the sound, in samples.
static std::vector<size_t> utterances(UtteranceSegmenter segmenter, const Samples& sound) {
    std::vector<size_t> lengths;
    for (size_t at = 0; at < sound.size(); at += 640) {
        auto end = std::min(at + 640, sound.size());
        if (auto utterance = segmenter.append(Samples(sound.begin() + long(at), sound.begin() + long(end))))
            lengths.push_back(utterance->size());
    }
    return lengths;
}

static Samples joined(std::initializer_list<Samples> parts) {
    Samples all;
    for (const auto& part : parts) all.insert(all.end(), part.begin(), part.end());
    return all;
}

TEST(UtteranceSegmenter, cutsAtPauses) {
    auto silence = [](Duration length) { return sound(length, 0); };
    const UtteranceSegmenter segmenter({});
    // With 0.3 s from before, and the pause that ended it.
    EXPECT_EQ(utterances(segmenter, joined({silence(2s), sound(1s), silence(1s)})),
              (std::vector<size_t>{4'800 + 16'000 + 11'520}));
    EXPECT_TRUE(utterances(segmenter, joined({silence(1s), sound(240ms), silence(1s)})).empty()) << "a cough";
    // The pause is 6'400 samples, short of the 11'520 that end an utterance in the first case, so
    // both seconds stay together.
    EXPECT_EQ(utterances(segmenter, joined({sound(1s), silence(400ms), sound(1s), silence(1s)})).size(), 1u)
        << "people breathe";
    EXPECT_EQ(utterances(segmenter, joined({sound(16s), silence(1s)})).size(), 2u) << "cut off after 15 s";
}

// Its sound alone is as loud as quiet speech. Consonants and the ends of words are hardly louder.
TEST(UtteranceSegmenter, hearsWhereAPersonBeginsAndEndsWhileMusicPlays) {
    auto music = sound(8s, 0.025f);
    // Six syllables of 160 ms begin 200 ms apart and so span 18'560 samples. With 4'800 from
    // before and 11'520 of pause that makes 34'880, close to the 35'000 expected below.
    for (int second : {2, 5}) {
        for (int syllable = 0; syllable < 6; ++syllable) {
            auto start = size_t(second) * samplesPerSecond + size_t(syllable) * 3'200;
            for (size_t i = 0; i < 2'560; ++i) music[start + i] *= syllable % 2 ? 4 : 10;
        }
    }
    auto lengths = utterances(UtteranceSegmenter({.maximumLength = 240'000}), music);
    // What plays before the room is known can be one more.
    ASSERT_GE(lengths.size(), 2u);
    EXPECT_LE(lengths.size(), 3u);
    for (auto length : {lengths.back(), lengths[lengths.size() - 2]})
        EXPECT_NEAR(double(length), 35'000, 4'000);
}

TEST(UtteranceSegmenter, takesNoNoiseForSpeech) {
    std::mt19937 random(1);
    std::normal_distribution<float> value(0, 0.1f);
    Samples hiss(size_t(20) * samplesPerSecond);
    for (auto& sample : hiss) sample = value(random);
    EXPECT_TRUE(utterances(UtteranceSegmenter({}), hiss).empty());
    // The same hiss does pass for speech by energy alone, so it is loud enough to put the adaptive
    // mode to the test.
    EXPECT_FALSE(utterances(UtteranceSegmenter({.vadMode = VADMode::energy}), hiss).empty());

    AdaptiveVoiceDetector detector;
    for (int i = 0; i < 200; ++i) detector.isSpeech(Samples(hiss.begin(), hiss.begin() + 640), 0.015f);
    EXPECT_NEAR(detector.noiseFloor(), 0.08f, 0.001f);
    EXPECT_FALSE(detector.isSpeech(sound(40ms, 0.2f), 0.015f)) << "lost in the noise";
    EXPECT_TRUE(detector.isSpeech(sound(40ms, 0.4f), 0.015f));
}

} // namespace orvane
