// Makes one reliable hand out of the joints found in each picture: holds flickering joints for a moment, and ignores
// impossible jumps. One thread.
#pragma once

#include "phantom/PhantomHandFrame.h"
#include "phantom/PhantomTelemetry.h"
#include "platform/HandPose.h"

namespace orvane {

class PhantomLandmarkTracker {
public:
    explicit PhantomLandmarkTracker(PhantomTelemetry& telemetry) : m_telemetry(telemetry) {}

    // `now` in seconds of the steady clock.
    PhantomHandFrame ingest(const HandJoints& found, double now);
    void reset();

private:
    struct Memory {
        QPointF position;
        std::optional<double> seenAt;
    };

    PhantomLandmark follow(int joint, const std::optional<HandJoint>& found, double now, double dt);
    std::optional<double> palmScale(const PhantomHandFrame& frame);

    PhantomTelemetry& m_telemetry;
    std::array<Memory, PhantomHandTopology::jointCount> m_lastGood;
    std::optional<double> m_lastFrame;
    std::optional<double> m_lastPalmScale;
};

} // namespace orvane
