// Detects when the main thread stalls, which freezes the overlay and the response to gestures.
#pragma once

#include "phantom/PhantomTelemetry.h"

#include <thread>

namespace orvane {

class PhantomHangWatchdog {
public:
    struct Times {
        // A longer delay counts as a stall.
        Duration threshold = 250ms;
        Duration pingInterval = 100ms;
    };

    explicit PhantomHangWatchdog(PhantomTelemetry& telemetry) : PhantomHangWatchdog(telemetry, Times()) {}
    PhantomHangWatchdog(PhantomTelemetry& telemetry, Times times);
    ~PhantomHangWatchdog();

    // Main thread. Repeated calls are harmless.
    void start();
    void stop();

private:
    struct Ping;
    static void watch(std::stop_token stop, std::shared_ptr<Ping> ping, Duration interval);

    const Times m_times;
    std::shared_ptr<Ping> m_ping;
    std::jthread m_thread;
};

} // namespace orvane
