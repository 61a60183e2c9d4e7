/*
 * Publishes the system's permissions, corrected by whether a camera and a microphone can be used.
 * look() rebuilds the whole map from the system and the remembered devices, so its callers only
 * update what they know and call it. A one-second timer repeats this and starts a task that looks
 * for a microphone.
 */
#include "ui/settings/WorkingPermissions.h"

#include "platform/Cameras.h"
#include "platform/Microphone.h"

namespace orvane {

using Status = Permissions::Status;

WorkingPermissions::WorkingPermissions(Platform computer, Clock& clock)
    : m_computer(computer), m_clock(clock) {
    auto& cameras = m_computer.cameras;
    auto lookForCamera = [this, &cameras] {
        m_hasCamera = !cameras.all().empty();
        look();
    };
    m_cameras = cameras.changed.connect(lookForCamera);
    lookForCamera();
    lookAgain();
}

void WorkingPermissions::follow(const SpokenRequests& requests) {
    m_requests = &requests;
    look();
}

Task<> WorkingPermissions::request(SystemPermission permission, std::stop_token life) {
    co_await m_computer.permissions.request(permission);
    if (!life.stop_requested()) look();
}

void WorkingPermissions::look() {
    Statuses now;
    for (auto permission : allSystemPermissions) now[permission] = m_computer.permissions.status(permission);
    auto& camera = now[SystemPermission::camera];
    // Only a granted permission is lowered; one not yet asked for keeps its status.
    if (!m_hasCamera && camera == Status::granted) camera = Status::denied;
    auto& microphone = now[SystemPermission::microphone];
    bool isSilent = m_requests && m_requests->microphone().get() == AudioCaptureService::State::failed;
    // A failed recording, by contrast, overrides whatever the system says.
    if ((!m_hasMicrophone && microphone == Status::granted) || isSilent) microphone = Status::denied;
    m_statuses.set(std::move(now));
}

Task<> WorkingPermissions::lookForMicrophone(std::stop_token life) {
    auto& microphone = m_computer.microphone;
    bool exists = co_await microphone.exists();
    throwIfStopped(life);
    // Stores the new answer and compares it with the old one; the initial true means that finding
    // a microphone at first changes nothing.
    if (std::exchange(m_hasMicrophone, exists) != exists) look();
}

void WorkingPermissions::lookAgain() {
    look();
    spawn(lookForMicrophone(m_life.stop()), "Looking for a microphone");
    m_timer = m_clock.after(1s, [this] { lookAgain(); });
}

} // namespace orvane
