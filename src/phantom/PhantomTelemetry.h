// Measures each step from the camera to the pointer, and counts what went wrong. Any thread. Recording costs next to
// nothing.
//
//     telemetry.measure(Stage::filterUpdate, [&] { … });
//     telemetry.increment(Counter::framesWithNoHand);
//     log(telemetry.summary());
#pragma once

#include "base/Clock.h"

#include <array>
#include <mutex>

namespace orvane {

class PhantomTelemetry {
public:
    enum class Stage {
        cameraDelivery,
        visionPerform,
        landmarkIngest,
        gestureClassify,
        filterUpdate,
        eventPost,
        overlayDraw,
        // Since the camera took the picture.
        endToEnd,
        // The time between two pictures. It has no row of its own, but gives the camera's rate.
        cameraInterval,
    };
    static constexpr size_t stageCount = 9;

    enum class Counter {
        cameraFramesDropped,
        rendererFramesSkipped,
        framesWithNoHand,
        jointsBelowFloor,
        framesRejectedNoPalmAnchor,
        jointTeleportsRejected,
        mainThreadHangs,
    };
    static constexpr size_t counterCount = 7;

    // In milliseconds, of the last 512 samples.
    struct Percentiles {
        double p50, p95, p99, mean, max;
    };

    explicit PhantomTelemetry(Clock& clock) : m_clock(clock) {}

    // Drops invalid times.
    void record(Stage stage, double seconds);
    template <class Body>
    auto measure(Stage stage, Body body) {
        Stopwatch watch{*this, stage, m_clock.steady()};
        return body();
    }
    void increment(Counter counter, quint64 by = 1);

    quint64 value(Counter counter) const;
    std::optional<Percentiles> percentiles(Stage stage) const;
    std::optional<double> observedCameraFPS() const;
    // For the log and for reports of problems.
    QString summary() const;
    void resetAll();

    // Logs the summary regularly while pictures come. Main thread.
    void startPeriodicReport(Duration interval);
    void stopPeriodicReport() { m_report.end(); }

private:
    struct Ring {
        std::array<double, 512> values{};
        size_t count = 0;
        size_t head = 0;
    };
    struct Stopwatch {
        PhantomTelemetry& telemetry;
        Stage stage;
        Duration start;
        ~Stopwatch() { telemetry.record(stage, seconds(telemetry.m_clock.steady() - start)); }
    };

    Clock& m_clock;
    mutable std::mutex m_mutex;
    std::array<Ring, stageCount> m_rings;
    std::array<quint64, counterCount> m_counters{};
    Subscription m_report;
};

} // namespace orvane
