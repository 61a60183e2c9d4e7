// A connection to the sound server (PulseAudio or PipeWire), all in the caller's thread. Calls block, but every wait is bounded,
// and a stop ends it. Without a server, isConnected() is false.
#pragma once

#include "base/Clock.h"

#include <QByteArray>

#include <pulse/pulseaudio.h>

namespace orvane {

class SoundServer {
public:
    explicit SoundServer(std::stop_token stop = {});
    ~SoundServer();

    bool isConnected() const { return pa_context_get_state(m_context) == PA_CONTEXT_READY; }
    pa_context* context() const { return m_context; }

    // False if the condition did not come true in time. Throws Cancelled after a stop.
    bool waitUntil(const std::function<bool()>& condition, Duration limit = 2s);
    // Waits for an operation to end, and cancels it when it takes too long.
    bool finish(pa_operation* operation, Duration limit = 2s);

    struct Defaults {
        // Empty where there is none.
        QByteArray output, input;
        bool isPipeWire = false;
        bool operator==(const Defaults&) const = default;
    };
    Defaults defaults();

private:
    std::stop_token m_stop;
    pa_mainloop* m_loop;
    pa_context* m_context;
    std::optional<std::stop_callback<std::function<void()>>> m_wakeUp;
};

} // namespace orvane
