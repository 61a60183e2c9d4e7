#include "inference/GPUGate.h"

namespace orvane {

Task<> GPUGate::enter(std::stop_token stop) {
    throwIfStopped(stop);
    if (!m_busy) {
        setBusy(true);
        co_return;
    }
    Completion<> turn;
    m_line.push_back(turn);
    co_await outcome(turn, stop);
}

void GPUGate::leave() {
    // Hand the turn on directly, so that no newcomer gets in between. Work that has left the line is skipped.
    while (!m_line.empty()) {
        auto next = m_line.front();
        m_line.pop_front();
        if (next.finish()) return;
    }
    setBusy(false);
    for (auto& waiting : std::exchange(m_waitingForIdle, {})) waiting.finish();
}

Task<> GPUGate::idle(std::stop_token stop) {
    while (m_busy) {
        Completion<> free;
        m_waitingForIdle.push_back(free);
        co_await outcome(free, stop);
    }
}

void GPUGate::setBusy(bool busy) {
    m_busy = busy;
    s_anyBusy.store(busy, std::memory_order_relaxed);
}

} // namespace orvane
