/*
 * Listens for a spoken "stop" while an answer is being read aloud. `run` takes pieces of sound one
 * by one, `feed` cuts them into utterances with a threshold that follows the recent loudness, and
 * `judge` has the speech engine transcribe each one. `speaking` must announce the sentences
 * beforehand, because a stop that occurs in them counts as Orvane's own voice. `quiet` ends the
 * answer and clears all that belongs to it, while the listener goes on.
 */
#include "voice/BargeInListener.h"

#include "base/Text.h"
#include "foundation/OrvaneLog.h"
#include "voice/SpokenText.h"
#include "voice/WakeWordListener.h"

#include <algorithm>

namespace orvane {

// The longest sound that can be a "stop".
static constexpr int longestStop = 40'000;

// An utterance that reaches the maximum of 40,001 samples exceeds `longestStop`, so `feed` can
// drop it, while one of exactly 40,000 is still judged.
BargeInListener::BargeInListener(SpeechEngine& speech, VADMode vadMode)
    : m_speech(speech),
      m_segmenter({.trailingSilence = 5'600,
                   .minimumSpeech = 2'400,
                   .maximumLength = longestStop + 1,
                   .preRoll = 3'200,
                   .vadMode = vadMode}) {}

BargeInListener::~BargeInListener() {
    // `run` may be waiting for sound under one token or for a verdict under the other, so both
    // must be stopped.
    m_speaking.request_stop();
    m_life.request_stop();
}

Task<> BargeInListener::run(SoundStream sound) {
    auto life = m_life.get_token();
    while (true) {
        auto piece = co_await sound.next(life);
        if (!piece) co_return;
        try {
            // Fetches the token anew for each piece, since `quiet` replaces the source.
            co_await feed(std::move(piece->samples), m_speaking.get_token());
        } catch (const Cancelled&) {
            // A cancellation by `quiet` drops only the current piece and the loop continues. One
            // by the destructor leaves the loop. `life` is a local copy, so it can be read even
            // then.
            throwIfStopped(life);
        }
    }
}

void BargeInListener::speaking(const std::vector<QString>& sentences, AppLanguage language) {
    // Adds to the earlier sentences, so an answer may be announced in parts. Only `quiet` clears
    // them.
    m_saying.insert(m_saying.end(), sentences.begin(), sentences.end());
    m_language = language;
}

void BargeInListener::quiet() {
    // Cancels a verdict still in progress before the sentences it is compared with disappear.
    m_speaking.request_stop();
    m_speaking = {};
    m_saying.clear();
    m_segmenter.reset();
    m_levels.clear();
    m_levelSamples = 0;
}

// Three times the room's usual loudness at the moment, which includes Orvane's voice.
float BargeInListener::threshold() const {
    constexpr float least = 0.025f, aboveRoom = 3;
    if (m_levels.empty()) return least;
    std::vector<float> levels;
    for (const auto& [level, count] : m_levels) levels.push_back(level);
    // The median, so that one loud piece barely matters: levels of 0.01, 0.02 and 0.3 give 0.02
    // and a threshold of 0.06. For an even number it is the upper of the two middle ones.
    auto middle = levels.begin() + long(levels.size() / 2);
    std::nth_element(levels.begin(), middle, levels.end());
    return std::max(least, *middle * aboveRoom);
}

void BargeInListener::remember(float level, int count) {
    constexpr int window = 3 * samplesPerSecond;
    m_levels.emplace_back(level, count);
    m_levelSamples += count;
    // Counts samples and not pieces, so the window stays at three seconds at most, whatever the
    // length of the pieces.
    while (m_levelSamples > window) {
        m_levelSamples -= m_levels.front().second;
        m_levels.pop_front();
    }
}

Task<> BargeInListener::feed(Samples samples, std::stop_token stop) {
    // Set before this piece is remembered, so that a sudden sound is not measured against itself.
    m_segmenter.setSpeechThreshold(threshold());
    remember(soundLevel(samples), int(samples.size()));
    auto utterance = m_segmenter.append(samples);
    if (!utterance) co_return;
    auto length = QString::number(utterance->size() * 1000 / samplesPerSecond) + " ms";
    if (int(utterance->size()) > longestStop) {
        OrvaneLog::voice.debug("[BargeIn] Too long for a stop (" + length + ").");
        co_return;
    }
    auto [verdict, text] = co_await judge(std::move(*utterance), stop);
    // The answer may have ended during the recognition, and a late stop must not reach `onStop`.
    throwIfStopped(stop);
    if (verdict == Verdict::stop) {
        OrvaneLog::voice.info("[BargeIn] Stop heard over the answer: '" + personal(text) + "'");
        if (onStop) onStop(text);
    } else {
        OrvaneLog::voice.debug((verdict == Verdict::ownVoice ? "[BargeIn] Its own voice: '"
                                                             : "[BargeIn] Not a stop (" + length + "): '")
                               + personal(text.left(60)) + "'");
    }
}

// Takes up to three looks at the same sound and returns at the first that yields a stop. An error
// in any look counts as no stop.
Task<std::pair<BargeInListener::Verdict, QString>> BargeInListener::judge(Samples utterance,
                                                                          std::stop_token stop) {
    auto audio = padded(utterance, 4'800, 8'000);
    // The prompt steers the recognition towards short commands in the language of the look.
    auto expectingStop = [](AppLanguage language, bool isQuick) {
        return SpeechModel::Options{.language = whisperCode(language),
                                    .prompt = language == AppLanguage::en
                                                  ? "Stop. Stop it. Please stop. Be quiet. Enough."
                                                  : "Dừng lại. Dừng. Thôi. Im đi. Im lặng. Ngừng.",
                                    .isQuick = isQuick};
    };
    // The first look recognises most stops.
    const SpeechModel::Options looks[] = {expectingStop(m_language, true), expectingStop(m_language, false),
                                          expectingStop(other(m_language), false)};
    // Keeps the words of the latest look, which `feed` logs if none was a stop.
    QString text;
    for (const auto& options : looks) {
        try {
            auto heard = co_await m_speech.listen(audio, options, stop);
            throwIfStopped(stop);
            text = heard.text.simplified();
        } catch (const Error&) {
            co_return std::pair(Verdict::notStop, QString());
        }
        if (!SpokenText::isStop(text)) continue;
        bool isOwn = SpokenText::isPartOfWhatIsSaid(text, m_saying);
        // Orvane's own voice also ends the search, so no later look can turn it into a stop.
        co_return std::pair(isOwn ? Verdict::ownVoice : Verdict::stop, text);
    }
    co_return std::pair(Verdict::notStop, text);
}

} // namespace orvane
