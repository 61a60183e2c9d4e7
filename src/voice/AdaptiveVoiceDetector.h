// Tells speech from the sounds of a room: by how loud it is above them, and by its pitch.
#pragma once

#include "platform/Microphone.h"

#include <deque>

namespace orvane {

// The root mean square of the samples; 0 for none.
float soundLevel(const Samples& samples);

class AdaptiveVoiceDetector {
public:
    // Whether a piece of some 40 ms is speech: whether it stands out from the sound of the room, which shows between the
    // syllables too.
    bool isSpeech(const Samples& samples, float minThreshold);
    float noiseFloor() const { return m_noiseFloor; }

    struct Metrics {
        // The share of the energy between about 100 and 2500 Hz, where voices have theirs.
        float bandEnergyRatio = 0;
        // How often the sound crosses zero, per sample. Hiss does it much oftener than speech.
        float zeroCrossingRate = 0;
    };
    // Zero for less than four samples, and for silence.
    static Metrics spectralMetrics(const Samples& samples);

private:
    // As in a quiet room, until it is known better.
    float m_noiseFloor = 0.004f;
    // Of the last half second.
    std::deque<float> m_levels = std::deque(12, m_noiseFloor);
};

} // namespace orvane
