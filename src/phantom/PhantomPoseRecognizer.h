// Reads the pose of a hand in each frame, and gestures in the sequence of poses: an open hand moves the pointer, one finger
// clicks, a fist drags, two fingers frame a region, a thumb held up confirms. One thread.
#pragma once

#include "phantom/PhantomConfig.h"
#include "phantom/PhantomGesture.h"
#include "phantom/PhantomPoseDiagnostics.h"
#include "phantom/PhantomTelemetry.h"

namespace orvane {

class PhantomPoseRecognizer {
public:
    enum class Pose { unknown, open, fist, thumbsUp, two, one };

    PhantomPoseRecognizer(PhantomTelemetry& telemetry, PhantomPoseDiagnostics& diagnostics)
        : m_telemetry(telemetry), m_diagnostics(diagnostics) {}

    PhantomGesture classify(const PhantomHandFrame& frame, const PhantomConfig& config);

    // Whatever the hand shows already means nothing.
    void startAnew() { m_state = {}; }
    // Something else is asked now. A thumb that is up already says nothing to it: it must have been away first.
    void awaitNewThumb();
    // The hand is gone, and a thumb that comes up later is a new one.
    void handLost() { m_state = {.sawNoThumb = true}; }

    // A new pose is waiting to be believed; until then the old one counts.
    bool isSettlingPoseChange() const { return m_state.candidate != m_state.settled; }
    Pose pose() const { return m_state.settled; }
    bool isOpenHand() const { return m_state.settled == Pose::open; }
    bool isHoldingDrag() const { return m_state.settled == Pose::fist && m_state.dragArmed; }

private:
    struct State {
        Pose settled = Pose::unknown;
        Pose candidate = Pose::unknown;
        double candidateSince = 0;
        // Index, middle, ring and little finger. One that was stretched stays so for longer.
        std::array<bool, 4> wasExtended{};
        std::optional<double> lastClick;
        double poseEnteredAt = 0;
        // Of the pose that counts.
        bool hasClicked = false;
        bool hasConfirmed = false;
        bool dragArmed = false;
        bool sawNoThumb = false;
    };

    Pose detectPose(const PhantomHandFrame& frame, const PhantomConfig& config);
    void enter(Pose pose, double now);

    PhantomTelemetry& m_telemetry;
    PhantomPoseDiagnostics& m_diagnostics;
    State m_state;
};

} // namespace orvane
