// Interprets each frame of the hand and acts on it: moves the pointer, clicks, drags, frames a region, confirms. Releases
// everything when the hand is lost. Any thread, one frame at a time.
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
        // The hand can only confirm.
        approvalOnly,
    };

    struct Services {
        PhantomEventSink& events;
        const Displays& displays;
        PhantomTelemetry& telemetry;
        PhantomPoseDiagnostics& diagnostics;
    };

    // Called during a frame, on its thread. They must return at once.
    struct Callbacks {
        // Framing began on another display than last time.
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
    // Takes a frame with a usable palm. `screen` covers all displays, so that the hand reaches each of them.
    Outcome process(const PhantomHandFrame& frame, const QRectF& screen);
    // Call this for each frame without a hand. `now` is like a frame's timestamp.
    void handleNoHand(double now);
    // Releases everything.
    void reset();

    // Both take effect with the next frame.
    void setConfig(const PhantomConfig& config);
    void setActivationMode(ActivationMode mode);
    // For a new question. A thumb that is already up does not answer it.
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
    // The middle of the last palm.
    std::optional<QPointF> m_lastPalm;
    Target m_lastCursor;
    bool m_isDragging = false;
    // Set while a region is framed.
    std::optional<PhantomSelection> m_selection;
    QString m_lastTargetDisplay;

    // A new pose shifts the middle of the palm. This offset keeps the pointer where it was.
    QPointF m_anchorOffset;
    // The latest positions of the hand, with their times.
    std::vector<std::pair<double, QPointF>> m_anchors;
    std::optional<QPointF> aimedAt() const;
    PhantomPoseRecognizer::Pose m_pose = PhantomPoseRecognizer::Pose::unknown;
};

} // namespace orvane
