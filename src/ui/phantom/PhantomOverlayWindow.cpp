/*
 * Connects the hand engine to the small overlay and decides when the engine has to deliver sights.
 * show() places the window, subscribes to the sights and states what it wants to see; hide()
 * undoes this in a fixed order.
 */
#include "ui/phantom/PhantomOverlayWindow.h"

#include "ui/phantom/PhantomOverlay.h"

namespace orvane {

// The view must contain a PhantomOverlay with the object name "hand", since the result is used
// without a check.
static PhantomOverlay& overlayIn(const KeyablePanel& window) {
    return *window.view().findChild<PhantomOverlay*>("hand");
}

PhantomOverlayWindow::PhantomOverlayWindow(QQmlEngine& engine, const Displays& displays, PhantomEngine& hand)
    : m_displays(displays), m_hand(hand), m_window(engine, displays, {"phantom/HandOverlay", {}}) {
    m_window.setTitle("Orvane");
    m_window.setGhost(QRectF({}, m_window.size()), 16);
    overlayIn(m_window).telemetry = &hand.telemetry();
}

void PhantomOverlayWindow::show() {
    auto displays = m_displays.all();
    // Chosen by the pointer's place at each show; without a screen the window stays where it was.
    if (auto* display = ViewWindow::activeScreen(displays, m_displays.pointer())) {
        constexpr int left = 24, bottom = 36;
        m_window.setPosition(int(display->visible.left()) + left,
                             int(display->visible.bottom()) - bottom - m_window.height());
    }
    // Must come before setShowsPicture(), which tells the engine nothing while there is no
    // subscription.
    m_sight = m_hand.sightChanged.connect([this] { overlayIn(m_window).look(m_hand.sight()); });
    setShowsPicture(m_showsPicture);
    m_window.setVisible(true);
}

void PhantomOverlayWindow::hide() {
    m_hand.showSight(PhantomEngine::Wish::nothing);
    // Ended before the overlay is cleared, so that no further sight can put the person's picture
    // back.
    m_sight.end();
    overlayIn(m_window).clear();
    m_window.hide();
}

void PhantomOverlayWindow::setShowsPicture(bool shows) {
    m_showsPicture = shows;
    // A hidden window needs no picture.
    if (m_sight) m_hand.showSight(shows ? PhantomEngine::Wish::handAndPicture : PhantomEngine::Wish::hand);
}

} // namespace orvane
