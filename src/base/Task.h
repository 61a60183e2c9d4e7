// Work that waits: a coroutine on the main thread. What must compute or block goes to a Worker instead.
//
//     Task<QString> greeting(Clock& clock, std::stop_token stop) {
//         co_await clock.sleep(1s, stop);
//         co_return "Good morning";
//     }
//
// Six habits keep coroutines safe with this compiler: take parameters by value (or references to services that
// outlive the task); write no capturing lambda that is itself a coroutine; put no co_await inside a conditional
// expression, a braced list or a condition with temporaries; name a lambda that captures by value, and
// {.options = …}, in a statement before the co_await that uses them (what they hold is destroyed twice
// otherwise); touch no member after an await without knowing that its owner still lives; `co_return` a copy of
// a member, for it empties what it names.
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
