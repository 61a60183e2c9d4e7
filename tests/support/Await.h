// Runs the event loop until a task has ended or something holds, and moves a ManualClock on the way.
#pragma once

#include "base/Clock.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QThread>
#include <QTimer>

namespace orvane {

// Gives events their turns until the condition holds; false when it does not within the (real) limit. That only ends
// what is broken: on a busy computer much takes ten times as long. It rests in between: a test that waits takes nothing
// from the others.
template <class Condition>
bool runUntil(Condition condition, std::chrono::milliseconds limit = 2min) {
    QDeadlineTimer deadline(limit);
    bool hasEvents = QCoreApplication::instance();
    // Not all that is waited for comes with an event.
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

// What must not change is watched for a while. This fails only when it does change, however busy the computer is.
template <class Condition>
bool stays(Condition condition, std::chrono::milliseconds howLong) {
    return !runUntil([&] { return !condition(); }, howLong);
}

// Everything that is ready to run, runs.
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

// The task's result, or what it threw. `whileWaiting` is called whenever nothing is left to do: move a clock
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

// The same, and the clock jumps to its next timer.
template <class T>
T await(Task<T> task, ManualClock& clock) {
    return await(std::move(task), [&clock] {
        if (auto next = clock.nextTimer()) clock.advance(*next);
    });
}

} // namespace orvane
