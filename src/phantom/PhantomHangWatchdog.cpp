/*
 * Measures how long the main thread takes to answer. A thread of its own queues a ping with the
 * time of sending, and arrived() compares that with the time when the main thread runs it. A stall
 * is therefore reported only once it is over.
 */
#include "phantom/PhantomHangWatchdog.h"

#include "foundation/OrvaneLog.h"

#include <QCoreApplication>

#include <condition_variable>

namespace orvane {

using Steady = std::chrono::steady_clock;

// Shared with calls in the main thread's queue, which may outlive the watchdog.
struct PhantomHangWatchdog::Ping {
    std::mutex mutex;
    // The plain condition_variable cannot wait with a stop token.
    std::condition_variable_any wake;
    // Only one ping waits at a time, so that one long stall counts once.
    bool isPending = false;
    // Null once the watchdog is gone. Main thread.
    PhantomTelemetry* telemetry;
    Duration threshold;

    void arrived(Steady::time_point sent) {
        {
            std::lock_guard lock(mutex);
            isPending = false;
        }
        auto delay = Steady::now() - sent;
        if (!telemetry || delay < threshold) return;
        telemetry->increment(PhantomTelemetry::Counter::mainThreadHangs);
        OrvaneLog::phantom.warning(
            "[Phantom] Main-thread hang: " + QString::number(seconds(delay) * 1000, 'f', 0) + " ms");
    }
};

PhantomHangWatchdog::PhantomHangWatchdog(PhantomTelemetry& telemetry, Times times)
    : m_times(times), m_ping(std::make_shared<Ping>()) {
    m_ping->telemetry = &telemetry;
    m_ping->threshold = times.threshold;
}

PhantomHangWatchdog::~PhantomHangWatchdog() {
    stop();
    // A ping still in the main thread's queue now finds null instead of a dangling pointer.
    m_ping->telemetry = nullptr;
}

void PhantomHangWatchdog::start() {
    if (m_thread.joinable()) return;
    m_thread = std::jthread(watch, m_ping, m_times.pingInterval);
}

void PhantomHangWatchdog::stop() {
    // Assigning an empty thread requests a stop, which wakes the wait at once, and then joins.
    if (m_thread.joinable()) m_thread = std::jthread();
}

void PhantomHangWatchdog::watch(std::stop_token stop, std::shared_ptr<Ping> ping, Duration interval) {
    std::unique_lock lock(ping->mutex);
    while (!ping->wake.wait_for(lock, stop, interval, [&] { return stop.stop_requested(); })) {
        if (stop.stop_requested()) return;
        // During a stall of one second the first ping stays pending and the later rounds send
        // nothing.
        if (std::exchange(ping->isPending, true)) continue;
        QMetaObject::invokeMethod(
            QCoreApplication::instance(), [ping, sent = Steady::now()] { ping->arrived(sent); },
            Qt::QueuedConnection);
    }
}

} // namespace orvane
