/*
 * Turns hand frames into pointer events, drags and framed regions. For each frame the recognizer
 * names the gesture, steer computes a smoothed target on the screen, and one of two methods acts
 * on both, depending on whether a selection is open. A change of mode, a different hand, a hand
 * gone for too long and a reset all pass through letGo, which closes an open drag or selection
 * before the tracking state is cleared. Callbacks run while the mutex is held, so a call from
 * another thread waits for them.
 */
#include "phantom/PhantomTrackingPipeline.h"

#include "phantom/PhantomScreenMapper.h"
#include "platform/DisplayAt.h"

#include <algorithm>

namespace orvane {

using Kind = PhantomGesture::Kind;

PhantomTrackingPipeline::PhantomTrackingPipeline(Services services, Callbacks callbacks)
    : m_services(services),
      m_callbacks(std::move(callbacks)),
      m_recognizer(services.telemetry, services.diagnostics) {}

void PhantomTrackingPipeline::setConfig(const PhantomConfig& config) {
    std::lock_guard lock(m_mutex);
    m_config = config;
}

void PhantomTrackingPipeline::setActivationMode(ActivationMode mode) {
    std::lock_guard lock(m_mutex);
    // Setting the same mode again changes nothing, so it does not interrupt a running drag or
    // selection.
    if (std::exchange(m_mode, mode) == mode) return;
    letGo();
    m_recognizer.startAnew();
}

void PhantomTrackingPipeline::awaitNewConfirmation() {
    std::lock_guard lock(m_mutex);
    m_recognizer.awaitNewThumb();
}

PhantomTrackingPipeline::Outcome PhantomTrackingPipeline::process(const PhantomHandFrame& frame,
                                                                  const QRectF& screen) {
    std::lock_guard lock(m_mutex);
    // Must run before m_lastPalm is overwritten below, or the palm would be compared with itself.
    if (hasLeapt(frame)) {
        letGo();
        m_recognizer.startAnew();
    }
    m_lastHandSeen = frame.timestamp;
    m_lastPalm = frame.palmCenter;
    auto gesture = m_recognizer.classify(frame, m_config);
    // Leaves before the filter and the events, so in this mode a hand can confirm but never moves
    // the pointer.
    if (m_mode == ActivationMode::approvalOnly) return confirmOnly(gesture);
    retune(screen);
    auto target = steer(gesture, frame, screen);
    if (m_selection) {
        actWhileSelecting(gesture, target);
    } else {
        act(gesture, target);
    }
    return {gesture, m_isDragging};
}

// No hand moves that far between two pictures, so this is another hand. It takes over nothing that the first one held.
bool PhantomTrackingPipeline::hasLeapt(const PhantomHandFrame& frame) const {
    constexpr double palms = 1.5;
    // With a palm scale of 0.1, a jump of more than 0.15 counts as another hand. The first frame
    // after letGo has no earlier palm and so cannot leap.
    return m_lastPalm && distance(*frame.palmCenter, *m_lastPalm) > palms * *frame.palmScale;
}

PhantomTrackingPipeline::Outcome PhantomTrackingPipeline::confirmOnly(const PhantomGesture& gesture) {
    if (gesture.kind != Kind::confirm) return {};
    m_callbacks.confirm();
    return {gesture, false};
}

// ---- Where the pointer goes

// Keeps the filter equally quick on wide and small displays.
void PhantomTrackingPipeline::retune(const QRectF& screen) {
    if (screen.width() <= 0) return;
    // Lag and lead are configured in points of the screen, but the filter works in units of the
    // picture. At 3200 points per unit, a maximum lead of 40 points becomes 0.0125. This runs for
    // each steered frame, so new settings apply without restarting the filter.
    double scale = PhantomScreenMapper::pointsPerUnit(m_config, screen);
    m_filter.minCutoff = m_config.pointerMinCutoff;
    m_filter.dCutoff = m_config.pointerDCutoff;
    m_filter.speedDeadband = m_config.pointerSpeedDeadband;
    m_filter.setLag(m_config.pointerTargetLagPoints, scale);
    m_predictor.leadSeconds = m_config.pointerLeadSeconds;
    m_predictor.maxLeadNorm = m_config.pointerMaxLeadPoints / std::max(scale, 1.0);
}

PhantomTrackingPipeline::Target PhantomTrackingPipeline::steer(const PhantomGesture& gesture,
                                                               const PhantomHandFrame& frame,
                                                               const QRectF& screen) {
    // Note every new pose, even one that does not steer: the hand may move while the pointer stays.
    bool isNewPose = std::exchange(m_pose, m_recognizer.pose()) != m_recognizer.pose();
    if (gesture.kind == Kind::none) return {};

    // Changing the fingers shifts the palm's middle, which would make the pointer jump. The offset
    // cancels that: if the hand aimed at 0.50 and the palm is now at 0.53, an offset of -0.03
    // leads back to 0.50. The filter restarts there too, so it does not glide from the shifted
    // place.
    if (auto aim = isNewPose ? aimedAt() : std::nullopt) {
        constexpr double limit = 0.25;
        m_anchorOffset = *aim - gesture.position;
        double length = std::hypot(m_anchorOffset.x(), m_anchorOffset.y());
        if (length > limit) m_anchorOffset *= limit / length;
        m_filter.reseed(*aim);
    }
    if (gesture.kind == Kind::move) {
        // Lets the pointer drift back under the hand.
        constexpr double fadeSeconds = 1.5;
        // The decay follows the elapsed time, not the number of frames: about 37 % of the offset
        // is left after 1.5 seconds. Other gestures keep the offset, so a click or drag stays on
        // its aim.
        m_anchorOffset *= std::exp(-frame.dt / fadeSeconds);
        if (std::hypot(m_anchorOffset.x(), m_anchorOffset.y()) < 0.0005) m_anchorOffset = {};
    }
    // Runs even if the line below then keeps the old cursor, so the filter goes on following the
    // hand. The anchors are neither added to nor trimmed in that case, which leaves aimedAt the
    // places from before the fingers moved.
    auto hand = smooth(gesture.position + m_anchorOffset, frame);
    // The pointer stays until a new pose is accepted, because moving fingers shift the middle of the palm.
    if (m_recognizer.isSettlingPoseChange() && m_lastCursor) return m_lastCursor;
    constexpr double remembered = 0.14;
    std::erase_if(m_anchors, [&](const auto& one) { return frame.timestamp - one.first > remembered; });
    m_anchors.emplace_back(frame.timestamp, hand);
    auto cursor = PhantomScreenMapper::mapToScreen(hand, m_config, screen);
    if (cursor) m_lastCursor = nearestOnScreen(m_services.displays.all(), *cursor);
    // An empty screen gives no target, but m_lastCursor keeps its earlier value for a release or a
    // click.
    return cursor ? m_lastCursor : cursor;
}

// 1 when the whole palm was measured in this frame.
static double palmFreshness(const PhantomHandFrame& frame) {
    int valid = 0, measured = 0;
    double age = 0;
    for (int joint : PhantomHandTopology::palm) {
        const auto& landmark = frame.joints[size_t(joint)];
        if (!landmark.isValid) continue;
        ++valid;
        measured += landmark.isMeasured;
        age += landmark.ageSeconds;
    }
    if (valid == 0) return 0;
    // The measured share is reduced by the mean age. With 5 valid joints, 4 of them measured, and
    // a mean age of 0.03 s, this is 0.8 * 0.8 = 0.64. From a mean age of 0.15 s on it is 0.
    return std::clamp(double(measured) / valid * (1 - age / valid / 0.15), 0.0, 1.0);
}

// Fingers start to move before the pose changes, which shifts the palm's middle a little. A resting hand aimed at its
// earlier position.
std::optional<QPointF> PhantomTrackingPipeline::aimedAt() const {
    if (m_anchors.empty()) return {};
    constexpr double rest = 0.012;
    auto first = m_anchors.front().second, last = m_anchors.back().second;
    // A hand that moved less than 0.012 between the oldest and the newest anchor counts as
    // resting, and the oldest is its aim. For a moving hand that place would lie behind, so the
    // newest is taken.
    return distance(first, last) < rest ? first : last;
}

QPointF PhantomTrackingPipeline::smooth(QPointF hand, const PhantomHandFrame& frame) {
    auto [position, velocity] = m_services.telemetry.measure(PhantomTelemetry::Stage::filterUpdate,
                                                             [&] { return m_filter.filter(hand, frame.dt); });
    // A dragged object must land where the person sees it.
    if (m_recognizer.isHoldingDrag()) return position;
    return m_predictor.lead(position, {.velocity = velocity,
                                       .speedDelta = m_filter.fastSpeedDelta(),
                                       .rawMinusFiltered = hand - position,
                                       .freshness = palmFreshness(frame)});
}

// ---- Carrying out a gesture

void PhantomTrackingPipeline::act(const PhantomGesture& gesture, Target target) {
    auto& events = m_services.events;
    if (gesture.kind == Kind::dragHold) {
        // Without a target the drag neither starts nor ends, and waits for a frame that has one.
        if (!target) return;
        if (std::exchange(m_isDragging, true)) {
            events.continueDrag(*target);
        } else {
            events.startDrag(*target);
        }
        return;
    }
    // Any other gesture releases the drag, even none at all, and does so before a move or click is
    // sent.
    endDragIfNeeded();
    if (gesture.kind == Kind::confirm) return m_callbacks.confirm();
    if (target) events.moveCursor(*target);
    if (gesture.kind == Kind::click && m_lastCursor) events.leftClick(*m_lastCursor);
    if (gesture.kind == Kind::contextSelect && target) beginSelection(*target);
}

void PhantomTrackingPipeline::actWhileSelecting(const PhantomGesture& gesture, Target target) {
    if (gesture.kind == Kind::confirm) return endSelection(true);
    // A fist held long enough to drag has no effect here: the selection stays open and no drag
    // starts.
    if (!gesture.movesCursor() || gesture.kind == Kind::dragHold) return;
    if (target) m_services.events.moveCursor(*target);
    // The open hand is checked as well, because a fist that is not armed yet and a finger that has
    // already clicked also give a move, and must not cancel the selection.
    if (gesture.kind == Kind::move && m_recognizer.isOpenHand()) return endSelection(false);
    if (gesture.kind == Kind::contextSelect && target) {
        m_selection->currentScreen = *target;
        m_callbacks.selectionChanged(*m_selection);
    }
}

void PhantomTrackingPipeline::endDragIfNeeded() {
    // The cursor is set whenever a drag runs, since a drag starts only with a target and steer
    // takes that from m_lastCursor. For the same reason reset clears the cursor only after letGo.
    if (std::exchange(m_isDragging, false)) m_services.events.endDrag(*m_lastCursor);
}

void PhantomTrackingPipeline::beginSelection(QPointF at) {
    auto display = PhantomContextTarget::at(at, m_services.displays);
    if (!display) return;
    // Reported only when the display differs from the last one. letGo clears the memory, so the
    // next hand reports its display again.
    if (std::exchange(m_lastTargetDisplay, display->displayID) != display->displayID)
        m_callbacks.contextTargetChanged(*display);
    m_selection = PhantomSelection{.originScreen = at,
                                   .currentScreen = at,
                                   .displayID = display->displayID,
                                   .displayBounds = display->displayBounds,
                                   .isActive = true};
    m_callbacks.selectionChanged(*m_selection);
}

void PhantomTrackingPipeline::endSelection(bool commits) {
    if (!m_selection) return;
    // Emptied before the callbacks run, so they find the selection already closed. The inactive
    // selection is announced in either case, and a commit follows only if the region is big
    // enough.
    auto selection = *std::exchange(m_selection, std::nullopt);
    selection.isActive = false;
    m_callbacks.selectionChanged(selection);
    if (commits && selection.isBigEnoughToMean()) m_callbacks.selectionCommitted(selection);
}

// ---- The end of a hand

void PhantomTrackingPipeline::letGo() {
    // An open selection is cancelled here, not committed. Clearing the anchors keeps the next hand
    // from being tied to this one's aim.
    endDragIfNeeded();
    endSelection(false);
    m_filter.reset();
    m_lastTargetDisplay.clear();
    m_anchorOffset = {};
    m_anchors.clear();
    m_pose = PhantomPoseRecognizer::Pose::unknown;
    m_lastPalm.reset();
}

void PhantomTrackingPipeline::handleNoHand(double now) {
    std::lock_guard lock(m_mutex);
    // Short gaps change nothing, so a drag survives them. With a limit of 0.5 s and a hand last
    // seen at 10.0 s, it is let go only after 10.5 s.
    if (m_lastHandSeen && now - *m_lastHandSeen <= m_config.handLostSeconds) return;
    letGo();
    m_recognizer.handLost();
}

void PhantomTrackingPipeline::reset() {
    std::lock_guard lock(m_mutex);
    letGo();
    // Unlike handLost, this makes a thumb that is already up go away before it can confirm.
    m_recognizer.startAnew();
    m_lastHandSeen.reset();
    m_lastCursor.reset();
}

} // namespace orvane
