// Decides what each frame of the hand means and does it: the pointer moves, clicks and drags, a region is framed, a thumb
// confirms. Lets go of everything when the hand is lost. Any thread; one frame after the other.
#pragma once

#include "phantom/PhantomContextTarget.h"
#include "phantom/PhantomEventInjector.h"
#include "phantom/PhantomLeadPredictor.h"
#include "phantom/PhantomOneEuroFilter2D.h"
#include "phantom/PhantomPoseRecognizer.h"
#include "request/TaskOrigin.h"

namespace orvane {

class PhantomTrackingPipeline {
public:
    enum class ActivationMode {
        fullControl,
        // The hand can confirm and nothing else.
        approvalOnly,
    };

    struct Services {
        PhantomEventSink& events;
        const Displays& displays;
        PhantomTelemetry& telemetry;
        PhantomPoseDiagnostics& diagnostics;
    };

    // Called within a frame, on its thread: they must return at once.
    struct Callbacks {
        // Framing began on another display than the last time.
        std::function<void(const PhantomContextTarget&)> contextTargetChanged;
        // The region began, changed or ended.
        std::function<void(const PhantomSelection&)> selectionChanged;
        std::function<void(const PhantomSelection&)> selectionCommitted;
        std::function<void()> confirm;
    };

    PhantomTrackingPipeline(Services services, Callbacks callbacks);

    struct Outcome {
        PhantomGesture gesture;
        bool isDragging = false;
    };
    // A frame with a usable palm; `screen` holds all displays, so that the hand reaches each of them.
    Outcome process(const PhantomHandFrame& frame, const QRectF& screen);
    // For each frame without one. `now` as a frame's timestamp.
    void handleNoHand(double now);
    // Lets go of everything.
    void reset();

    // Both count from the next frame on.
    void setConfig(const PhantomConfig& config);
    void setActivationMode(ActivationMode mode);
    // Something else is to be confirmed from now on: a thumb that is up already says nothing to it.
    void awaitNewConfirmation();

private:
    using Target = std::optional<QPointF>;

    Target steer(const PhantomGesture& gesture, const PhantomHandFrame& frame, const QRectF& screen);
    QPointF smooth(QPointF hand, const PhantomHandFrame& frame);
    void retune(const QRectF& screen);
    bool hasLeapt(const PhantomHandFrame& frame) const;
    Outcome confirmOnly(const PhantomGesture& gesture);
    void act(const PhantomGesture& gesture, Target target);
    void actWhileSelecting(const PhantomGesture& gesture, Target target);
    void letGo();
    void endDragIfNeeded();

    void beginSelection(QPointF at);
    void endSelection(bool commits);

    const Services m_services;
    const Callbacks m_callbacks;

    std::mutex m_mutex;
    PhantomConfig m_config;
    ActivationMode m_mode = ActivationMode::fullControl;
    PhantomPoseRecognizer m_recognizer;
    PhantomOneEuroFilter2D m_filter;
    PhantomLeadPredictor m_predictor;

    std::optional<double> m_lastHandSeen;
    // Its middle.
    std::optional<QPointF> m_lastPalm;
    Target m_lastCursor;
    bool m_isDragging = false;
    // While a region is framed.
    std::optional<PhantomSelection> m_selection;
    QString m_lastTargetDisplay;

    // A new pose shifts the middle of the palm. This much is added to it, so that the pointer stays where it was.
    QPointF m_anchorOffset;
    // The latest places of the hand for which the pointer was where it was, by their time.
    std::vector<std::pair<double, QPointF>> m_anchors;
    std::optional<QPointF> aimedAt() const;
    // The last one.
    PhantomPoseRecognizer::Pose m_pose = PhantomPoseRecognizer::Pose::unknown;
};

} // namespace orvane
