#include "app/Gestures.h"

#include "foundation/Announcements.h"
#include "foundation/OrvaneLog.h"
#include "phantom/GestureShortcut.h"
#include "phantom/PhantomCameraSelection.h"
#include "platform/HotKeys.h"
#include "platform/Permissions.h"

#include <QKeySequence>

namespace orvane {

// The card beside a region of the screen, and the request about that region.
struct Gestures::RegionCard {
    RegionCard(OrvaneCore& core, QQmlEngine& engine)
        : model(core.clock), window(engine, core.computer.displays, model) {}

    PhantomSelection region;
    bool wasAsked = false;
    PhantomCardModel model;
    PhantomCardWindow window;
};

Gestures::Gestures(OrvaneCore& core, QQmlEngine& engine, IslandModel& island)
    : m_core(core),
      m_engine(engine),
      m_island(island),
      m_hand({.cameras = core.computer.cameras,
              .handPose = core.computer.handPose,
              .displays = core.computer.displays,
              .input = core.computer.input,
              .permissions = core.computer.permissions,
              .clock = core.clock,
              .settings = core.settings,
              .paths = core.paths}),
      m_isOn(core.settings.boolean(PhantomConfig::enabledSetting).value_or(false)),
      m_key(core.computer.hotKeys, core.clock) {
    m_hand.setConfig(PhantomConfig::configured(core.settings));
    connectEngine();
    followSettings();
    m_subscriptions.push_back(m_key.key().observe([this](const auto& key) {
        auto choice = std::ranges::find(GestureShortcut::all, key, &GestureShortcut::key);
        m_shortcut.set(choice == GestureShortcut::all.end() ? "" : choice->name);
    }));
    registerShortcut();
    follow();
}

Gestures::~Gestures() = default;

// ---- On and off

std::optional<bool> Gestures::turn(GestureCommand command) {
    bool on = command == GestureCommand::toggle ? !m_isOn.get() : command == GestureCommand::on;
    if (on && !canSee()) {
        m_island.apply(IslandState::Raise{IslandState::Notice::camera});
        m_island.show(L10n::text(L10n::Key::gesturesNeedCamera, language()));
        return {};
    }
    m_island.apply(IslandState::Clear{IslandState::Notice::camera});
    m_core.settings.set(PhantomConfig::enabledSetting, on);
    m_isOn.set(on);
    follow();
    OrvaneLog::phantom.info(QString("[Phantom] Hand gestures ") + (on ? "on" : "off"));
    m_island.show(L10n::text(on ? L10n::Key::gesturesOn : L10n::Key::gesturesOff, language()));
    return on;
}

// Some desktops let no program move the pointer without permission.
void Gestures::askForPointer() {
    auto status = m_core.computer.permissions.status(SystemPermission::inputMonitoring);
    if (status != Permissions::Status::notDetermined || std::exchange(m_hasAskedForPointer, true)) return;
    m_core.notifications.post(Announcement::orvaneNeedsPermission,
                              {{"notice", "inputMonitoring"}, {"asks", true}});
}

// The camera is on only for gestures, or while something waits for a thumbs-up.
void Gestures::follow() {
    using Mode = PhantomEngine::Mode;
    bool wantsThumb = m_isThumbNeeded || m_isThumbTested;
    if (m_isOn.get()) askForPointer();
    if (!m_isOn.get() && !wantsThumb) return m_hand.deactivate();
    m_hand.activate(wantsThumb ? Mode::approvalOnly : Mode::fullControl);
}

bool Gestures::canSee() const {
    auto& computer = m_core.computer;
    return computer.permissions.status(SystemPermission::camera) != Permissions::Status::denied
           && !PhantomCameraSelection::availableDevices(computer.cameras).empty();
}

bool Gestures::watchForThumb(bool needed) {
    m_isThumbNeeded = needed && canSee();
    follow();
    // A thumb that is still up from the last question must not answer the new one.
    if (needed) m_hand.awaitNewConfirmation();
    return m_isThumbNeeded;
}

void Gestures::testThumb(bool on) {
    m_isThumbTested = on;
    follow();
}

void Gestures::end() {
    m_subscriptions.clear();
    m_key.letGo();
    m_hand.deactivate();
    updateOverlay();
}

void Gestures::registerShortcut() {
    auto wished = GestureShortcut::stored(m_core.settings);
    std::vector<QKeyCombination> choices;
    for (const auto& choice : GestureShortcut::all)
        choices.insert(wished == choice.name ? choices.begin() : choices.end(), choice.key);
    if (wished == GestureShortcut::none) choices.clear();
    m_key.take(choices, L10n::text(L10n::Key::stGesturesToggle, language()),
               [this] { turn(GestureCommand::toggle); });
    OrvaneLog::app.info("[Phantom] Shortcut " + (m_shortcut.get().isEmpty() ? "none" : m_shortcut.get()));
}

// ---- What the hand does

static Task<> askForScreen(Permissions& permissions) {
    co_await permissions.request(SystemPermission::screenRecording);
}

void Gestures::connectEngine() {
    m_hand.onConfirm = [this] {
        if (onThumbsUp) onThumbsUp();
    };
    m_hand.onSelectionChanged = [this](const PhantomSelection& selection) {
        if (!m_outline)
            m_outline = std::make_unique<PhantomSelectionWindow>(m_engine, m_core.computer.displays);
        m_outline->show(selection);
    };
    m_hand.onSelectionCommitted = [this](const PhantomSelection& selection) { askAbout(selection); };
    // Asks while the person is still framing, so that the picture is ready for their question.
    m_hand.onContextTargetChanged = [this](auto&) {
        auto& permissions = m_core.computer.permissions;
        if (permissions.status(SystemPermission::screenRecording) == Permissions::Status::notDetermined)
            spawn(askForScreen(permissions), "Asking for the screen");
    };
    m_subscriptions.push_back(m_hand.isActive.observe([this](bool) { updateOverlay(); }));
    m_subscriptions.push_back(
        m_hand.handDetected.observe([this](bool detected) { m_island.setHandTracked(detected); }));
    m_subscriptions.push_back(m_hand.isCameraDarkOrCovered.observe([this](bool dark) {
        if (onCameraDark) onCameraDark(dark);
    }));
    // A thumb that is already up was not meant for the new approval.
    m_subscriptions.push_back(
        m_core.kernel->approvals().observe([this](auto&) { m_hand.awaitNewConfirmation(); }));
}

// The window shows what the camera sees, so it closes with the camera.
void Gestures::updateOverlay() {
    bool shows = m_hand.isActive.get() && m_showsWindow.get();
    if (shows && !m_overlay)
        m_overlay = std::make_unique<PhantomOverlayWindow>(m_engine, m_core.computer.displays, m_hand);
    if (!m_overlay) return;
    m_overlay->setShowsPicture(m_showsPicture.get());
    if (m_overlay->isVisible() == shows) return;
    shows ? m_overlay->show() : m_overlay->hide();
}

void Gestures::showWindow(bool shows) {
    m_showsWindow.set(shows);
    updateOverlay();
}

void Gestures::showPicture(bool shows) {
    m_showsPicture.set(shows);
    // The picture is shown only in that window.
    showWindow(shows || m_showsWindow.get());
}

GesturesSettingsPane::Controls Gestures::controls() {
    return {.shortcut = &m_shortcut,
            .showsPicture = &m_showsPicture,
            .showsWindow = &m_showsWindow,
            .turn = [this](bool on) { turn(on ? GestureCommand::on : GestureCommand::off); },
            .takeShortcut = [this] { registerShortcut(); },
            .showPicture = [this](bool shows) { showPicture(shows); },
            .showWindow = [this](bool shows) { showWindow(shows); }};
}

void Gestures::followSettings() {
    m_subscriptions.push_back(m_core.settings.observe([this](const QString& key) {
        if (key == PhantomCameraSelection::setting) m_hand.reloadCamera();
        if (key == PhantomConfig::feelSetting) m_hand.setConfig(PhantomConfig::configured(m_core.settings));
    }));
}

// ---- A question about a region

// A card whose question is still being answered is not reused.
Gestures::RegionCard& Gestures::freeCard() {
    auto& kernel = *m_core.kernel;
    auto isFree = [&](const auto& card) { return !card->wasAsked || !kernel.isBusy(); };
    if (auto free = std::ranges::find_if(m_cards, isFree); free != m_cards.end()) return **free;
    auto& card = *m_cards.emplace_back(std::make_unique<RegionCard>(m_core, m_engine));
    card.model.onAsk = [&card, &kernel](const QString& question) {
        card.wasAsked = kernel.ask(question, card.region);
        return card.wasAsked;
    };
    card.model.onRead = [&kernel](const QUuid& id) { kernel.approvalRouter().noteRead(id); };
    card.model.onApprove = [&kernel](const QUuid& id) { kernel.approvalRouter().approveFromPhantomCard(id); };
    card.model.onDeny = [&kernel](const QUuid& id) { kernel.approvalRouter().denyFromPhantomCard(id); };
    card.model.onGoToPreview = [this] { m_island.goToQuestion(); };
    card.model.onDismiss = [&card] { card.window.hide(); };
    return card;
}

void Gestures::askAbout(const PhantomSelection& region) {
    auto& card = freeCard();
    card.region = region;
    card.wasAsked = false;
    card.model.begin();
    card.window.present(region);
}

void Gestures::show(const AgentEvent::Event& event, const PhantomSelection& region) {
    auto card = std::ranges::find_if(m_cards, [&](const auto& one) { return one->region == region; });
    if (card != m_cards.end()) (*card)->model.apply(event, language());
}

} // namespace orvane
