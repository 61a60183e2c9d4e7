// Hears "stop" while Orvane speaks. It checks sounds that stand out from the room, and ignores Orvane's own words from the
// speakers. Main thread.
#pragma once

#include "foundation/AppLanguage.h"
#include "voice/SoundPiece.h"
#include "voice/SpeechEngine.h"
#include "voice/UtteranceSegmenter.h"

namespace orvane {

class BargeInListener {
public:
    BargeInListener(SpeechEngine& speech, VADMode vadMode);
    ~BargeInListener();

    // Runs until the stream ends or this object is destroyed.
    Task<> run(SoundStream sound);
    // Adds sentences that Orvane begins to say.
    void speaking(const std::vector<QString>& sentences, AppLanguage language);
    // Orvane is silent again. Sounds that are still being checked no longer matter.
    void quiet();

    // Gets the words that the person said.
    std::function<void(QString text)> onStop;

private:
    enum class Verdict { stop, notStop, ownVoice };

    Task<> feed(Samples samples, std::stop_token stop);
    Task<std::pair<Verdict, QString>> judge(Samples utterance, std::stop_token stop);
    float threshold() const;
    void remember(float level, int count);

    SpeechEngine& m_speech;
    UtteranceSegmenter m_segmenter;
    // The loudness and length of each piece in the last seconds.
    std::deque<std::pair<float, int>> m_levels;
    int m_levelSamples = 0;
    std::vector<QString> m_saying;
    AppLanguage m_language = AppLanguage::en;
    // Stopped when Orvane falls silent.
    std::stop_source m_speaking;
    std::stop_source m_life;
};

} // namespace orvane
