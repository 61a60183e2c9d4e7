// All time comes from the Clock that is passed in; tests move a ManualClock and never sleep.
#pragma once

#include "base/Subscription.h"
#include "base/Task.h"

#include <QDateTime>
#include <QTimeZone>

#include <chrono>
#include <map>

namespace orvane {

using namespace std::chrono_literals;
using Duration = std::chrono::nanoseconds;

constexpr double seconds(Duration duration) { return std::chrono::duration<double>(duration).count(); }

class Clock {
public:
    virtual ~Clock() = default;

    // The wall clock, in UTC. People set it, so it may jump.
    virtual QDateTime now() const = 0;
    // The wall clock as the person reads it.
    virtual QDateTime localNow() const = 0;
    // Counts evenly from an arbitrary start, also while the machine sleeps. For measuring.
    virtual Duration steady() const = 0;
    // Calls the function on the main thread once the time has passed, unless the subscription ends first.
    virtual Subscription after(Duration delay, std::function<void()> function) = 0;

    Task<> sleep(Duration duration, std::stop_token stop = {});
};

class SystemClock : public Clock {
public:
    QDateTime now() const override;
    QDateTime localNow() const override;
    Duration steady() const override;
    Subscription after(Duration delay, std::function<void()> function) override;
};

// Stands still until a test moves it.
class ManualClock : public Clock {
public:
    explicit ManualClock(QDateTime start = QDateTime(QDate(2026, 3, 2), QTime(9, 0), Qt::UTC),
                         QTimeZone zone = QTimeZone::utc());

    QDateTime now() const override { return m_now; }
    QDateTime localNow() const override { return m_now.toTimeZone(m_zone); }
    Duration steady() const override { return m_steady; }
    Subscription after(Duration delay, std::function<void()> function) override;

    // Moves both clocks and runs the timers that come due, each at its own time.
    void advance(Duration duration);
    // Sets the wall clock alone, as a person does.
    void setNow(QDateTime now) { m_now = now.toUTC(); }
    void setZone(QTimeZone zone) { m_zone = zone; }
    // When the next timer is due, counted from now; nothing when none waits.
    std::optional<Duration> nextTimer() const;

private:
    void moveTo(Duration steady);

    QDateTime m_now;
    QTimeZone m_zone;
    Duration m_steady{0};
    struct Timers {
        std::map<std::pair<Duration, int>, std::function<void()>> byDue;
        int next = 0;
    };
    std::shared_ptr<Timers> m_timers = std::make_shared<Timers>();
};

} // namespace orvane
