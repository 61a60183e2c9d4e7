// Turns hand control with the camera on and off. Each wish to turn it on or off has a number. Slow work (asking for the
// camera, opening it, a picture on its way) counts only for the wish that started it, so the last wish always wins. A
// camera that is plugged in later is used. Main thread.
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
    // When this returns, the camera is off and no button is held.
    ~PhantomEngine() override;

    // If the engine is already on, only the mode changes.
    void activate(Mode mode);
    void deactivate();
    bool isWanted() const { return m_isWanted; }
    void setActivationMode(Mode mode);
    // Something new needs a confirmation. Only a thumb that comes up after this call counts.
    void awaitNewConfirmation();
    // Call this when the person has chosen another camera.
    void reloadCamera();
    void setConfig(const PhantomConfig& config) { m_pipeline.setConfig(config); }

    // The camera delivers pictures.
    Observable<bool> isActive{false};
    Observable<QString> activeCameraName;
    Observable<bool> handDetected{false};
    Observable<bool> isCameraDarkOrCovered{false};

    std::function<void()> onConfirm;
    std::function<void(const PhantomSelection&)> onSelectionChanged;
    std::function<void(const PhantomSelection&)> onSelectionCommitted;
    // Framing began on this display.
    std::function<void(const PhantomContextTarget&)> onContextTargetChanged;

    // What the camera sees now. `sightChanged` reports each change while somebody wants it.
    enum class Wish { nothing, hand, handAndPicture };
    void showSight(Wish wish) { m_sightWish = wish; }
    Signal<> sightChanged;
    PhantomSight sight() const;

    PhantomTelemetry& telemetry() { return m_telemetry; }
    PhantomPoseDiagnostics& diagnostics() { return m_diagnostics; }

private:
    // What the person sees of the last frame. Another thread writes it.
    struct Seen {
        bool handDetected = false;
        bool cameraDark = false;
    };

    Task<> begin();
    void follow();
    void openCamera(int wish, bool isWanted, const QString& preferred);
    void publish();
    PhantomTrackingPipeline::Callbacks callbacks();
    // Runs the function on the main thread, unless hand control was turned off by then.
    void tell(std::function<void()> function);

    // These run on the camera's thread.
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
    // Counts the questions that a thumb can answer.
    std::atomic<int> m_question = 0;
    Subscription m_plugging, m_polling, m_retry;

    // Used by the camera's thread. Only one exists at a time.
    PhantomLandmarkTracker m_tracker;
    LumaMonitor m_luma;
    std::optional<double> m_lastPicture;
    QString m_lastError;

    mutable std::mutex m_mutex;
    Seen m_seen;
    PhantomSight m_sight;
    std::atomic<Wish> m_sightWish = Wish::nothing;
    std::atomic<bool> m_isSightTold = false;

    // Destroying it drops the calls that wait for the main thread.
    QObject m_mainThread;
    // Used on the worker.
    std::unique_ptr<CameraSession> m_camera;
    PhantomCameraDevice m_openCamera;
    QString m_cameraProblem;
    std::atomic<bool> m_hasEnded = false;
    Worker m_cameraWork{"hand camera"};
};

} // namespace orvane
