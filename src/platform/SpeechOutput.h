// Reads text aloud. Main thread.
//
//     co_await speech.say({.text = "Good morning.", .voice = voice.id}, stop);      // returns once it was heard
#pragma once

#include "base/Clock.h"

#include <vector>

namespace orvane {

class SpeechOutput {
public:
    struct Voice {
        QString id;
        QString name;
        // "en-US", "vi-VN"
        QString language;
        // 1 for a plain voice, 2 and 3 for more natural ones.
        int quality = 1;
        bool operator==(const Voice&) const = default;
    };
    struct Utterance {
        QString text;
        // The id of a Voice, or a language code for the default voice of that language.
        QString voice;
        // Rate: 0 is the slowest, 0.5 the voice's usual speed, 1 the fastest. Pitch: 1.0 is the usual one.
        float rate = 0.5f;
        float pitch = 1.0f;
        bool operator==(const Utterance&) const = default;
    };

    virtual ~SpeechOutput() = default;

    // The voices of all languages, in a stable order. Empty where there is no speech output.
    virtual Task<std::vector<Voice>> voices() = 0;
    // Returns once the whole text was heard. A stop silences it at once and ends it with Cancelled. Throws an Error when
    // there is no speech output.
    virtual Task<> say(Utterance utterance, std::stop_token stop) = 0;
};

} // namespace orvane
