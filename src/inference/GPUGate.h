// Lets one piece of model work at a time use the machine, in order of arrival. Main thread, except for `isAnyBusy`.
//
//     auto reply = [this, request] { return write(request); };
//     QString text = co_await gate.locked(stop, reply);
#pragma once

#include "base/Task.h"

#include <atomic>
#include <deque>

namespace orvane {

class GPUGate {
public:
    // Runs `work`, which returns a Task, once all earlier work has ended. A stop while it waits throws Cancelled; later
    // the work itself must notice the stop.
    template <class Work, class T = typename std::invoke_result_t<Work>::value_type>
    Task<T> locked(std::stop_token stop, Work work) {
        co_await enter(stop);
        struct Leave {
            GPUGate& gate;
            ~Leave() { gate.leave(); }
        } leave{*this};
        if constexpr (std::is_void_v<T>) {
            co_await work();
        } else {
            co_return co_await work();
        }
    }

    bool isBusy() const { return m_busy; }
    // Returns once no work runs or waits.
    Task<> idle(std::stop_token stop);

    // Whether any model works. The orb then draws fewer frames.
    static bool isAnyBusy() { return s_anyBusy.load(std::memory_order_relaxed); }

private:
    Task<> enter(std::stop_token stop);
    void leave();
    void setBusy(bool busy);

    bool m_busy = false;
    std::deque<Completion<>> m_line;
    std::vector<Completion<>> m_waitingForIdle;
    static inline std::atomic<bool> s_anyBusy = false;
};

} // namespace orvane
