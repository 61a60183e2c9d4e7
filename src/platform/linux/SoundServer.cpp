/*
 * Drives a PulseAudio main loop by hand: replies and state changes arrive only while waitUntil()
 * turns it. The constructor connects and waits until the context is ready or has failed; finish()
 * waits for a single operation, and defaults() builds on it. A stop wakes the loop from whichever
 * thread requests it, and waitUntil() then throws.
 */
#include "platform/linux/SoundServer.h"

#include <QDeadlineTimer>

namespace orvane {

SoundServer::SoundServer(std::stop_token stop)
    : m_stop(stop),
      m_loop(pa_mainloop_new()),
      m_context(pa_context_new(pa_mainloop_get_api(m_loop), "Orvane")) {
    m_wakeUp.emplace(stop, [loop = m_loop] { pa_mainloop_wakeup(loop); });
    if (pa_context_connect(m_context, nullptr, PA_CONTEXT_NOAUTOSPAWN, nullptr) < 0) return;
    try {
        waitUntil([this] { return isConnected() || !PA_CONTEXT_IS_GOOD(pa_context_get_state(m_context)); });
    } catch (const Cancelled&) {
        // The next wait throws it again.
    }
}

SoundServer::~SoundServer() {
    // Goes first: it waits for a callback running in another thread, so none can wake the loop
    // once it is freed.
    m_wakeUp.reset();
    pa_context_disconnect(m_context);
    pa_context_unref(m_context);
    pa_mainloop_free(m_loop);
}

bool SoundServer::waitUntil(const std::function<bool()>& condition, Duration limit) {
    using namespace std::chrono;
    QDeadlineTimer patience(duration_cast<milliseconds>(limit));
    // Checked before the time, so a condition that already holds succeeds even with no time left.
    while (!condition()) {
        throwIfStopped(m_stop);
        // In microseconds: an int holds about half an hour.
        int wait = int(std::min<qint64>(patience.remainingTime(), 60'000)) * 1000;
        if (patience.hasExpired() || pa_mainloop_prepare(m_loop, wait) < 0 || pa_mainloop_poll(m_loop) < 0
            || pa_mainloop_dispatch(m_loop) < 0)
            return false;
    }
    return true;
}

bool SoundServer::finish(pa_operation* operation, Duration limit) {
    if (!operation) return false;
    // Also runs when waitUntil() throws. Cancelling keeps a late reply from being written to the
    // caller's variables, such as `defaults` below, after they are gone.
    struct Release {
        pa_operation* operation;
        ~Release() {
            if (pa_operation_get_state(operation) == PA_OPERATION_RUNNING) pa_operation_cancel(operation);
            pa_operation_unref(operation);
        }
    } release{operation};
    return waitUntil([&] { return pa_operation_get_state(operation) != PA_OPERATION_RUNNING; }, limit);
}

SoundServer::Defaults SoundServer::defaults() {
    Defaults defaults;
    finish(pa_context_get_server_info(
        m_context,
        [](pa_context*, const pa_server_info* info, void* result) {
            // Null if the request failed; the fields then stay empty.
            if (!info) return;
            auto& defaults = *static_cast<Defaults*>(result);
            defaults = {info->default_sink_name, info->default_source_name,
                        QByteArray(info->server_name).contains("PipeWire")};
        },
        &defaults));
    // The server's placeholder while no output is connected.
    if (defaults.output == "auto_null") defaults.output.clear();
    return defaults;
}

} // namespace orvane
