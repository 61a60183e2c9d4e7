// Time that a request spends waiting for the person (an approval, a question, a chooser) does not count
// towards the time limits of its tools.
//
//     auto waiting = scope->waits.begin();      // until the subscription ends
#pragma once

#include "base/Deadline.h"

namespace orvane {

class PersonWaits : public Pauses {
public:
    explicit PersonWaits(Clock& clock) : m_clock(clock) {}

    Subscription begin();

    Duration total() const override;
    bool paused() const override { return m_open > 0; }
    Task<> resumed(std::stop_token stop) override;

private:
    Clock& m_clock;
    int m_open = 0;
    Duration m_since{0};
    Duration m_ended{0};
    std::vector<Completion<>> m_waiting;
};

} // namespace orvane
