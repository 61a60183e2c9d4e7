// A named serial queue off the main thread, for work that computes or blocks: SQLite, hashing, the model.
//
//     Worker worker("memory");
//     auto count = [database] { return database->rows(); };
//     int rows = co_await worker.run(count);
#pragma once

#include "base/Task.h"

#include <condition_variable>
#include <deque>
#include <functional>
#include <thread>

namespace orvane {

class Worker {
public:
    explicit Worker(const char* name);
    // Finishes the queued work first.
    ~Worker();

    // Runs the function after all that was queued before it, and returns its result or throws its error. A stop before
    // its turn cancels the function; a later one only frees the caller.
    template <class Function>
    auto run(Function function, std::stop_token stop = {}) -> Task<std::invoke_result_t<Function>> {
        using Result = std::invoke_result_t<Function>;
        Completion<Result> completion;
        post([completion, function = std::move(function), stop]() mutable {
            if (stop.stop_requested()) return;
            try {
                if constexpr (std::is_void_v<Result>) {
                    function();
                    completion.finish();
                } else {
                    completion.finish(function());
                }
            } catch (...) {
                completion.fail(std::current_exception());
            }
        });
        return outcome(completion, stop);
    }

    // Queues the function and forgets it. It must not throw.
    void post(std::function<void()> function);

    // Blocks until everything queued so far has run. Not from the worker itself.
    void drain();

    bool isCurrent() const { return std::this_thread::get_id() == m_thread.get_id(); }

private:
    void work();

    const char* m_name;
    std::mutex m_mutex;
    std::condition_variable m_wake;
    std::deque<std::function<void()>> m_queue;
    bool m_ending = false;
    std::thread m_thread;
};

} // namespace orvane
