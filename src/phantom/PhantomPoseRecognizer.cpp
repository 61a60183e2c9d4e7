/*
 * Derives a raw pose from the distances between joints, and accepts it only after it has stayed
 * the same for the settle time. The gesture then follows from the accepted pose, not from the raw
 * one. Flags in the shared state limit a click or a confirmation to one for each time a pose is
 * entered, and accepting a pose clears them. Frames must come in time order, because the waits are
 * measured with their timestamps.
 */
#include "phantom/PhantomPoseRecognizer.h"

#include <algorithm>

namespace orvane {

static QString name(PhantomPoseRecognizer::Pose pose) {
    static constexpr std::array<const char*, 6> names{"unknown", "open", "fist", "thumbsUp", "two", "one"};
    return names[size_t(pose)];
}

PhantomGesture PhantomPoseRecognizer::classify(const PhantomHandFrame& frame, const PhantomConfig& config) {
    using Kind = PhantomGesture::Kind;
    auto& state = m_state;
    double now = frame.timestamp;
    // A lost palm drops the accepted pose at once, without the settle time. The time of the last
    // click and sawNoThumb survive, so the cooldown keeps running across the gap.
    if (!frame.hasUsablePalm()) {
        m_telemetry.increment(PhantomTelemetry::Counter::framesRejectedNoPalmAnchor);
        state.settled = state.candidate = Pose::unknown;
        state.dragArmed = state.hasClicked = state.hasConfirmed = false;
        return {};
    }
    auto raw = detectPose(frame, config);
    // Each change restarts the wait. With a settle time of 100 ms, a pose first seen at 2.0 s is
    // accepted by the first frame at or after 2.1 s, unless another pose comes between.
    if (raw != state.candidate) {
        state.candidate = raw;
        state.candidateSince = now;
    }
    if (raw != state.settled && now - state.candidateSince >= config.poseSettleMs / 1000.0) enter(raw, now);

    auto gesture = [&](Kind kind) { return PhantomGesture{kind, *frame.palmCenter}; };
    // A pose no longer counts as held when the hand shows another one, even before that one is accepted.
    auto isHeldFor = [&](int milliseconds) {
        return raw == state.settled && now - state.poseEnteredAt >= milliseconds / 1000.0;
    };
    switch (state.settled) {
    case Pose::unknown:
        return {};
    case Pose::open:
        return gesture(Kind::move);
    case Pose::two:
        return gesture(Kind::contextSelect);
    case Pose::fist:
        // Once armed, the drag stays armed while the fist is the accepted pose, even in frames
        // that show something else. Until then the fist only moves the pointer.
        state.dragArmed = state.dragArmed || isHeldFor(config.dragArmMs);
        return gesture(state.dragArmed ? Kind::dragHold : Kind::move);
    case Pose::one:
        // The cooldown does not use up the click. With a cooldown of 400 ms and a click at 5.0 s,
        // a finger accepted at 5.2 s moves the pointer and clicks from 5.4 s on.
        if (state.hasClicked || (state.lastClick && now - *state.lastClick < config.clickCooldownMs / 1000.0))
            return gesture(Kind::move);
        state.hasClicked = true;
        state.lastClick = now;
        return gesture(Kind::click);
    case Pose::thumbsUp:
        // A thumb that was up from the start cannot confirm, because sawNoThumb becomes true only
        // when another known pose is accepted or the hand is lost.
        if (state.hasConfirmed || !state.sawNoThumb || !isHeldFor(config.confirmHoldMs)) return {};
        state.hasConfirmed = true;
        return gesture(Kind::confirm);
    }
    Q_UNREACHABLE();
}

void PhantomPoseRecognizer::awaitNewThumb() {
    auto mayBeThumb = [](Pose pose) { return pose == Pose::thumbsUp || pose == Pose::unknown; };
    // The candidate counts too: a thumb still waiting to be accepted was raised before the
    // question.
    if (mayBeThumb(m_state.settled) || m_state.candidate == Pose::thumbsUp) m_state.sawNoThumb = false;
}

void PhantomPoseRecognizer::enter(Pose pose, double now) {
    m_state.settled = pose;
    m_state.poseEnteredAt = now;
    m_state.hasClicked = m_state.hasConfirmed = m_state.dragArmed = false;
    // A thumb that is briefly hard to see is still the same thumb.
    if (pose != Pose::thumbsUp && pose != Pose::unknown) m_state.sawNoThumb = true;
}

// Assumes that the other fingers are bent.
static bool isThumbsUp(const PhantomHandFrame& frame, double scale, const PhantomConfig& config) {
    constexpr int wrist = 0, thumbTip = 4, indexKnuckle = 5, middleKnuckle = 9;
    for (int joint : {wrist, thumbTip, indexKnuckle, middleKnuckle}) {
        if (!frame.isValid(joint)) return false;
    }
    QPointF knuckles;
    int count = 0;
    for (int knuckle : {5, 9, 13, 17}) {
        if (!frame.isValid(knuckle)) continue;
        knuckles += frame[knuckle];
        ++count;
    }
    // The count is at least two here, since the index and middle knuckles were checked above.
    auto axis = knuckles / count - frame[wrist];
    double length = std::hypot(axis.x(), axis.y());
    if (length <= 0.000001) return false;
    // How far the thumb's tip reaches along the line from the wrist to the knuckles, in palm
    // sizes. This depends neither on the hand's rotation nor on its size in the picture: 0.18
    // along the line with a scale of 0.1 gives 1.8.
    double along = QPointF::dotProduct(frame[thumbTip] - frame[wrist], axis) / length / scale;
    if (along < config.thumbAlongRatio) return false;
    // A thumb folded over the fist lies close to one of these joints and fails the test below.
    double clearance = std::numeric_limits<double>::infinity();
    for (int joint : {6, 10, indexKnuckle, middleKnuckle}) {
        if (frame.isValid(joint)) clearance = std::min(clearance, distance(frame[thumbTip], frame[joint]));
    }
    return clearance / scale >= config.thumbClearanceRatio;
}

PhantomPoseRecognizer::Pose PhantomPoseRecognizer::detectPose(const PhantomHandFrame& frame,
                                                              const PhantomConfig& config) {
    constexpr int wrist = 0;
    std::array<bool, 4> extended{};
    int known = 0;
    for (size_t finger = 0; finger < extended.size(); ++finger) {
        // Finger 0 uses joints 6 and 8, finger 3 uses joints 18 and 20.
        int middle = 6 + 4 * int(finger), tip = middle + 2;
        if (!frame.isValid(wrist) || !frame.isValid(middle)) continue;
        if (frame.isValid(tip)) {
            // A bent finger brings its tip back to the wrist, however the hand is held and however short its fingers are.
            double beyond = m_state.wasExtended[finger] ? 1.1 : 1.2;
            // The two factors keep a finger near the limit from flickering. At a ratio of 1.15, a
            // stretched finger stays stretched and a bent one stays bent.
            extended[finger] =
                distance(frame[tip], frame[wrist]) > beyond * distance(frame[middle], frame[wrist]);
            ++known;
        } else if (frame.validPalmJointCount() >= 4) {
            // If the hand is visible but the tip is not, the finger is bent behind it.
            ++known;
        }
    }
    // A finger that could not be judged is stored as bent, so it needs the larger factor to count
    // as stretched again.
    m_state.wasExtended = extended;

    auto [index, middle, ring, little] = extended;
    auto count = std::count(extended.begin(), extended.end(), true);
    auto pose = Pose::unknown;
    // One finger may remain unjudged and then counts as bent, so an open hand needs all four to be
    // judged. The palm's scale is read without a check because classify has already turned away
    // frames without a usable palm.
    if (known >= 3) {
        if (count == 0) pose = isThumbsUp(frame, *frame.palmScale, config) ? Pose::thumbsUp : Pose::fist;
        if (count == 1 && index) pose = Pose::one;
        if (count == 2 && index && middle) pose = Pose::two;
        if (count == 4) pose = Pose::open;
    }
    // The settled pose in the row is the one from before this frame, because classify accepts a
    // new pose only after this method returns.
    m_diagnostics.record(frame, [&] {
        QString why = known < 3    ? "(known<3)"
                      : count == 1 ? "(1-not-I)"
                      : count == 2 ? "(2-not-IM)"
                                   : "(" + QString::number(count) + "ext)";
        return PhantomPoseDiagnostics::Judgement{.extended = extended,
                                                 .raw =
                                                     name(pose) + (pose == Pose::unknown ? why : QString()),
                                                 .settled = name(m_state.settled)};
    });
    return pose;
}

} // namespace orvane
