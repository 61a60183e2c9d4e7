/*
 * Asks the gate once a second and, when it refuses, sets the shared flag before it stops the
 * download, so a caller woken by the stop already finds hasSealed() true.
 */
#include "models/SealWatch.h"

namespace orvane {

// Holds its own copies of the stop source and the flag pointer, so both may outlive the SealWatch.
static Task<> stopWhenSealed(NetworkGate gate, Clock& clock, QString purpose, std::stop_source download,
                             std::shared_ptr<bool> sealed) {
    while (true) {
        co_await clock.sleep(1s, download.get_token());
        bool permitted = co_await gate.permits(purpose);
        if (permitted) continue;
        *sealed = true;
        download.request_stop();
    }
}

SealWatch::SealWatch(NetworkGate gate, Clock& clock, const QString& purpose, const std::stop_token& stop)
    : m_pass(stop, [this] { m_download.request_stop(); }) {
    spawn(stopWhenSealed(std::move(gate), clock, purpose, m_download, m_sealed), "Watching for sealed mode");
}

} // namespace orvane
