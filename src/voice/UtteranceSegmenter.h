// Cuts the microphone's sound into utterances: speech up to a pause, with a little sound from before it.
//
//     if (auto utterance = segmenter.append(samples)) transcribe(*utterance);
#pragma once

#include "base/Settings.h"
#include "voice/AdaptiveVoiceDetector.h"

namespace orvane {

// How to tell speech from silence: by loudness alone, or with the adaptive detector.
enum class VADMode { energy, adaptive };
// The stored mode, or the adaptive one if nothing usable is stored.
VADMode vadMode(const Settings& settings);

class UtteranceSegmenter {
public:
    // Lengths are in samples.
    struct Options {
        // The lowest level that counts as speech.
        float speechThreshold = 0.015f;
        // The pause that ends an utterance.
        int trailingSilence = 11'200;
        // Utterances with less speech are dropped.
        int minimumSpeech = 4'800;
        // Longer utterances are cut.
        int maximumLength = 240'000;
        // The sound to keep from before the speech.
        int preRoll = 4'800;
        VADMode vadMode = VADMode::adaptive;
    };

    explicit UtteranceSegmenter(Options options) : m_options(options) {}

    // Takes the next piece of sound. Returns an utterance when one has ended.
    std::optional<Samples> append(const Samples& samples);
    // Drops the unfinished utterance.
    void reset();

    bool isInSpeech() const { return m_isInSpeech; }
    // A pause after enough speech, which is usually the end. `current` is the utterance so far.
    bool isPausing() const { return m_silentSamples >= 6'400 && m_speechSamples >= m_options.minimumSpeech; }
    const Samples& current() const { return m_current; }
    void setSpeechThreshold(float threshold) { m_options.speechThreshold = threshold; }
    void setMinimumSpeech(int samples) { m_options.minimumSpeech = samples; }

private:
    bool isSpeech(const Samples& samples);

    Options m_options;
    AdaptiveVoiceDetector m_detector;
    // The latest sound while nobody speaks.
    Samples m_lead;
    Samples m_current;
    int m_speechSamples = 0;
    int m_silentSamples = 0;
    bool m_isInSpeech = false;
};

} // namespace orvane
