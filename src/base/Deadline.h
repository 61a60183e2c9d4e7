// Limits the time of work: returns its result if it comes in time, else throws DeadlineExceeded without waiting for the
// work to end. Late work is stopped through its token, and its result is dropped.
//
//     auto work = [this](std::stop_token stop) { return ask(stop); };
//     auto reply = co_await Deadline::run(clock, 30s, stop, work);
#pragma once

#include "base/Clock.h"

namespace orvane {

// Callers recognise a time-out by this type.
class DeadlineExceeded : public Error {
public:
    DeadlineExceeded() : Error("deadline", 0, "the time limit was exceeded") {}
};

// Counts time that does not belong to the work, such as waiting for a person. The limit does not run while `paused()`.
class Pauses {
public:
    virtual ~Pauses() = default;
    virtual Duration total() const = 0;
    virtual bool paused() const = 0;
    virtual Task<> resumed(std::stop_token stop) = 0;
};

namespace Deadline {

template <class T>
Task<> settle(Task<T> work, Completion<T> race) {
    try {
        if constexpr (std::is_void_v<T>) {
            co_await work;
            race.finish();
        } else {
            race.finish(co_await work);
        }
    } catch (...) {
        race.fail(std::current_exception());
    }
}

// Ends when the limit has passed, pauses left out.
Task<> expire(Clock& clock, Duration limit, Pauses* pauses, std::stop_token stop);

// Stops late work before its caller hears of it, so that the work does nothing in between.
template <class T>
Task<> failWhenExpired(Clock& clock, Duration limit, Pauses* pauses, std::stop_token stop,
                       std::stop_source work, Completion<T> race) {
    try {
        co_await expire(clock, limit, pauses, stop);
    } catch (const Cancelled&) {
        co_return;
    }
    if (race.fail(std::make_exception_ptr(DeadlineExceeded()))) work.request_stop();
}

// `work` is called with a stop token and returns a Task. A limit of zero or less never starts it. When `stop`
// comes first the call ends with Cancelled.
template <class Work, class WorkTask = std::invoke_result_t<Work, std::stop_token>,
          class T = typename WorkTask::value_type>
Task<T> run(Clock& clock, Duration limit, std::stop_token stop, Work work, Pauses* pauses = nullptr) {
    throwIfStopped(stop);
    if (limit <= Duration(0)) throw DeadlineExceeded();
    struct StopOnExit {
        std::stop_source source;
        ~StopOnExit() { source.request_stop(); }
    };
    StopOnExit timer, working;
    std::stop_callback passOn(stop, [&working] { working.source.request_stop(); });
    Completion<T> race;
    spawn(settle<T>(work(working.source.get_token()), race), "Deadline");
    spawn(failWhenExpired<T>(clock, limit, pauses, timer.source.get_token(), working.source, race),
          "Deadline");
    if constexpr (std::is_void_v<T>) {
        co_await outcome(race, stop);
    } else {
        co_return co_await outcome(race, stop);
    }
}

// The same for work whose failure does not matter: nothing when it failed, was late or was stopped.
template <class Work, class WorkTask = std::invoke_result_t<Work, std::stop_token>,
          class T = typename WorkTask::value_type>
Task<std::optional<T>> tryRun(Clock& clock, Duration limit, std::stop_token stop, Work work,
                              Pauses* pauses = nullptr) {
    try {
        co_return co_await run(clock, limit, stop, std::move(work), pauses);
    } catch (const std::exception&) {
        co_return std::nullopt;
    }
}

} // namespace Deadline
} // namespace orvane
