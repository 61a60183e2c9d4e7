#include "app/OnboardingCoordinator.h"

#include "base/Files.h"
#include "foundation/OrvaneLog.h"

#include <QFileInfo>

namespace orvane {

bool OnboardingCoordinator::isCompleted() const { return QFileInfo::exists(mark()); }

void OnboardingCoordinator::setCompleted() const {
    try {
        Files::write(mark(), {});
    } catch (const Error& error) {
        // The setup opens once more at the next start.
        OrvaneLog::app.warning("[Setup] The end of the setup could not be kept: " + error.description);
    }
}

void OnboardingCoordinator::show(OrvaneRuntime* running) {
    if (m_window) return m_window->bringToFront();
    auto& core = m_services.core;
    m_isFinished = false;
    m_setup = std::make_unique<SetupModel>(core);
    m_setup->onNeedsRuntime = [this] { connect(m_services.startRuntime()); };
    m_setup->onLoadModels = [this] { m_services.models.accept(); };
    m_setup->onRefocus = [this] { m_window->bringToFront(); };
    // The window is deleted later, because its button is still handling the click.
    m_setup->onFinish = [this] {
        setCompleted();
        m_isFinished = true;
        m_window->close();
    };
    if (running) connect(*running);

    QVariantMap properties{{"setup", QVariant::fromValue(m_setup.get())}};
    if (running) properties["orb"] = QVariant::fromValue(&running->orb().model());
    m_window = std::make_unique<ViewWindow>(m_services.engine, core.computer.displays,
                                            ViewWindow::View{"setup/SetupAssistantView", properties});
    m_window->onClose = [this] { closedByPerson(); };
    // The pages of the setup say the same as the notices.
    m_services.island.setNoticesWait(true);
    m_window->setTitle(L10n::Key::suWindowTitle, core.kernel->languageMode());
    m_window->bringToFront();
    // Stores even the first page, so that an unfinished setup opens again at the next start.
    m_setup->go(m_setup->step());
}

void OnboardingCoordinator::showModel() {
    if (!m_window) return;
    m_setup->go(SetupStep::model);
    m_window->bringToFront();
}

void OnboardingCoordinator::connect(OrvaneRuntime& runtime) {
    if (m_hand) return;
    auto& tryOut = *m_setup->tryOut();
    tryOut.onCameraTest = [&runtime, &tryOut](bool needed) {
        runtime.testThumb(needed ? [&tryOut] { tryOut.seeThumb(); } : std::function<void()>());
    };
    m_hand = runtime.gestures().handDetected().observe([&tryOut](bool seen) { tryOut.setHandSeen(seen); });
    tryOut.listenWith(runtime.requests());
    m_setup->setKeys({.chat = runtime.chatKey(),
                      .talk = runtime.requests().talkKey(),
                      .gestures = runtime.gestures().shortcut()});
}

void OnboardingCoordinator::close() {
    m_services.island.setNoticesWait(false);
    m_hand.end();
    // The window goes first, because its view still uses the model.
    m_window.reset();
    m_setup.reset();
}

void OnboardingCoordinator::closedByPerson() {
    close();
    m_services.startRuntime();
    m_services.onClosed(m_isFinished);
}

} // namespace orvane
