/*
 * Keeps the newest durations of each stage in a fixed ring, next to a set of counters, and turns
 * them into percentiles and a text report. One mutex guards both. The report takes it anew for
 * each value it reads, so its rows can come from slightly different moments while other threads
 * record.
 */
#include "phantom/PhantomTelemetry.h"

#include "foundation/OrvaneLog.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace orvane {

void PhantomTelemetry::record(Stage stage, double seconds) {
    double milliseconds = seconds * 1000;
    // A NaN in the ring would break the ordering that std::sort relies on in percentiles.
    if (!std::isfinite(milliseconds) || milliseconds < 0) return;
    std::lock_guard lock(m_mutex);
    auto& ring = m_rings[size_t(stage)];
    ring.values[ring.head] = milliseconds;
    // When the ring is full, the head points at the oldest sample, so the 513th replaces the
    // first.
    ring.head = (ring.head + 1) % ring.values.size();
    ring.count = std::min(ring.count + 1, ring.values.size());
}

void PhantomTelemetry::increment(Counter counter, quint64 by) {
    std::lock_guard lock(m_mutex);
    m_counters[size_t(counter)] += by;
}

quint64 PhantomTelemetry::value(Counter counter) const {
    std::lock_guard lock(m_mutex);
    return m_counters[size_t(counter)];
}

std::optional<PhantomTelemetry::Percentiles> PhantomTelemetry::percentiles(Stage stage) const {
    std::vector<double> samples;
    {
        // Holds the lock only for the copy, so that sorting does not delay the threads that
        // record.
        std::lock_guard lock(m_mutex);
        const auto& ring = m_rings[size_t(stage)];
        // The filled slots are the first ones until the ring is full, and all of them afterwards.
        // The copy is not in order of time, which does not matter once it is sorted.
        samples.assign(ring.values.begin(), ring.values.begin() + qsizetype(ring.count));
    }
    if (samples.empty()) return {};
    std::sort(samples.begin(), samples.end());
    // Takes the nearest sample and does not interpolate. With 10 samples, 0.95 * 9 = 8.55 rounds
    // to index 9, the largest one.
    auto at = [&](double part) { return samples[size_t(std::lround(part * double(samples.size() - 1)))]; };
    return Percentiles{.p50 = at(0.5),
                       .p95 = at(0.95),
                       .p99 = at(0.99),
                       .mean = std::accumulate(samples.begin(), samples.end(), 0.0) / double(samples.size()),
                       .max = samples.back()};
}

std::optional<double> PhantomTelemetry::observedCameraFPS() const {
    auto interval = percentiles(Stage::cameraInterval);
    if (!interval || interval->p50 <= 0) return {};
    // The median keeps a single long pause from distorting the rate. An interval of 40 ms gives 25
    // fps.
    return 1000 / interval->p50;
}

void PhantomTelemetry::resetAll() {
    std::lock_guard lock(m_mutex);
    // The old values stay in the array, but a count of zero hides them.
    for (auto& ring : m_rings) ring.count = ring.head = 0;
    m_counters.fill(0);
}

QString PhantomTelemetry::summary() const {
    // The names must follow the order of the enum, since the index is cast to a Stage. The array
    // is one shorter than the enum, so cameraInterval must stay last.
    static constexpr std::array<const char*, stageCount - 1> stages{
        "Camera delivery", "Vision perform", "Landmark ingest", "Gesture classify",
        "Filter + lead",   "Event post",     "Overlay draw",    "END-TO-END (PTS→post)"};
    static constexpr std::array<const char*, counterCount> counters{
        "camera frames dropped", "renderer frames skipped",          "frames with no hand",
        "joints below floor",    "frames rejected (no palm anchor)", "joint teleports rejected",
        "main-thread hangs"};
#ifdef QT_NO_DEBUG
    QString text = "╔═ PHANTOM TELEMETRY ─ Release (-O)\n";
#else
    QString text = "╔═ PHANTOM TELEMETRY ─ Debug\n";
#endif
    auto rate = observedCameraFPS();
    text += rate ? "║ Camera: " + QString::number(*rate, 'f', 1) + " fps observed\n"
                 : "║ Camera: n/a (no frames measured)\n";
    text += "║ ── latencies (ms) ──────  p50     p95     p99     max\n";
    for (size_t stage = 0; stage < stages.size(); ++stage) {
        text += "║ " + QString(stages[stage]).leftJustified(22);
        // Takes the mutex itself. The summary must not hold it here, because std::mutex cannot be
        // locked twice by one thread.
        auto found = percentiles(Stage(stage));
        if (!found) {
            text += "    n/a     n/a     n/a     n/a\n";
            continue;
        }
        QStringList row;
        for (double value : {found->p50, found->p95, found->p99, found->max})
            row << QString::number(value, 'f', 2).rightJustified(6);
        text += " " + row.join("  ") + "\n";
    }
    text += "║ ── counters ────────────\n";
    for (size_t counter = 0; counter < counters.size(); ++counter) {
        if (auto count = value(Counter(counter)))
            text += "║ " + QString::number(count) + " " + counters[counter] + "\n";
    }
    return text + "╚" + QString("═").repeated(56);
}

void PhantomTelemetry::startPeriodicReport(Duration interval) {
    // Each firing books the next one, and m_report holds the newest booking for stopPeriodicReport
    // to end.
    m_report = m_clock.after(interval, [this, interval] {
        if (percentiles(Stage::endToEnd) || percentiles(Stage::visionPerform))
            OrvaneLog::phantom.info(summary());
        startPeriodicReport(interval);
    });
}

} // namespace orvane
