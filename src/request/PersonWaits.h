// Time that a request spends waiting for the person (an approval, a question, a chooser), or for a model that still loads
// or reads, does not count towards the time limits of its steps and tools.
//
//     auto waiting = scope->waits.begin();      // until the subscription ends
#pragma once

#include "base/Deadline.h"
#include "base/Signal.h"

namespace orvane {

class PersonWaits : public Pauses {
public:
    explicit PersonWaits(Clock& clock) : m_state(std::make_shared<State>(clock)) {}

    // Waits may overlap. Overlapping time counts once.
    Subscription begin();

    Duration total() const override;
    bool paused() const override { return m_state->open > 0; }
    Task<> resumed(std::stop_token stop) override;

private:
    // Shared with the open waits, which may outlive the request.
    struct State {
        explicit State(Clock& clock) : clock(clock) {}
        Clock& clock;
        int open = 0;
        Duration since{0};
        Duration ended{0};
        Signal<> resumed;
    };
    std::shared_ptr<State> m_state;
};

} // namespace orvane
