// Hand gestures: their switch and key, the window with the camera's picture, and questions about a region. Main thread.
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

    // Returns the new state, or nothing if the camera cannot be used.
    std::optional<bool> turn(GestureCommand command);

    const Observable<bool>& isOn() const { return m_isOn; }

    // The person held a thumb up for a second.
    std::function<void()> onThumbsUp;
    // The camera's picture is too dark to show a hand.
    std::function<void(bool dark)> onCameraDark;
    // Turns the camera on while a thumbs-up is needed. Returns whether one can be seen.
    bool watchForThumb(bool needed);
    // The same for a test, which confirms nothing.
    void testThumb(bool on);
    const Observable<bool>& handDetected() const { return m_hand.handDetected; }

    // Shows an event of the question about a region.
    void show(const AgentEvent::Event& event, const PhantomSelection& region);

    // Whether the person wants the hand's window while the camera is on, and the camera's picture in it.
    const Observable<bool>& showsWindow() const { return m_showsWindow; }
    const Observable<bool>& showsPicture() const { return m_showsPicture; }
    void showWindow(bool shows);
    void showPicture(bool shows);
    GesturesSettingsPane::Controls controls();

    // For problem reports; empty until the camera has delivered a picture.
    QString report() {
        return m_hand.telemetry().observedCameraFPS() ? m_hand.telemetry().summary() : QString();
    }

    // Before the application quits: turns the camera off and releases a held mouse button.
    void end();

    // The name of the key that turns gestures on and off; empty without one.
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
    // Created on first use.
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
