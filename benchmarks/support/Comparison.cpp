/*
 * Times two pieces of work by turns, prints their medians with the ratio, and remembers whether a
 * goal was missed. Plain work enters by the first row(), which chooses the number of repeats and
 * passes timed calls to rowOfTimes(); figures measured elsewhere go straight to the last row().
 * All ways end there, where m_missed is set for exitCode().
 */
#include "support/Comparison.h"

#include <algorithm>
#include <cstdio>

namespace orvane {

static Duration timeOf(const std::function<void()>& work, int repeats) {
    auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < repeats; ++i) work();
    return (std::chrono::steady_clock::now() - start) / repeats;
}

// Takes a copy, since nth_element reorders it. Needs at least one time; of an even number it gives
// the upper middle one, the 16th of 30.
static Duration median(std::vector<Duration> times) {
    std::nth_element(times.begin(), times.begin() + long(times.size() / 2), times.end());
    return times[times.size() / 2];
}

static std::string shown(Duration time) {
    char text[32];
    double us = double(time.count()) / 1000;
    std::snprintf(text, sizeof text, us < 1000 ? "%.2f us" : "%.2f ms", us < 1000 ? us : us / 1000);
    return text;
}

Comparison::Comparison(QString title) {
    std::printf("%s\n%-52s %12s %12s %8s\n", qPrintable(title), "", "ours", "reference", "ratio");
}

// Aims at 2 ms for each measurement: work of 5 us is repeated 400 times, work of 2 ms or more runs
// once. The reference gets the same number of repeats.
Duration Comparison::row(const QString& name, const std::function<void()>& ours,
                         const std::function<void()>& reference, Goal goal, int rounds) {
    // Short work is repeated, so that the clock's own cost does not count.
    int repeats =
        int(std::clamp<long long>(2'000'000 / std::max<long long>(timeOf(ours, 1).count(), 1), 1, 10'000));
    return rowOfTimes(
        name, [&] { return timeOf(ours, repeats); }, [&] { return timeOf(reference, repeats); }, goal,
        rounds);
}

Duration Comparison::rowOfTimes(const QString& name, const std::function<Duration()>& ours,
                                const std::function<Duration()>& reference, Goal goal, int rounds) {
    std::vector<Duration> ourTimes, referenceTimes;
    for (int round = 0; round < rounds; ++round) {
        ourTimes.push_back(ours());
        referenceTimes.push_back(reference());
    }
    auto time = median(ourTimes);
    row(name, time, median(referenceTimes), goal);
    return time;
}

void Comparison::row(const QString& name, Duration ours, Duration reference, Goal goal) {
    // At least 1 ns, so that a reference of zero does not divide by zero.
    double ratio = double(ours.count()) / double(std::max<long long>(reference.count(), 1));
    // Goals that are not set are skipped, and a figure exactly at its limit passes.
    bool missed = (goal.atMost && ours > *goal.atMost) || (goal.ratioAtMost && ratio > *goal.ratioAtMost)
                  || (goal.moreAtMost && ours - reference > *goal.moreAtMost);
    std::printf("%-52s %12s %12s %7.2fx%s\n", qPrintable(name), shown(ours).c_str(), shown(reference).c_str(),
                ratio, missed ? "  MISSED" : "");
    std::fflush(stdout);
    m_missed |= missed;
}

} // namespace orvane
