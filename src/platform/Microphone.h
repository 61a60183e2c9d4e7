// The sound of the microphone, as 16 kHz mono samples between -1 and 1. Main thread, except for the samples themselves.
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
        // Removes noise, and the sound that this computer plays itself.
        bool voiceProcessing = false;
    };
    // Called on the sound service's own thread about every 40 ms, never with an empty list. It must not block.
    using Listener = std::function<void(const Samples& samples)>;

    virtual ~Microphone() = default;

    // Whether there is a microphone. Does not listen.
    virtual Task<bool> exists() = 0;
    // The code of the Error when the sound service took too long: the next try may succeed.
    static constexpr int tooSlow = 1;
    // Starts listening, and replaces a running listener. Throws an Error when there is no microphone or it does not start
    // with these options.
    virtual Task<> start(Options options, Listener listener) = 0;
    // The listener is not called after this returns.
    virtual void stop() = 0;

    // The microphone or output in use was changed or removed: a running listener may hear nothing.
    Signal<> configurationChanged;
};

} // namespace orvane
