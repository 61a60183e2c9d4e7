// Cuts what the microphone hears into utterances: speech with a little of what was before it, up to a pause.
//
//     if (auto utterance = segmenter.append(samples)) transcribe(*utterance);
#pragma once

#include "base/Settings.h"
#include "voice/AdaptiveVoiceDetector.h"

namespace orvane {

// How speech is told from silence: by its loudness alone, or by the adaptive detector.
enum class VADMode { energy, adaptive };
// The stored mode; the adaptive one where nothing usable is stored.
VADMode vadMode(const Settings& settings);

class UtteranceSegmenter {
public:
    // Lengths are in samples.
    struct Options {
        // The least level of speech.
        float speechThreshold = 0.015f;
        // The pause that ends an utterance.
        int trailingSilence = 11'200;
        // One with less speech is dropped.
        int minimumSpeech = 4'800;
        // Longer ones are cut off.
        int maximumLength = 240'000;
        // From before the first speech.
        int preRoll = 4'800;
        VADMode vadMode = VADMode::adaptive;
    };

    explicit UtteranceSegmenter(Options options) : m_options(options) {}

    // Takes the next piece of sound; gives an utterance once it has ended.
    std::optional<Samples> append(const Samples& samples);
    // Forgets what is under way.
    void reset();

    bool isInSpeech() const { return m_isInSpeech; }
    // A pause has begun after enough speech, which mostly is the end; and what was said until now.
    bool isPausing() const { return m_silentSamples >= 6'400 && m_speechSamples >= m_options.minimumSpeech; }
    const Samples& current() const { return m_current; }
    void setSpeechThreshold(float threshold) { m_options.speechThreshold = threshold; }
    void setMinimumSpeech(int samples) { m_options.minimumSpeech = samples; }

private:
    bool isSpeech(const Samples& samples);

    Options m_options;
    AdaptiveVoiceDetector m_detector;
    // The latest sound, while nobody speaks.
    Samples m_lead;
    Samples m_current;
    int m_speechSamples = 0;
    int m_silentSamples = 0;
    bool m_isInSpeech = false;
};

} // namespace orvane
