// Reads text aloud. Main thread.
//
//     co_await speech.say({.text = "Good morning.", .voice = voice.id}, stop);      // until it was heard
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
        // 1 for a plain voice, 2 and 3 for those that sound more like people.
        int quality = 1;
        bool operator==(const Voice&) const = default;
    };
    struct Utterance {
        QString text;
        // Of a voice in the list, or a language code: then the usual one for it.
        QString voice;
        // 0.5 is a voice's usual speed, 0 and 1 are the slowest and the fastest; 1.0 is its usual pitch.
        float rate = 0.5f;
        float pitch = 1.0f;
        bool operator==(const Utterance&) const = default;
    };

    virtual ~SpeechOutput() = default;

    // Those of all languages, in a stable order. Empty where nothing can speak.
    virtual Task<std::vector<Voice>> voices() = 0;
    // Returns once the last of it was heard. A stop silences it at once and ends it with Cancelled. Throws an Error when
    // nothing can speak.
    virtual Task<> say(Utterance utterance, std::stop_token stop) = 0;
};

} // namespace orvane
