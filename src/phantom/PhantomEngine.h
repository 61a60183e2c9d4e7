// Turns the hand in front of the camera on and off. It is on while it is wanted: each wish has a number, and whatever takes
// time (asking for the camera, opening it, a picture on its way) counts only for the wish that it began with. So the last
// wish always wins, and a camera that is plugged in later is used. Main thread.
//
//     PhantomEngine engine({.cameras = computer.cameras, …});
//     engine.onConfirm = [&] { preview.thumbsUp(); };
//     engine.activate(PhantomEngine::Mode::fullControl);
#pragma once

#include "base/Observable.h"
#include "foundation/OrvanePaths.h"
#include "phantom/LumaMonitor.h"
#include "phantom/PhantomHangWatchdog.h"
#include "phantom/PhantomLandmarkTracker.h"
#include "phantom/PhantomSight.h"
#include "phantom/PhantomTrackingPipeline.h"
#include "platform/Permissions.h"

#include <QObject>

namespace orvane {

class PhantomEngine : private CameraReceiver {
public:
    using Mode = PhantomTrackingPipeline::ActivationMode;

    struct Services {
        Cameras& cameras;
        HandPose& handPose;
        const Displays& displays;
        Input& input;
        Permissions& permissions;
        Clock& clock;
        Settings& settings;
        const OrvanePaths& paths;
    };

    explicit PhantomEngine(Services services);
    // The camera is off and no button is held when this returns.
    ~PhantomEngine() override;

    // On an engine that is on, only the mode changes.
    void activate(Mode mode);
    void deactivate();
    bool isWanted() const { return m_isWanted; }
    void setActivationMode(Mode mode);
    // Something new is shown that a thumb can confirm: it must come up after this.
    void awaitNewConfirmation();
    // The person has chosen another camera.
    void reloadCamera();
    void setConfig(const PhantomConfig& config) { m_pipeline.setConfig(config); }

    // Pictures come.
    Observable<bool> isActive{false};
    Observable<QString> activeCameraName;
    Observable<bool> handDetected{false};
    Observable<bool> isCameraDarkOrCovered{false};

    std::function<void()> onConfirm;
    std::function<void(const PhantomSelection&)> onSelectionChanged;
    std::function<void(const PhantomSelection&)> onSelectionCommitted;
    // Framing began on this display.
    std::function<void(const PhantomContextTarget&)> onContextTargetChanged;

    // What there is to see now, told each time that it changes and somebody wants it.
    enum class Wish { nothing, hand, handAndPicture };
    void showSight(Wish wish) { m_sightWish = wish; }
    Signal<> sightChanged;
    PhantomSight sight() const;

    PhantomTelemetry& telemetry() { return m_telemetry; }
    PhantomPoseDiagnostics& diagnostics() { return m_diagnostics; }

private:
    // What the person is shown of the last frame, which comes from another thread.
    struct Seen {
        bool handDetected = false;
        bool cameraDark = false;
    };

    Task<> begin();
    void follow();
    void openCamera(int wish, bool isWanted, const QString& preferred);
    void publish();
    PhantomTrackingPipeline::Callbacks callbacks();
    // Runs it on the main thread, unless the hand is no longer wanted by then.
    void tell(std::function<void()> function);

    // On the camera's thread.
    void picture(const CameraPicture& picture) override;
    void dropped(int count) override;
    void ended() override;
    std::optional<HandJoints> detect(const CameraPicture& picture);
    void look(const CameraPicture& picture, std::optional<PhantomHandFrame> hand,
              const PhantomGesture& gesture);
    void forgetHand();

    const Services m_services;
    PhantomTelemetry m_telemetry;
    PhantomHangWatchdog m_watchdog{m_telemetry};
    PhantomPoseDiagnostics m_diagnostics;
    PhantomEventInjector m_injector;
    PhantomTrackingPipeline m_pipeline;

    std::atomic<bool> m_isWanted = false;
    std::atomic<int> m_wish = 0;
    // Counts what the thumb was asked.
    std::atomic<int> m_question = 0;
    Subscription m_plugging, m_polling, m_retry;

    // The camera's thread, of which there is one at a time.
    PhantomLandmarkTracker m_tracker;
    LumaMonitor m_luma;
    std::optional<double> m_lastPicture;
    QString m_lastError;

    mutable std::mutex m_mutex;
    Seen m_seen;
    PhantomSight m_sight;
    std::atomic<Wish> m_sightWish = Wish::nothing;
    std::atomic<bool> m_isSightTold = false;

    // What is told to the main thread goes with it.
    QObject m_mainThread;
    // On the worker.
    std::unique_ptr<CameraSession> m_camera;
    PhantomCameraDevice m_openCamera;
    QString m_cameraProblem;
    std::atomic<bool> m_hasEnded = false;
    Worker m_cameraWork{"hand camera"};
};

} // namespace orvane
