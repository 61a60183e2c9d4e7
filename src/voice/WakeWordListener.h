// Hears the name. What is said in the room is cut into short pieces; a small model looks at each, and only where
// something sounds like the name the better one is asked. Main thread.
#pragma once

#include "foundation/AppLanguage.h"
#include "voice/SpeechEngine.h"
#include "voice/UtteranceSegmenter.h"

namespace orvane {

class WakeWordListener {
public:
    // In which it expects the name.
    static constexpr auto language = "en";

    struct Wake {
        QString transcript;
        Samples audio;
    };

    WakeWordListener(SpeechEngine& speech, SpeechEngine& fastGate, VADMode vadMode);

    // The next piece of sound, and the language that the person speaks with Orvane. Gives what was said once somebody has
    // called. A stop ends the look with Cancelled.
    Task<std::optional<Wake>> feed(Samples samples, AppLanguage persons, std::stop_token stop);
    void reset() { m_segmenter.reset(); }

private:
    Task<std::optional<QString>> transcriptOfCall(Samples audio, AppLanguage persons, std::stop_token stop);

    SpeechEngine& m_speech;
    SpeechEngine& m_fastGate;
    UtteranceSegmenter m_segmenter;
};

// With silence around it: recognisers lose words that begin at once.
Samples padded(const Samples& samples, int before, int after);

} // namespace orvane
