// Hears "stop" while Orvane speaks. What stands out from the sound of the room is judged, and Orvane's own words coming
// back from the speakers are none of the person's. Main thread.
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

    // Until the stream ends, or this object does.
    Task<> run(SoundStream sound);
    // Orvane begins to say these sentences too.
    void speaking(const std::vector<QString>& sentences, AppLanguage language);
    // Orvane is silent again: whatever is still being judged does not matter any more.
    void quiet();

    // What the person said to stop it.
    std::function<void(QString text)> onStop;

private:
    enum class Verdict { stop, notStop, ownVoice };

    Task<> feed(Samples samples, std::stop_token stop);
    Task<std::pair<Verdict, QString>> judge(Samples utterance, std::stop_token stop);
    float threshold() const;
    void remember(float level, int count);

    SpeechEngine& m_speech;
    UtteranceSegmenter m_segmenter;
    // The loudness of each piece of the last seconds, and its length.
    std::deque<std::pair<float, int>> m_levels;
    int m_levelSamples = 0;
    std::vector<QString> m_saying;
    AppLanguage m_language = AppLanguage::en;
    // Requested when Orvane falls silent.
    std::stop_source m_speaking;
    std::stop_source m_life;
};

} // namespace orvane
