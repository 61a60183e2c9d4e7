/*
 * Works out how far the person has got with the voice and the thumb, anew on each read, from
 * permissions, models and a few flags. Listening comes in through listenWith(), the camera's
 * findings through setHandSeen() and seeThumb(). A name once heard stays heard; a thumb once seen
 * is forgotten only when a new test starts.
 */
#include "ui/setup/TryOut.h"

namespace orvane {

TryOut::TryOut(OrvaneCore& core, WorkingPermissions& permissions) : m_core(core), m_permissions(permissions) {
    auto tell = [this](auto&) { Q_EMIT changed(); };
    m_subscriptions.push_back(permissions.statuses().observe(tell));
    m_subscriptions.push_back(core.models.observe(tell));
}

// Only the first call counts. The page may be open and listening may be on already, so both are
// passed on at the end.
void TryOut::listenWith(SpokenRequests& requests) {
    if (m_requests) return;
    m_requests = &requests;
    m_permissions.follow(requests);
    m_subscriptions.push_back(requests.isListening.observe([this](bool listening) { follow(listening); }));
    m_subscriptions.push_back(requests.listeningLevel.observe([this](float) { Q_EMIT levelChanged(); }));
    m_subscriptions.push_back(requests.isMicMuted.observe([this](bool) { Q_EMIT changed(); }));
    requests.setTrying(m_isShown);
    follow(requests.isListening.get());
}

void TryOut::setShown(bool shown) {
    if (std::exchange(m_isShown, shown) == shown) return;
    if (!shown) stopCameraTest();
    if (m_requests) m_requests->setTrying(shown);
}

void TryOut::follow(bool isListening) {
    m_hasHeardName |= isListening && m_isShown;
    Q_EMIT changed();
}

// The order matters: a muted or forbidden microphone hides an earlier success, but that success
// outranks missing models.
TryOut::Voice TryOut::voice() const {
    bool isMuted = m_requests && m_requests->isMicMuted.get();
    if (isMuted || !m_permissions.isGranted(SystemPermission::microphone)) return Voice::NoMicrophone;
    if (m_hasHeardName) return Voice::Heard;
    const auto& models = m_core.models.state();
    if (!models.speechModelsReady) return models.speechDownloading ? Voice::ModelOnItsWay : Voice::NoModel;
    return m_requests ? Voice::Waiting : Voice::Starting;
}

double TryOut::level() const {
    // A level of 0.05 becomes 0.6, and from about 0.083 upwards the result stays at 1.
    return m_requests ? std::min(double(m_requests->listeningLevel.get()) * 12, 1.0) : 0;
}

void TryOut::startCameraTest() {
    m_hasSeenThumb = m_isHandSeen = false;
    m_isTestingThumb = true;
    if (onCameraTest) onCameraTest(true);
    Q_EMIT changed();
}

void TryOut::stopCameraTest() {
    // Only a running test is ended, so repeated calls do not report to onCameraTest again.
    if (!std::exchange(m_isTestingThumb, false)) return;
    m_isHandSeen = false;
    if (onCameraTest) onCameraTest(false);
    Q_EMIT changed();
}

void TryOut::setHandSeen(bool seen) {
    m_isHandSeen = seen && m_isTestingThumb;
    Q_EMIT changed();
}

void TryOut::seeThumb() {
    m_hasSeenThumb = true;
    stopCameraTest();
}

TryOut::Thumb TryOut::thumb() const {
    if (!m_permissions.isGranted(SystemPermission::camera)) return Thumb::NoCamera;
    if (m_hasSeenThumb) return Thumb::Seen;
    if (!m_isTestingThumb) return Thumb::Untried;
    return m_isHandSeen ? Thumb::Holding : Thumb::Searching;
}

} // namespace orvane
