/*
 * Decides when the orb is in view and where, from its mode, activity, the pointer and the stored
 * settings. Changes of activity and settings end in `reconsider`, which shows the orb, hides it or
 * starts the idle timer. `show` and `hide` drive `m_visibility`, and a completed fade out ends in
 * `finishHide`, which takes the window away. Moves go through `moveTo`, which keeps `m_centre` and
 * the window together, while the stored centre is written only when a drag ends.
 */
#include "ui/orb/OrbController.h"

#include "platform/DisplayAt.h"
#include "ui/QmlModule.h"
#include "ui/orb/NimbetGeometry.h"
#include "ui/theme/OrvaneTheme.h"
#include "ui/window/WindowServer.h"

namespace orvane {

// `m_panel` holds the address of `m_model`, so the model is declared before the panel and
// destroyed after it.
OrbController::OrbController(Surroundings surroundings)
    : m_around(surroundings),
      m_panel(surroundings.engine, surroundings.displays,
              {"orb/OrbPanel", {{"orb", QVariant::fromValue(&m_model)}}}),
      m_mode(storedOrbMode(surroundings.settings)),
      m_idleSeconds(orbIdleSeconds(surroundings.settings)) {
    m_panel.setTitle("Orvane");
    m_panel.resize(NimbetGeometry::side, NimbetGeometry::side);
    m_panel.view().setVisible(false);
    moveTo(restoredCentre());
    connectView();
    // The orb also returns to its place when that screen is back.
    m_screens = m_around.displays.changed.connect([this] {
        if (!m_dragging) moveTo(restoredCentre());
    });
    // With auto-hide the orb starts hidden, until `greet`, `wake` or activity brings it out.
    if (m_mode == OrbMode::always) show(false);
}

void OrbController::connectView() {
    auto& view = static_cast<OrbHostingView&>(m_panel.view());
    view.onTap = [this] { onTap(); };
    view.onDoubleTap = [this] { onDoubleTap(); };
    view.onHover = [this](bool inside) { hover(inside); };
    view.onDrag = [this](QPointF way) { drag(way); };
    view.onDragEnded = [this] { dragEnded(); };
    // If the window manager closes the orb, it is only sent to sleep.
    m_panel.onClose = [this] { sleep(); };
    QObject::connect(&m_fade, &QVariantAnimation::valueChanged, &m_panel,
                     [this](const QVariant& opacity) { m_panel.view().setOpacity(opacity.toDouble()); });
    QObject::connect(&m_fade, &QVariantAnimation::finished, &m_panel, [this] { finishHide(); });
}

// ---- Whether it shows

bool OrbController::isWanted() const {
    // Sleep and `never` outrank activity and the pointer, so they are tested first.
    if (m_asleep || m_mode == OrbMode::never) return false;
    return m_mode == OrbMode::always || m_active || m_hovering;
}

void OrbController::reconsider() {
    m_hideTimer.end();
    if (isWanted()) {
        show();
    } else if (m_mode == OrbMode::autoHide && !m_asleep && m_visibility != Visibility::hidden) {
        // An orb in view gets its idle time first. One that is asleep or set to `never` goes at
        // once.
        scheduleHide();
    } else {
        hide();
    }
}

void OrbController::scheduleHide() {
    auto delay = std::chrono::duration_cast<Duration>(std::chrono::duration<double>(m_idleSeconds));
    m_hideTimer = m_around.clock.after(delay, [this] {
        // `wake` starts this timer even under a resting pointer, and a drag does not end it, so
        // the state is checked again when the time is up.
        if (!m_active && !m_hovering && !m_dragging) hide();
    });
}

void OrbController::wake() {
    m_asleep = false;
    if (m_mode == OrbMode::never) return;
    show();
    if (m_mode == OrbMode::autoHide && !m_active) scheduleHide();
}

void OrbController::sleep() {
    m_asleep = true;
    hide();
}

void OrbController::setActive(bool active) {
    if (std::exchange(m_active, active) == active) return;
    // Only the start of activity ends sleep. When activity stops, a sleeping orb stays asleep.
    if (active) m_asleep = false;
    reconsider();
}

void OrbController::hover(bool inside) {
    m_hovering = inside;
    if (inside) {
        m_hideTimer.end();
    } else if (m_mode == OrbMode::autoHide && !m_active && m_visibility == Visibility::shown) {
        // The idle time begins anew each time the pointer leaves: with 20 seconds, an orb left
        // after 15 still stays for 20 more.
        scheduleHide();
    }
}

void OrbController::reload() {
    m_idleSeconds = orbIdleSeconds(m_around.settings);
    moveTo(restoredCentre());
    auto mode = storedOrbMode(m_around.settings);
    // A newly chosen mode ends sleep. This has to come before `reconsider`, which would otherwise
    // keep the orb hidden.
    if (std::exchange(m_mode, mode) != mode) m_asleep = false;
    reconsider();
}

void OrbController::end() {
    m_ended = true;
    m_hideTimer.end();
    m_fade.stop();
    // `stop` does not send `finished`, and `finishHide` acts only on an orb that is hiding, so the
    // state is set and the call made by hand.
    m_visibility = Visibility::hiding;
    finishHide();
}

// ---- Coming and going

bool OrbController::fades() const {
    return WindowServer::connection() && WindowServer::isComposited()
           && !QmlModule::theme(m_around.engine).reduceMotion();
}

void OrbController::fade(double to, std::chrono::milliseconds duration, QEasingCurve::Type curve) {
    m_fade.stop();
    // Starts at the present opacity, because the last fade may still be running.
    m_fade.setStartValue(m_panel.view().opacity());
    m_fade.setEndValue(to);
    m_fade.setEasingCurve(curve);
    m_fade.setDuration(int(duration.count()));
    m_fade.start();
}

void OrbController::show(bool animated) {
    if (m_ended || m_visibility == Visibility::shown) return;
    // An orb caught while hiding is not new: at opacity 0.4 it fades back in from 0.4 instead of
    // jumping to 0 first.
    bool isNew = std::exchange(m_visibility, Visibility::shown) == Visibility::hidden;
    m_panel.view().setVisible(true);
    // This also sets the window's size again, so it comes before the disc is centred in that size.
    keepOnScreen();
    // Clicks beside the orb reach what lies beneath. Without transparency the soft edge would be black, so it is left out.
    bool isSoft = !WindowServer::connection() || WindowServer::isComposited();
    // The radius is 61.5 with the soft edge and 59 without. In a window of 124 the centre is at
    // 62, so the larger disc leaves 0.5 free on each side.
    double radius = isSoft ? NimbetGeometry::interactiveRadius : NimbetGeometry::orbRadius - 1.5;
    QRectF disc(0, 0, 2 * radius, 2 * radius);
    disc.moveCenter(QRectF(QPointF(), m_panel.size()).center());
    m_panel.setSolidArea(disc, radius);
    if (animated && fades()) {
        if (isNew) m_panel.view().setOpacity(0);
        fade(1, 150ms, QEasingCurve::OutQuad);
    } else {
        // A fade still running would overwrite the opacity set next.
        m_fade.stop();
        m_panel.view().setOpacity(1);
    }
    m_panel.setVisible(true);
    m_panel.raise();
}

void OrbController::hide() {
    if (m_visibility != Visibility::shown) return;
    m_visibility = Visibility::hiding;
    // If this stayed true, `isWanted` would bring an orb with auto-hide back at the next
    // `reconsider`.
    m_hovering = false;
    if (!fades()) return finishHide();
    m_panel.setSolidArea({}, 0);
    fade(0, 300ms, QEasingCurve::InQuad);
}

void OrbController::finishHide() {
    // `finished` also comes at the end of a fade in. The state is then `shown`, and the window
    // must stay.
    if (m_visibility != Visibility::hiding) return;
    m_visibility = Visibility::hidden;
    m_panel.hide();
    m_panel.view().setVisible(false);
}

// ---- Where it is

void OrbController::moveTo(QPointF centre) {
    m_centre = centre;
    // Sets the size too, because a window manager may enlarge the orb along with all other windows.
    m_panel.setGeometry(NimbetGeometry::frame(centre));
}

QPointF OrbController::restoredCentre() const {
    auto displays = m_around.displays.all();
    auto stored = m_around.settings.value(OrbSetting::centre);
    const auto* numbers = stored ? stored->array() : nullptr;
    // Only an array of exactly two numbers counts. `y` stays empty whenever `x` is, so testing `y`
    // covers both.
    auto x = numbers && numbers->size() == 2 ? numbers->front().doubleValue() : std::nullopt;
    auto y = x ? numbers->back().doubleValue() : std::nullopt;
    if (y) {
        QPointF centre(*x, *y);
        if (auto* display = displayAt(displays, centre))
            return NimbetGeometry::clamped(centre, display->visible);
    }
    for (const auto& display : displays) {
        if (display.main) return NimbetGeometry::defaultCentre(display.visible);
    }
    // With no main screen to go by, this gives the centre (1279, 161).
    return NimbetGeometry::defaultCentre({0, 0, 1440, 900});
}

void OrbController::keepOnScreen() {
    if (m_dragging) return;
    auto displays = m_around.displays.all();
    const Display* here = displayAt(displays, m_centre);
    for (const auto& display : displays) {
        // A centre that lies on no screen goes to the main one. Without that either, the orb stays
        // where it is.
        if (!here && display.main) here = &display;
    }
    // The stored centre is left alone, so `restoredCentre` can still find the earlier place when
    // its screen returns.
    if (here) moveTo(NimbetGeometry::clamped(m_centre, here->visible));
}

void OrbController::drag(QPointF way) {
    m_dragging = true;
    moveTo(m_centre + way);
}

void OrbController::dragEnded() {
    // This comes first, because `keepOnScreen` does nothing during a drag. The centre is stored
    // last, so the settings get the corrected place.
    m_dragging = false;
    keepOnScreen();
    m_around.settings.set(OrbSetting::centre, JsonArray{m_centre.x(), m_centre.y()});
}

} // namespace orvane
