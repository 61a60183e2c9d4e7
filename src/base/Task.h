// A coroutine on the main thread, for work that waits. Work that computes or blocks goes to a Worker.
//
//     Task<QString> greeting(Clock& clock, std::stop_token stop) {
//         co_await clock.sleep(1s, stop);
//         co_return "Good morning";
//     }
//
// Six habits keep coroutines safe with this compiler:
// - Take parameters by value, or references to services that outlive the task.
// - Write no capturing lambda that is itself a coroutine.
// - Put no co_await inside a conditional expression, a braced list or a condition with temporaries.
// - Name a lambda that captures by value, and {.options = …}, in a statement before the co_await that uses them.
//   Otherwise their content is destroyed twice.
// - After an await, touch no member unless its owner surely lives.
// - `co_return` a copy of a member, because `co_return` empties the member itself.
#pragma once

#include "base/Completion.h"
#include "base/Error.h"

#include <QCoro/QCoroTask>

#include <stop_token>

namespace orvane {

template <class T = void>
using Task = QCoro::Task<T>;

// Loops call this before each act that cannot be undone.
inline void throwIfStopped(const std::stop_token& stop) {
    if (stop.stop_requested()) throw Cancelled();
}

// Stops when either of two others does.
class EitherStop {
public:
    EitherStop(std::stop_token first, std::stop_token second)
        : m_first(std::move(first), Pass{&m_source}), m_second(std::move(second), Pass{&m_source}) {}

    std::stop_token token() const { return m_source.get_token(); }

private:
    struct Pass {
        std::stop_source* to;
        void operator()() const { to->request_stop(); }
    };
    std::stop_source m_source;
    std::stop_callback<Pass> m_first, m_second;
};

// Runs a task on its own. Its errors go to the log under the given name; a stop does not.
void spawn(Task<> task, const char* name);

// Continues in the next turn of the event loop.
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
