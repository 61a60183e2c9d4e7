// Listens for the name. The room's sound is cut into short pieces. A small model checks each, and the better one only those
// that may hold the name. Main thread.
#pragma once

#include "foundation/AppLanguage.h"
#include "voice/SpeechEngine.h"
#include "voice/UtteranceSegmenter.h"

namespace orvane {

class WakeWordListener {
public:
    // The language in which the name is expected.
    static constexpr auto language = "en";

    struct Wake {
        QString transcript;
        Samples audio;
    };

    WakeWordListener(SpeechEngine& speech, SpeechEngine& fastGate, VADMode vadMode);

    // Takes the next piece of sound, and the language that the person speaks with Orvane. Returns what was said when
    // somebody called. A stop ends it with Cancelled.
    Task<std::optional<Wake>> feed(Samples samples, AppLanguage persons, std::stop_token stop);
    void reset() { m_segmenter.reset(); }

private:
    Task<std::optional<QString>> transcriptOfCall(Samples audio, AppLanguage persons, std::stop_token stop);

    SpeechEngine& m_speech;
    SpeechEngine& m_fastGate;
    UtteranceSegmenter m_segmenter;
};

// Adds silence on both sides, because recognisers lose words that begin at once.
Samples padded(const Samples& samples, int before, int after);

} // namespace orvane
