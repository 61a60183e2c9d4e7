// Runs the event loop until a task has ended or a condition holds, and can move a ManualClock meanwhile.
#pragma once

#include "base/Clock.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QThread>
#include <QTimer>

namespace orvane {

// Processes events until the condition holds. False after the (real) time limit, which only ends broken tests: a busy
// computer can be ten times slower. Rests between events, to leave the processor to other tests.
template <class Condition>
bool runUntil(Condition condition, std::chrono::milliseconds limit = 2min) {
    QDeadlineTimer deadline(limit);
    bool hasEvents = QCoreApplication::instance();
    // Some conditions change without an event.
    QTimer lookAgain;
    if (hasEvents) lookAgain.start(5ms);
    while (!condition()) {
        if (deadline.hasExpired()) return false;
        if (hasEvents) {
            QCoreApplication::processEvents(QEventLoop::AllEvents | QEventLoop::WaitForMoreEvents);
        } else {
            QThread::msleep(5);
        }
    }
    return true;
}

// Checks for a while that the condition holds. Fails only when it really changes, however busy the computer is.
template <class Condition>
bool stays(Condition condition, std::chrono::milliseconds howLong) {
    return !runUntil([&] { return !condition(); }, howLong);
}

// Runs everything that is ready.
inline void settle() {
    for (int turn = 0; turn < 20; ++turn) QCoreApplication::processEvents();
}

template <class T>
Task<> keepOutcome(Task<T> task, Completion<T> ended, std::shared_ptr<bool> done) {
    try {
        if constexpr (std::is_void_v<T>) {
            co_await task;
            ended.finish();
        } else {
            ended.finish(co_await task);
        }
    } catch (...) {
        ended.fail(std::current_exception());
    }
    *done = true;
}

// Returns the task's result, or throws its exception. Calls `whileWaiting` whenever nothing is left to do: move a clock
// there.
template <class T>
T await(Task<T> task, std::function<void()> whileWaiting = {}) {
    Completion<T> ended;
    auto done = std::make_shared<bool>(false);
    spawn(keepOutcome(std::move(task), ended, done), "await");
    bool inTime = runUntil([&] {
        if (whileWaiting) settle();
        if (whileWaiting && !*done) whileWaiting();
        return *done;
    });
    if (!inTime) throw Error("the awaited task did not end");
    return ended.await_resume();
}

// The same, but the clock jumps to its next timer.
template <class T>
T await(Task<T> task, ManualClock& clock) {
    return await(std::move(task), [&clock] {
        if (auto next = clock.nextTimer()) clock.advance(*next);
    });
}

} // namespace orvane
