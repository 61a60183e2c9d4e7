// Counts running work, so that a caller can wait until none is left.
//
//     auto running = activity.begin();            // until the subscription ends
//     bool idle = co_await activity.waitUntilIdle(clock, 15s);
#pragma once

#include "base/Clock.h"
#include "base/Signal.h"

namespace orvane {

// Copies share one count, which may outlive the original.
class Activity {
public:
    Subscription begin() const {
        ++m_state->count;
        return Subscription([state = m_state] {
            if (--state->count == 0) state->idle.send();
        });
    }
    bool isIdle() const { return m_state->count == 0; }

    // False when work still runs after the limit. Stops nothing.
    Task<bool> waitUntilIdle(Clock& clock, Duration limit) const {
        if (isIdle()) co_return true;
        Completion<bool> decided;
        auto idle = m_state->idle.connect([decided] { decided.finish(true); });
        auto late = clock.after(limit, [decided] { decided.finish(false); });
        co_return co_await outcome(decided);
    }

private:
    struct State {
        int count = 0;
        Signal<> idle;
    };
    std::shared_ptr<State> m_state = std::make_shared<State>();
};

} // namespace orvane
