// Ends a download as soon as the assistant is sealed: the gate is asked only before the download. Main thread.
//
//     SealWatch watch(gate, clock, purpose, stop);
//     try { co_await fetch(…, watch.token()); }
//     catch (const Cancelled&) { if (!watch.hasSealed()) throw; }
#pragma once

#include "base/Clock.h"
#include "foundation/NetworkGate.h"

namespace orvane {

class SealWatch {
public:
    SealWatch(NetworkGate gate, Clock& clock, const QString& purpose, const std::stop_token& stop);
    ~SealWatch() { m_download.request_stop(); }
    SealWatch(const SealWatch&) = delete;

    // Stops when the given token does, and when the gate closes.
    std::stop_token token() const { return m_download.get_token(); }
    bool hasSealed() const { return *m_sealed; }

private:
    std::stop_source m_download;
    std::shared_ptr<bool> m_sealed = std::make_shared<bool>(false);
    std::stop_callback<std::function<void()>> m_pass;
};

} // namespace orvane
