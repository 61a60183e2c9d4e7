// Work that waits: a coroutine on the main thread. What must compute or block goes to a Worker instead.
//
//     Task<QString> greeting(Clock& clock, std::stop_token stop) {
//         co_await clock.sleep(1s, stop);
//         co_return "Good morning";
//     }
//
// Five habits keep coroutines safe with this compiler: take parameters by value (or references to services
// that outlive the task); write no capturing lambda that is itself a coroutine; put no co_await inside a
// conditional expression or a condition with temporaries, and no lambda with captures or braced value into what is
// awaited, but name it first (tests/awaits watches over that); touch no member after an await
// without knowing that its owner still lives; `co_return` a copy of a member, for it empties what it names.
#pragma once

#include "base/Completion.h"
#include "base/Error.h"

#include <QCoro/QCoroTask>

#include <stop_token>

namespace orvane {

template <class T = void>
using Task = QCoro::Task<T>;

// Every loop asks this before an act that cannot be taken back.
inline void throwIfStopped(const std::stop_token& stop) {
    if (stop.stop_requested()) throw Cancelled();
}

// Lets a task run on by itself. What it throws goes to the log under the given name; a stop does not.
void spawn(Task<> task, const char* name);

// Goes on with the next turn of the event loop.
Task<> nextTurn();

// Waits for a completion; ends with Cancelled when `stop` comes first.
template <class T>
Task<T> outcome(Completion<T> completion, std::stop_token stop = {}) {
    std::stop_callback onStop(stop, [&completion] { completion.fail(std::make_exception_ptr(Cancelled())); });
    if constexpr (std::is_void_v<T>) {
        co_await completion;
    } else {
        co_return co_await completion;
    }
}

} // namespace orvane
