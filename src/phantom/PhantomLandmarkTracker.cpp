/*
 * Turns the raw joints of a picture into a frame with a palm centre and scale. ingest() first
 * settles each joint with follow(), which compares it with m_lastGood, and then derives the palm
 * from the joints that are valid. Calls must come in order of time, because age and speed are
 * measured from the previous ones.
 */
#include "phantom/PhantomLandmarkTracker.h"

#include <algorithm>

namespace orvane {

using Counter = PhantomTelemetry::Counter;

static constexpr int indexTip = 8;

static float acceptFloor(int joint) {
    if (PhantomHandTopology::isPalm(joint)) return 0.3f;
    return PhantomHandTopology::isFingertip(joint) ? 0.22f : 0.25f;
}

PhantomHandFrame PhantomLandmarkTracker::ingest(const HandJoints& found, double now) {
    PhantomHandFrame frame;
    frame.timestamp = now;
    // The lower limit keeps dt positive even if two pictures carry the same time.
    if (m_lastFrame) frame.dt = std::max(now - *m_lastFrame, 1.0 / 240);
    m_lastFrame = now;
    for (size_t joint = 0; joint < found.size(); ++joint)
        frame.joints[joint] = follow(int(joint), found[joint], now, frame.dt);

    frame.palmScale = palmScale(frame);
    double weights = 0;
    QPointF center;
    for (int joint : PhantomHandTopology::palm) {
        if (!frame.isValid(joint)) continue;
        // The wrist counts half. With the wrist at y = 0.2 and four knuckles at 0.5, the centre is
        // (0.1 + 2.0) / 4.5, about 0.47.
        double weight = joint == 0 ? 0.5 : 1;
        weights += weight;
        center += weight * frame[joint];
        frame.palmConfidence += frame.joints[size_t(joint)].confidence;
    }
    if (weights > 0) {
        frame.palmCenter = center / weights;
        frame.palmConfidence /= float(frame.validPalmJointCount());
    }
    return frame;
}

PhantomLandmark PhantomLandmarkTracker::follow(int joint, const std::optional<HandJoint>& found, double now,
                                               double dt) {
    // In units of the picture per second. No joint moves faster.
    constexpr double maxJointSpeed = 6;
    // People point with the index finger, so its old position would mislead.
    double hold = joint == indexTip ? 0.08 : 0.15;
    auto& last = m_lastGood[size_t(joint)];
    double age = last.seenAt ? now - *last.seenAt : std::numeric_limits<double>::infinity();
    float confidence = found ? found->confidence : 0;

    // At 1/30 s since the last position, a joint may move by 0.2 of the picture. Once the old
    // position is older than hold, the check no longer applies, so a hand that really moved is
    // accepted again.
    bool jumped = confidence > 0 && age <= hold
                  && distance(last.position, found->position) > std::max(dt, age) * maxJointSpeed;
    if (jumped) m_telemetry.increment(Counter::jointTeleportsRejected);
    if (!jumped && found && confidence >= acceptFloor(joint)) {
        // Only measured positions are remembered. If held ones were too, their age would restart
        // and they would never expire.
        last = {found->position, now};
        return {.position = found->position,
                .confidence = confidence,
                .isValid = true,
                .isMeasured = true,
                .ageSeconds = 0};
    }
    m_telemetry.increment(Counter::jointsBelowFloor);
    bool isHeld = age <= hold;
    return {.position = isHeld ? last.position : QPointF(),
            .confidence = confidence,
            .isValid = isHeld,
            .ageSeconds = age};
}

// If the hand is turned away, the width of the knuckles replaces the palm's length.
std::optional<double> PhantomLandmarkTracker::palmScale(const PhantomHandFrame& frame) {
    auto measure = [&](int from, int to, double part) {
        if (!frame.isValid(from) || !frame.isValid(to)) return false;
        double scale = distance(frame[from], frame[to]) / part;
        // An implausible scale is refused and leaves the last good one in place.
        if (scale < 0.04 || scale > 0.6) return false;
        m_lastPalmScale = scale;
        return true;
    };
    // A knuckle width of 0.155 stands for a palm of 0.155 / 0.62 = 0.25. If both measurements
    // fail, the last scale is returned, or nothing before the first.
    if (!measure(0, 9, 1)) measure(5, 17, 0.62);
    return m_lastPalmScale;
}

void PhantomLandmarkTracker::reset() {
    m_lastGood = {};
    m_lastFrame.reset();
    m_lastPalmScale.reset();
}

} // namespace orvane
