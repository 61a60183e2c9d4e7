// Moves and clicks the pointer for the hand, like a mouse. Any thread. The calls return at once and take effect in order.
#pragma once

#include "base/Worker.h"
#include "phantom/PhantomTelemetry.h"
#include "platform/Input.h"

namespace orvane {

// Takes points of the screen.
class PhantomEventSink {
public:
    virtual ~PhantomEventSink() = default;

    virtual void moveCursor(QPointF to) = 0;
    virtual void leftClick(QPointF at) = 0;
    virtual void startDrag(QPointF at) = 0;
    virtual void continueDrag(QPointF to) = 0;
    virtual void endDrag(QPointF at) = 0;
};

class PhantomEventInjector : public PhantomEventSink {
public:
    PhantomEventInjector(Input& input, PhantomTelemetry& telemetry)
        : m_input(input), m_telemetry(telemetry) {}

    void moveCursor(QPointF to) override;
    void leftClick(QPointF at) override;
    void startDrag(QPointF at) override;
    void continueDrag(QPointF to) override { moveCursor(to); }
    void endDrag(QPointF at) override;

private:
    // For a desktop that accepts no events from us.
    void reportDropped(const char* action);

    Input& m_input;
    PhantomTelemetry& m_telemetry;
    std::optional<std::chrono::steady_clock::time_point> m_lastReport;
    // The last member, because its destructor still runs what is queued.
    Worker m_queue{"hand pointer"};
};

} // namespace orvane
