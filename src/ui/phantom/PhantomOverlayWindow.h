// The camera's picture and the hand over it, in a corner of the person's screen. Clicks pass through. Main thread.
#pragma once

#include "phantom/PhantomEngine.h"
#include "ui/window/KeyablePanel.h"

namespace orvane {

class PhantomOverlayWindow {
public:
    PhantomOverlayWindow(QQmlEngine& engine, const Displays& displays, PhantomEngine& hand);

    void show();
    void hide();
    bool isVisible() const { return m_window.isVisible(); }
    // Whether the camera's picture is behind the hand.
    bool showsPicture() const { return m_showsPicture; }
    void setShowsPicture(bool shows);

private:
    const Displays& m_displays;
    PhantomEngine& m_hand;
    KeyablePanel m_window;
    Subscription m_sight;
    bool m_showsPicture = true;
};

} // namespace orvane
