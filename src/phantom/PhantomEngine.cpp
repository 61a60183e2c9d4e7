/*
 * Runs the chain from the camera to the pointer across the main thread, a worker and the camera's
 * thread. activate() and deactivate() lead to follow(), which numbers a wish and posts
 * openCamera() to the worker. The open camera calls picture() on its own thread, where a detected
 * hand passes through the tracker and the pipeline, and the outcome is stored in m_seen and
 * m_sight under m_mutex. The main thread learns of it through calls queued on m_mainThread, and
 * through publish(), which polls m_seen.
 */
#include "phantom/PhantomEngine.h"

#include "foundation/OrvaneLog.h"
#include "phantom/PhantomCameraSelection.h"

#include <QCoreApplication>
#include <QPointer>

namespace orvane {

using Stage = PhantomTelemetry::Stage;
using Counter = PhantomTelemetry::Counter;

// The pipeline keeps company with members built before it. callbacks() runs here while later
// members such as m_question do not exist yet, so it may only build lambdas that capture this, and
// must not read those members.
PhantomEngine::PhantomEngine(Services services)
    : m_services(services),
      m_telemetry(services.clock),
      m_diagnostics(services.paths.logsRoot + "/phantom_pose.log"),
      m_injector(services.input, m_telemetry),
      m_pipeline({.events = m_injector,
                  .displays = services.displays,
                  .telemetry = m_telemetry,
                  .diagnostics = m_diagnostics},
                 callbacks()),
      m_tracker(m_telemetry) {}

// deactivate() only queues the closing of the camera, so the worker is drained before the members
// that its job uses are destroyed.
PhantomEngine::~PhantomEngine() {
    deactivate();
    m_cameraWork.drain();
}

// ---- Turning on and off

void PhantomEngine::activate(Mode mode) {
    setActivationMode(mode);
    // The exchange lets the setup run once for each time the engine is turned on; a repeated call
    // goes straight to the check of isActive.
    if (!m_isWanted.exchange(true)) {
        bool isTrusted =
            m_services.permissions.status(SystemPermission::accessibility) == Permissions::Status::granted;
        m_diagnostics.note("accessibilityTrusted=" + QString(isTrusted ? "true" : "false")
                           + " binary=" + QCoreApplication::applicationFilePath());
        m_telemetry.resetAll();
        m_telemetry.startPeriodicReport(5s);
        m_watchdog.start();
        publish();
    }
    // Also after a failed try.
    if (!isActive.get()) spawn(begin(), "Turning on the camera");
}

Task<> PhantomEngine::begin() {
    using Status = Permissions::Status;
    auto& permissions = m_services.permissions;
    auto status = permissions.status(SystemPermission::camera);
    if (status == Status::notDetermined) {
        // The engine may be destroyed or turned off before the person answers.
        QPointer<QObject> alive(&m_mainThread);
        status = co_await permissions.request(SystemPermission::camera);
        // Test alive first: once the engine is destroyed, even reading m_isWanted would touch
        // freed memory.
        if (!alive || !m_isWanted) co_return;
    }
    // isActive stays false here, so the next activate() asks for the status again.
    if (status != Status::granted) {
        OrvaneLog::phantom.warning("[Phantom] Camera access denied or restricted.");
        co_return;
    }
    m_plugging = m_services.cameras.changed.connect([this] { follow(); });
    follow();
}

void PhantomEngine::deactivate() {
    // Clearing the flag first makes picture() ignore further frames and tell() drop what is still
    // queued. A second call, as from the destructor, does nothing.
    if (!m_isWanted.exchange(false)) return;
    m_plugging.end();
    m_polling.end();
    m_telemetry.stopPeriodicReport();
    m_watchdog.stop();
    // The new wish number also outdates results that openCamera() has already queued, so none of
    // them can set isActive back to true below.
    follow();
    // Reset at once, because a camera takes a moment to close, and the hand must not hold a button for that long.
    m_pipeline.reset();
    isActive.set(false);
    handDetected.set(false);
    activeCameraName.set({});
    isCameraDarkOrCovered.set(false);
    OrvaneLog::phantom.info("[Phantom] Camera and overlay deactivated.");
}

void PhantomEngine::setActivationMode(Mode mode) {
    m_pipeline.setActivationMode(mode);
    // A confirmation recognised under the old mode carries the old number and is dropped.
    ++m_question;
}

void PhantomEngine::awaitNewConfirmation() {
    // Keep this order: a thumb that is being recognised right now still answers the old question.
    m_pipeline.awaitNewConfirmation();
    ++m_question;
}

void PhantomEngine::reloadCamera() {
    if (m_isWanted) follow();
}

// Gives the worker a snapshot of what is wanted, read on the main thread. If wishes 3 and 4 follow
// each other quickly, job 3 finds m_wish at 4 and returns without touching the camera.
void PhantomEngine::follow() {
    m_retry.end();
    int wish = ++m_wish;
    auto preferred = PhantomCameraSelection::preferredID(m_services.settings);
    m_cameraWork.post(
        [this, wish, isWanted = m_isWanted.load(), preferred] { openCamera(wish, isWanted, preferred); });
}

void PhantomEngine::openCamera(int wish, bool isWanted, const QString& preferred) {
    // A later wish is already on its way.
    if (wish != m_wish) return;
    auto available = m_services.cameras.all();
    auto wanted = isWanted ? PhantomCameraSelection::resolve(preferred, available) : std::nullopt;
    // An open camera is kept if it is still the wanted one and has not ended. Otherwise close it
    // before forgetHand(), because the tracker has no lock and no picture may arrive during its
    // reset.
    if (m_camera && (!wanted || wanted->id != m_openCamera.id || m_hasEnded)) {
        m_camera.reset();
        forgetHand();
    }
    QString problem;
    if (wanted && !m_camera) {
        // Clear all of this before opening. The new camera may deliver pictures or end at once,
        // and a later reset would race with its thread or erase its report.
        m_hasEnded = false;
        m_luma = {};
        m_lastPicture.reset();
        try {
            m_camera = m_services.cameras.open(wanted->id, *this);
            // Reached only if open() did not throw. After a failure m_camera stays null, which
            // leads to the retry below.
            m_openCamera = *wanted;
            OrvaneLog::phantom.info("[Phantom] Camera device attached: " + wanted->name);
        } catch (const Error& error) {
            problem = "[Phantom] Camera input error: " + error.description;
        }
    } else if (isWanted && !wanted) {
        // This case gets no timed retry; the subscription in begin() calls follow() when the
        // cameras change.
        problem = "[Phantom] No suitable video camera found.";
    }
    // Log it once, not with every try.
    if (std::exchange(m_cameraProblem, problem) != problem && !problem.isEmpty())
        OrvaneLog::phantom.warning(problem);
    // deactivate() has already cleared what the observers see.
    if (!isWanted) return;
    // Copy the state for the main thread, because m_camera and m_openCamera belong to the worker.
    auto name = m_camera ? m_openCamera.name : QString();
    bool isOpen = bool(m_camera), isThere = bool(wanted);
    QMetaObject::invokeMethod(
        &m_mainThread,
        [this, wish, name, isOpen, isThere] {
            // Check again, because a newer wish may have been made while this call was queued.
            if (wish != m_wish) return;
            // Another program uses the camera, as in a call, or it is still waking up.
            if (!isOpen && isThere) m_retry = m_services.clock.after(5s, [this] { follow(); });
            // With the name set first, an observer of isActive already finds the right one.
            activeCameraName.set(name);
            isActive.set(isOpen);
        },
        Qt::QueuedConnection);
}

// ---- Telling the main thread

void PhantomEngine::tell(std::function<void()> function) {
    QMetaObject::invokeMethod(
        &m_mainThread,
        [this, function = std::move(function)] {
            if (m_isWanted) function();
        },
        Qt::QueuedConnection);
}

PhantomTrackingPipeline::Callbacks PhantomEngine::callbacks() {
    return {.contextTargetChanged =
                [this](const PhantomContextTarget& target) {
                    tell([this, target] {
                        if (onContextTargetChanged) onContextTargetChanged(target);
                    });
                },
            .selectionChanged =
                [this](const PhantomSelection& selection) {
                    // Report the end in any case. Otherwise the outline would stay.
                    QMetaObject::invokeMethod(
                        &m_mainThread,
                        [this, selection] {
                            if (onSelectionChanged) onSelectionChanged(selection);
                        },
                        Qt::QueuedConnection);
                },
            .selectionCommitted =
                [this](const PhantomSelection& selection) {
                    tell([this, selection] {
                        if (onSelectionCommitted) onSelectionCommitted(selection);
                    });
                },
            .confirm =
                [this] {
                    // The number is taken when the thumb is recognised and compared when the call
                    // runs. If it was 7 and awaitNewConfirmation() has made it 8 since then, the
                    // thumb answers nothing.
                    tell([this, question = m_question.load()] {
                        if (onConfirm && question == m_question) onConfirm();
                    });
                }};
}

// Polls a few times a second, which is enough for people, so that the camera's thread never waits for this one.
void PhantomEngine::publish() {
    Seen seen;
    {
        std::lock_guard lock(m_mutex);
        seen = m_seen;
    }
    // Set these after the lock is released: an observer that calls sight() needs the same mutex
    // and would deadlock. Without an active camera both are false, even if m_seen still holds an
    // earlier frame.
    handDetected.set(isActive.get() && seen.handDetected);
    isCameraDarkOrCovered.set(isActive.get() && seen.cameraDark);
    // An observer may have turned the engine off.
    if (m_isWanted) m_polling = m_services.clock.after(200ms, [this] { publish(); });
}

PhantomSight PhantomEngine::sight() const {
    std::lock_guard lock(m_mutex);
    return m_sight;
}

// ---- Pictures

void PhantomEngine::picture(const CameraPicture& picture) {
    // The camera still delivers pictures while it closes.
    if (!m_isWanted) return;
    double now = seconds(m_services.clock.steady());
    if (picture.age) m_telemetry.record(Stage::cameraDelivery, seconds(*picture.age));
    // The first picture of a camera has no interval, since openCamera() cleared the time of the
    // last one.
    if (m_lastPicture) m_telemetry.record(Stage::cameraInterval, now - *m_lastPicture);
    m_lastPicture = now;
    bool isDark = m_luma.isDark(picture, now);

    std::optional<PhantomHandFrame> hand;
    if (auto joints = detect(picture)) {
        hand = m_telemetry.measure(Stage::landmarkIngest, [&] { return m_tracker.ingest(*joints, now); });
        // Without a usable palm the frame counts as one without a hand, so the pipeline gets
        // handleNoHand() and handDetected becomes false.
        if (!hand->hasUsablePalm()) {
            m_telemetry.increment(Counter::framesRejectedNoPalmAnchor);
            hand.reset();
        }
    }
    PhantomGesture gesture;
    if (hand) {
        // All displays are one area for the hand. Otherwise it would enter the next display at the far edge.
        QRectF screen;
        // The null rectangle at the start adds nothing to the union. Two displays of 1920 by 1080
        // side by side give one area of 3840 by 1080.
        for (const auto& display : m_services.displays.all()) screen |= display.bounds;
        gesture = m_telemetry.measure(Stage::gestureClassify,
                                      [&] { return m_pipeline.process(*hand, screen).gesture; });
        // Adds the time spent here to the picture's age: 40 ms of age and 12 ms of work record 52
        // ms. The pointer's own move is not included, because the injector only queues it.
        if (picture.age && gesture.movesCursor()) {
            double done = seconds(m_services.clock.steady());
            m_telemetry.record(Stage::endToEnd, done - now + seconds(*picture.age));
        }
    } else {
        m_pipeline.handleNoHand(now);
    }
    {
        std::lock_guard lock(m_mutex);
        m_seen = {.handDetected = hand.has_value(), .cameraDark = isDark};
    }
    look(picture, std::move(hand), gesture);
}

// An error gives an empty result like a picture without a hand, so the caller treats both alike,
// but only the latter counts in framesWithNoHand.
std::optional<HandJoints> PhantomEngine::detect(const CameraPicture& picture) {
    try {
        auto joints =
            m_telemetry.measure(Stage::visionPerform, [&] { return m_services.handPose.detect(picture); });
        if (!joints) m_telemetry.increment(Counter::framesWithNoHand);
        return joints;
    } catch (const Error& error) {
        // Log it once, not with every picture.
        if (std::exchange(m_lastError, error.description) != error.description)
            OrvaneLog::phantom.warning("[Phantom] Vision request error: " + error.description);
        return {};
    }
}

void PhantomEngine::dropped(int count) {
    m_telemetry.increment(Counter::cameraFramesDropped, quint64(count));
}

void PhantomEngine::ended() {
    // Set this before follow() is queued. Otherwise openCamera() would find the same id still open
    // and keep the ended session.
    m_hasEnded = true;
    m_pipeline.reset();
    tell([this] { follow(); });
}

// Called between two cameras, when no picture can come.
void PhantomEngine::forgetHand() {
    m_pipeline.reset();
    // Without this reset, joints from the new camera could be rejected as jumps from positions
    // seen by the old one.
    m_tracker.reset();
    m_services.handPose.forget();
    std::lock_guard lock(m_mutex);
    m_seen = {};
    // Keep no old picture of the person.
    m_sight = {};
}

// A small copy is cheap, and is only made when somebody looks.
static std::shared_ptr<const std::vector<quint32>> small(const CameraPicture& picture) {
    auto pixels = std::make_shared<std::vector<quint32>>(size_t(PhantomSight::width * PhantomSight::height));
    auto* out = pixels->data();
    for (int y = 0; y < PhantomSight::height; ++y) {
        // Picks one source row for each row of the copy, without blending.
        const auto* row = picture.row(picture.height * y / PhantomSight::height);
        for (int x = 0; x < PhantomSight::width; ++x) {
            // Mirrors the picture, to match the joint positions: x = 0 takes the rightmost column.
            int column = picture.width - 1 - picture.width * x / PhantomSight::width;
            // Two neighbouring pixels share four bytes: columns 6 and 7 both start at byte 12.
            // Each has its own brightness, in byte 0 or 2, and they share the colour in bytes 1
            // and 3.
            const auto* pair = row + (column & ~1) * 2;
            // Integer arithmetic in units of 1/256, where 128 rounds to the nearest value. Without
            // colour, a brightness of 16 gives 0 and 235 gives 65390, which is 255 after the
            // shift.
            int light = 298 * (row[column * 2] - 16) + 128, blue = pair[1] - 128, red = pair[3] - 128;
            // Strong colours can leave the range on both sides, and without the clamp they would
            // spill into the neighbouring channels.
            auto byte = [](int value) { return quint32(std::clamp(value >> 8, 0, 255)); };
            *out++ = 0xff000000 | byte(light + 409 * red) << 16 | byte(light - 100 * blue - 208 * red) << 8
                     | byte(light + 516 * blue);
        }
    }
    return pixels;
}

void PhantomEngine::look(const CameraPicture& picture, std::optional<PhantomHandFrame> hand,
                         const PhantomGesture& gesture) {
    auto wish = m_sightWish.load();
    if (wish == Wish::nothing) return;
    PhantomSight sight{.hand = std::move(hand), .gesture = gesture};
    // Made before the lock is taken, so that sight() never waits for the conversion.
    if (wish == Wish::handAndPicture) sight.picture = small(picture);
    {
        std::lock_guard lock(m_mutex);
        // With neither a hand nor a picture, before or now, there is nothing new to draw and no
        // signal is sent.
        bool isSame = !sight.hand && !m_sight.hand && !sight.picture && !m_sight.picture;
        m_sight = std::move(sight);
        if (isSame) return;
    }
    // A busy main thread gets one call, not a queue of them.
    if (m_isSightTold.exchange(true)) return m_telemetry.increment(Counter::rendererFramesSkipped);
    QMetaObject::invokeMethod(
        &m_mainThread,
        [this] {
            // Clear the flag before sending, so that a frame arriving while the observers run
            // queues another call.
            m_isSightTold = false;
            sightChanged.send();
        },
        Qt::QueuedConnection);
}

} // namespace orvane
