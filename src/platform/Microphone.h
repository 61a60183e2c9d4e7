// What the person says, as 16 kHz mono samples between -1 and 1. Main thread, but for the samples themselves.
//
//     co_await microphone.start({.voiceProcessing = true}, [](const Samples& samples) { … });
#pragma once

#include "base/Signal.h"
#include "base/Task.h"

#include <vector>

namespace orvane {

using Samples = std::vector<float>;
constexpr int samplesPerSecond = 16'000;

class Microphone {
public:
    struct Options {
        // Takes out of the sound what this computer plays itself, and noise.
        bool voiceProcessing = false;
    };
    // Called on the sound service's own thread about every 40 ms, never with nothing. It must not wait for anybody.
    using Listener = std::function<void(const Samples& samples)>;

    virtual ~Microphone() = default;

    // Whether there is one at all. Listens to nothing.
    virtual Task<bool> exists() = 0;
    // The code of an Error that says nothing about the next try: the sound service took too long.
    static constexpr int tooSlow = 1;
    // Listens from now on, in place of what ran before. Throws an Error when there is no microphone, or when it does not
    // start like this.
    virtual Task<> start(Options options, Listener listener) = 0;
    // The listener is not called any more once this has returned.
    virtual void stop() = 0;

    // Another microphone or output has come into use, or the one in use has gone: what runs may hear nothing.
    Signal<> configurationChanged;
};

} // namespace orvane
