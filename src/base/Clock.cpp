/*
 * Implements waiting on two clocks: one on Qt timers that also keeps time through the computer's
 * sleep, and one that moves only when told. In both, the returned subscription owns the timer, and
 * sleep() is built on after() alone, so it works with either.
 */
#include "base/Clock.h"

#include <QTimer>

#include <ctime>

namespace orvane {

Task<> Clock::sleep(Duration duration, std::stop_token stop) {
    throwIfStopped(stop);
    Completion<> over;
    auto timer = after(duration, [over] { over.finish(); });
    co_await outcome(over, stop);
}

QDateTime SystemClock::now() const { return QDateTime::currentDateTimeUtc(); }

QDateTime SystemClock::localNow() const { return QDateTime::currentDateTime(); }

Duration SystemClock::steady() const {
    timespec time{};
    // CLOCK_BOOTTIME includes the time spent suspended, which CLOCK_MONOTONIC leaves out on Linux.
    clock_gettime(CLOCK_BOOTTIME, &time);
    return std::chrono::seconds(time.tv_sec) + Duration(time.tv_nsec);
}

Subscription SystemClock::after(Duration delay, std::function<void()> function) {
    auto timer = std::make_shared<QTimer>();
    timer->setSingleShot(true);
    timer->setTimerType(delay > 2min ? Qt::VeryCoarseTimer : Qt::PreciseTimer);
    auto due = steady() + delay;
    // Qt's timers stand still while the computer sleeps, so a long one is set again every minute.
    auto start = [this, due, timer = timer.get()] {
        // Rounded up, so that 1.2 ms becomes 2 and the timer isn't set too short.
        auto left = std::chrono::ceil<std::chrono::milliseconds>(due - steady());
        timer->start(std::clamp<std::chrono::milliseconds>(left, 0ms, 1min));
    };
    QObject::connect(timer.get(), &QTimer::timeout, timer.get(),
                     [this, due, start, function = std::move(function)] {
                         // A delay of 150 seconds wakes after 60 and 120 and runs at 150. Coarse
                         // timers may fire a little early, so up to a second left counts as due.
                         if (due - steady() > 1s) return start();
                         function();
                     });
    start();
    // A timer may end its own subscription while it fires.
    return Subscription([timer]() mutable {
        timer->stop();
        QTimer::singleShot(0, [timer = std::move(timer)] {});
    });
}

ManualClock::ManualClock(QDateTime start, QTimeZone zone) : m_now(start.toUTC()), m_zone(std::move(zone)) {}

Subscription ManualClock::after(Duration delay, std::function<void()> function) {
    // The counter keeps timers with the same due time apart and runs them in the order they were
    // made.
    auto key = std::pair(m_steady + std::max(delay, Duration(0)), m_timers->next++);
    m_timers->byDue.emplace(key, std::move(function));
    // Weak, because the subscription may outlive the clock.
    return Subscription([timers = std::weak_ptr(m_timers), key] {
        if (auto alive = timers.lock()) alive->byDue.erase(key);
    });
}

std::optional<Duration> ManualClock::nextTimer() const {
    if (m_timers->byDue.empty()) return {};
    return m_timers->byDue.begin()->first.first - m_steady;
}

void ManualClock::advance(Duration duration) {
    auto end = m_steady + duration;
    // Looks up the first timer afresh each round, because a function may add or end timers; one
    // added within the span still runs.
    while (!m_timers->byDue.empty() && m_timers->byDue.begin()->first.first <= end) {
        auto first = m_timers->byDue.begin();
        auto due = first->first.first;
        auto function = std::move(first->second);
        m_timers->byDue.erase(first);
        // A function that itself advances the clock may have passed this due time, and time must
        // not run back.
        moveTo(std::max(due, m_steady));
        function();
    }
    moveTo(end);
}

void ManualClock::moveTo(Duration steady) {
    using std::chrono::floor, std::chrono::milliseconds;
    // Rounds both positions rather than the step, so that fractions add up: two moves of 0.6 ms
    // give 0 and then 1 ms.
    m_now = m_now.addMSecs((floor<milliseconds>(steady) - floor<milliseconds>(m_steady)).count());
    m_steady = steady;
}

} // namespace orvane
