/*
 * Judges each piece first by loudness against a noise floor that follows the room, then by how its
 * energy and zero crossings fit a voice. The floor carries over between calls, so one detector
 * must get the pieces of one sound in order.
 */
#include "voice/AdaptiveVoiceDetector.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace orvane {

float soundLevel(const Samples& samples) {
    if (samples.empty()) return 0;
    float sum = 0;
    for (float sample : samples) sum += sample * sample;
    return std::sqrt(sum / float(samples.size()));
}

bool AdaptiveVoiceDetector::isSpeech(const Samples& samples, float minThreshold) {
    constexpr float aboveNoise = 2.4f, leastInBand = 0.48f, fewestCrossings = 0.008f, mostCrossings = 0.46f;
    constexpr float quietest = 0.002f, loudest = 0.08f, slowness = 0.94f;

    float level = soundLevel(samples), threshold = std::max(minThreshold, m_noiseFloor * aboveNoise);
    m_levels.push_back(level);
    m_levels.pop_front();
    // The quietest recent level stands for the room, so gaps between syllables keep speech from
    // raising the floor.
    float room = std::clamp(std::ranges::min(m_levels), quietest, loudest);
    // Moves 6% of the way: from 0.004 towards 0.014 gives 0.0046.
    m_noiseFloor = slowness * m_noiseFloor + (1 - slowness) * room;
    if (level < threshold) return false;
    auto [inBand, crossings] = spectralMetrics(samples);
    return inBand >= leastInBand && crossings >= fewestCrossings && crossings <= mostCrossings;
}

AdaptiveVoiceDetector::Metrics AdaptiveVoiceDetector::spectralMetrics(const Samples& samples) {
    if (samples.size() < 4) return {};
    // A constant offset would otherwise count as energy and hide the zero crossings.
    float mean = std::accumulate(samples.begin(), samples.end(), 0.0f) / float(samples.size());
    // A high-pass filter followed by a low-pass filter, both from rest.
    constexpr float highPass = 0.958f, lowPass = 0.57f;
    float energy = 0, inBand = 0, before = 0, high = 0, low = 0;
    size_t crossings = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        float now = samples[i] - mean;
        energy += now * now;
        high = highPass * (high + now - before);
        low += lowPass * (high - low);
        inBand += low * low;
        if (i > 0 && (before >= 0) != (now >= 0)) ++crossings;
        before = now;
    }
    // Written as a negation so that NaN is refused too.
    if (!(energy > 1e-12f)) return {};
    return {std::clamp(inBand / energy, 0.0f, 1.0f), float(crossings) / float(samples.size() - 1)};
}

} // namespace orvane
