/*
 * Counts the open waits and adds up time only when the last one ends: waits from 0 to 10 s and
 * from 5 to 15 s make 15 s.
 */
#include "request/PersonWaits.h"

namespace orvane {

Subscription PersonWaits::begin() {
    if (m_state->open++ == 0) m_state->since = m_state->clock.steady();
    return Subscription([state = m_state] {
        if (--state->open > 0) return;
        state->ended += state->clock.steady() - state->since;
        state->resumed.send();
    });
}

Duration PersonWaits::total() const {
    return m_state->ended + (paused() ? m_state->clock.steady() - m_state->since : Duration(0));
}

Task<> PersonWaits::resumed(std::stop_token stop) {
    // With no wait open, the signal might never come.
    if (!paused()) co_return;
    Completion<> over;
    auto listening = m_state->resumed.connect([over] { over.finish(); });
    co_await outcome(over, stop);
}

} // namespace orvane
