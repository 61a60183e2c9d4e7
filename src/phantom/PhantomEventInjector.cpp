/*
 * Queues pointer actions on one worker, which keeps them in order and lets the click's pause block
 * no caller. m_lastReport is used only by these jobs, so it needs no lock.
 */
#include "phantom/PhantomEventInjector.h"

#include "foundation/OrvaneLog.h"

namespace orvane {

using Stage = PhantomTelemetry::Stage;

void PhantomEventInjector::moveCursor(QPointF to) {
    m_queue.post([this, to] { m_telemetry.measure(Stage::eventPost, [&] { m_input.movePointer(to); }); });
}

void PhantomEventInjector::leftClick(QPointF at) {
    m_queue.post([this, at] {
        // A refused press needs no release, so the job ends here.
        if (!m_input.button(true, at)) return reportDropped("Left click");
        // Apps miss a button that is released at once.
        std::this_thread::sleep_for(35ms);
        m_input.button(false, at);
    });
}

void PhantomEventInjector::startDrag(QPointF at) {
    m_queue.post([this, at] {
        if (!m_input.button(true, at)) reportDropped("Drag start");
    });
}

void PhantomEventInjector::endDrag(QPointF at) {
    m_queue.post([this, at] { m_input.button(false, at); });
}

void PhantomEventInjector::reportDropped(const char* action) {
    auto now = std::chrono::steady_clock::now();
    // Clicks and drags share this limit: a click refused at 0 s silences a drag refused at 4 s.
    if (m_lastReport && now - *m_lastReport < 10s) return;
    m_lastReport = now;
    OrvaneLog::phantom.warning("[Phantom] " + QString(action)
                               + " dropped: this desktop takes no clicks from other programs.");
}

} // namespace orvane
