// Lets one piece of model work at a time use the machine, in the order in which they came. Main thread, but for
// `isAnyBusy`.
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
    // `work` returns a Task, and runs once all that came before has ended. A stop in the line leaves it with
    // Cancelled; later it is for the work to notice.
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
    // Returns when nobody works or waits.
    Task<> idle(std::stop_token stop);

    // Whether any model works. The orb asks before each picture and then draws fewer.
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
