// One benchmark. Each row has our figure, a reference measured in the same run, and their ratio.
//
//     Comparison bench("Reading a reply");
//     bench.row("malformed", [&] { parse(reply); }, [&] { scan(reply); }, {.atMost = 100us});
//     return bench.exitCode();
#pragma once

#include "base/Clock.h"

#include <functional>
#include <optional>

namespace orvane {

struct Goal {
    // Ours may take at most this long, and at most this many times the reference.
    std::optional<Duration> atMost;
    std::optional<double> ratioAtMost;
    // Ours may take at most this much longer than the reference.
    std::optional<Duration> moreAtMost;
};

class Comparison {
public:
    explicit Comparison(QString title);

    // Runs both by turns and compares their medians, so that a noisy machine hits both alike. Returns our median.
    Duration row(const QString& name, const std::function<void()>& ours,
                 const std::function<void()>& reference, Goal goal = {}, int rounds = 30);
    // The same for work of which only a part counts: each call gives the time of that part.
    Duration rowOfTimes(const QString& name, const std::function<Duration()>& ours,
                        const std::function<Duration()>& reference, Goal goal = {}, int rounds = 30);
    // For figures that were measured elsewhere.
    void row(const QString& name, Duration ours, Duration reference, Goal goal = {});

    // 1 when a goal was missed.
    int exitCode() const { return m_missed ? 1 : 0; }

private:
    bool m_missed = false;
};

} // namespace orvane
