// The orb on the screen: when it appears and disappears, and its place. Main thread.
//
//     OrbController orb(surroundings);
//     orb.onTap = [&] { island.toggleChat(); };
//     orb.setActive(true);        // comes into view, if the person wants it there
#pragma once

#include "base/Clock.h"
#include "platform/Displays.h"
#include "ui/orb/OrbHostingView.h"
#include "ui/orb/OrbMode.h"
#include "ui/orb/OrbModel.h"
#include "ui/window/KeyablePanel.h"

#include <QVariantAnimation>

namespace orvane {

class OrbController {
public:
    // These objects must outlive the controller.
    struct Surroundings {
        QQmlEngine& engine;
        Displays& displays;
        Clock& clock;
        Settings& settings;
    };

    explicit OrbController(Surroundings surroundings);

    std::function<void()> onTap, onDoubleTap;

    OrbModel& model() { return m_model; }
    OrbMode mode() const { return m_mode; }

    // Shows the orb even if the person sent it away. With auto-hide it goes again when nothing happens.
    void wake();
    // Hides the orb until something happens.
    void sleep();
    // Whether Orvane is doing anything that the person may want to see.
    void setActive(bool active);
    // Call this when the settings of the orb have changed.
    void reload();

    // Shows an orb with auto-hide once, so that the person knows of it.
    void greet() {
        if (m_mode == OrbMode::autoHide) wake();
    }
    // Hides the orb for good.
    void end();

    const KeyablePanel& panel() const { return m_panel; }

private:
    enum class Visibility { shown, hiding, hidden };

    void connectView();
    void show(bool animated = true);
    void hide();
    void finishHide();
    // False without transparency, or if the person wants less motion.
    bool fades() const;
    void fade(double to, std::chrono::milliseconds duration, QEasingCurve::Type curve);
    bool isWanted() const;
    void reconsider();
    void scheduleHide();
    void hover(bool inside);
    void drag(QPointF way);
    void dragEnded();
    void moveTo(QPointF centre);
    void keepOnScreen();
    QPointF restoredCentre() const;

    Surroundings m_around;
    OrbModel m_model;
    KeyablePanel m_panel;
    QVariantAnimation m_fade;
    OrbMode m_mode;
    double m_idleSeconds;
    QPointF m_centre;
    Visibility m_visibility = Visibility::hidden;
    bool m_active = false;
    bool m_hovering = false;
    bool m_asleep = false;
    bool m_dragging = false;
    bool m_ended = false;
    Subscription m_hideTimer, m_screens;
};

} // namespace orvane
