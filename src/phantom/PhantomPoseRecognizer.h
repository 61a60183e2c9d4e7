// Recognises the pose of a hand in each frame, and gestures in the sequence of poses: an open hand moves the pointer, one
// finger clicks, a fist drags, two fingers frame a region, a raised thumb confirms. One thread.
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

    // Ignores what the hand already shows.
    void startAnew() { m_state = {}; }
    // For a new question. A thumb that is already up does not answer it, and must go away first.
    void awaitNewThumb();
    // The hand is gone, so the next thumb is a new one.
    void handLost() { m_state = {.sawNoThumb = true}; }

    // A new pose is not accepted yet. The old one still counts.
    bool isSettlingPoseChange() const { return m_state.candidate != m_state.settled; }
    Pose pose() const { return m_state.settled; }
    bool isOpenHand() const { return m_state.settled == Pose::open; }
    bool isHoldingDrag() const { return m_state.settled == Pose::fist && m_state.dragArmed; }

private:
    struct State {
        Pose settled = Pose::unknown;
        Pose candidate = Pose::unknown;
        double candidateSince = 0;
        // Index, middle, ring and little finger. A stretched finger counts as stretched for longer.
        std::array<bool, 4> wasExtended{};
        std::optional<double> lastClick;
        double poseEnteredAt = 0;
        // These belong to the accepted pose.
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
