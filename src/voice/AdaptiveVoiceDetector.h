// Tells speech from the sounds of a room by loudness and pitch.
#pragma once

#include "platform/Microphone.h"

#include <deque>

namespace orvane {

// The root mean square of the samples; 0 for none.
float soundLevel(const Samples& samples);

class AdaptiveVoiceDetector {
public:
    // Whether a piece of about 40 ms is speech. It must stand out from the sound of the room, which is also measured
    // between syllables.
    bool isSpeech(const Samples& samples, float minThreshold);
    float noiseFloor() const { return m_noiseFloor; }

    struct Metrics {
        // The share of the energy between about 100 and 2500 Hz, the range of voices.
        float bandEnergyRatio = 0;
        // Zero crossings per sample. Hiss has many more than speech.
        float zeroCrossingRate = 0;
    };
    // Zero for silence and for fewer than four samples.
    static Metrics spectralMetrics(const Samples& samples);

private:
    // Starts with the value of a quiet room.
    float m_noiseFloor = 0.004f;
    // The levels of the last half second.
    std::deque<float> m_levels = std::deque(12, m_noiseFloor);
};

} // namespace orvane
