// The hand in front of the camera, as the person meets it: the switch for it and its key, the card with the camera's picture,
// and the question about a region that they frame. Main thread.
#pragma once

#include "phantom/PhantomEngine.h"
#include "platform/OwnKey.h"
#include "shell/OrvaneCore.h"
#include "ui/island/IslandModel.h"
#include "ui/phantom/PhantomCardWindow.h"
#include "ui/phantom/PhantomOverlayWindow.h"
#include "ui/phantom/PhantomSelectionWindow.h"
#include "ui/settings/GesturesSettingsPane.h"
#include "voice/LifecycleCommand.h"

namespace orvane {

class Gestures {
public:
    Gestures(OrvaneCore& core, QQmlEngine& engine, IslandModel& island);
    ~Gestures();

    // Gives the new state; nothing where the camera may not be used.
    std::optional<bool> turn(GestureCommand command);

    // The person has turned them on, or found them so.
    const Observable<bool>& isOn() const { return m_isOn; }

    // A thumb was held up for a second, for whatever the person has before them.
    std::function<void()> onThumbsUp;
    // What the camera sees is too dark for a hand.
    std::function<void(bool dark)> onCameraDark;
    // Something is shown that a thumb can confirm, or no longer. The camera is on for it where it can be; says whether a
    // thumb can be seen.
    bool watchForThumb(bool needed);
    // The same while the person only tries their thumb.
    void testThumb(bool on);
    const Observable<bool>& handDetected() const { return m_hand.handDetected; }

    // The events of a question about a region.
    void show(const AgentEvent::Event& event, const PhantomSelection& region);

    // The hand's window, which is there while the camera is on, and the camera's picture in it: as the person wants them.
    const Observable<bool>& showsWindow() const { return m_showsWindow; }
    const Observable<bool>& showsPicture() const { return m_showsPicture; }
    void showWindow(bool shows);
    void showPicture(bool shows);
    // All of that for the settings.
    GesturesSettingsPane::Controls controls();

    // For reports of problems; empty while no picture was seen.
    QString report() {
        return m_hand.telemetry().observedCameraFPS() ? m_hand.telemetry().summary() : QString();
    }

    // Before the application quits: the camera is off, and no button is held.
    void end();

    // Of the key that turns gestures on and off; empty without one.
    const Observable<QString>& shortcut() const { return m_shortcut; }

private:
    void follow();
    void askForPointer();
    bool canSee() const;
    void updateOverlay();
    void connectEngine();
    void followSettings();
    void registerShortcut();
    void askAbout(const PhantomSelection& region);
    struct RegionCard;
    RegionCard& freeCard();
    AppLanguage language() const { return m_core.kernel->languageMode().language(); }

    OrvaneCore& m_core;
    QQmlEngine& m_engine;
    IslandModel& m_island;
    PhantomEngine m_hand;
    // Made when they are first needed.
    std::unique_ptr<PhantomOverlayWindow> m_overlay;
    std::unique_ptr<PhantomSelectionWindow> m_outline;
    std::vector<std::unique_ptr<RegionCard>> m_cards;
    bool m_isThumbNeeded = false, m_isThumbTested = false;
    Observable<bool> m_showsWindow{true}, m_showsPicture{true};
    Observable<bool> m_isOn;
    bool m_hasAskedForPointer = false;
    Observable<QString> m_shortcut;
    OwnKey m_key;
    std::vector<Subscription> m_subscriptions;
};

} // namespace orvane
