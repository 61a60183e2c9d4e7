// The orb on the screen: when it shows and when it goes, and where it is. Main thread.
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
    // All of it outlives the controller.
    struct Surroundings {
        QQmlEngine& engine;
        Displays& displays;
        Clock& clock;
        Settings& settings;
    };

    explicit OrbController(Surroundings surroundings);

    std::function<void()> onTap, onDoubleTap;

    // What it lets one see.
    OrbModel& model() { return m_model; }
    OrbMode mode() const { return m_mode; }

    // Into view, whatever the person sent it away for. One that hides goes again when nothing happens.
    void wake();
    // Out of sight until something happens.
    void sleep();
    // Whether Orvane does anything that the person may want to see.
    void setActive(bool active);
    // The person has changed its settings.
    void reload();

    // For one that hides: it was not there, it is to be seen once.
    void greet() {
        if (m_mode == OrbMode::autoHide) wake();
    }
    // For good.
    void end();

    const KeyablePanel& panel() const { return m_panel; }

private:
    enum class Visibility { shown, hiding, hidden };

    void connectView();
    void show(bool animated = true);
    void hide();
    void finishHide();
    // Whether it can: not where nothing is transparent, nor for who wants it still.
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
