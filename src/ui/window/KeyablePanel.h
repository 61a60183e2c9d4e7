// A frameless window of ours that floats above all others, on every workspace, and appears without taking the keyboard. It
// takes clicks only in its solid area. Without an X server it is a plain frameless window. A panel that asks the person
// something takes one call, and its view is a FloatingPanel:
//
//     if (!m_panel) m_panel = KeyablePanel::floatingModal(engine, displays, {"alarm/AlarmView", {{"alarm", …}}});
//     m_panel->present();
//     …
//     m_panel->hide();
#pragma once

#include "ui/window/ViewWindow.h"

#include <memory>

#include <xcb/xcb.h>

namespace orvane {

class KeyablePanel : public ViewWindow {
    Q_OBJECT
    // A visible part beside the solid area, which takes no clicks.
    Q_PROPERTY(QRectF badge MEMBER m_badge WRITE setBadge)

public:
    enum class Movable { no, yes };
    enum class Entrance { none, fade, rise };

    // Takes no clicks until it has a solid area, and no keyboard until `setAllowsKey`.
    KeyablePanel(QQmlEngine& engine, const Displays& displays, const View& view,
                 Movable movable = Movable::no);

    // Takes the keyboard when clicked. Its solid area grows with its view. A movable panel is dragged by its background.
    static std::unique_ptr<KeyablePanel> floatingModal(QQmlEngine& engine, const Displays& displays,
                                                       const View& view, Movable movable = Movable::yes);

    // Shows the panel in the middle of the screen, in front of all other windows. If the person is typing in another panel,
    // this one appears beside it if there is room, and leaves it the keyboard.
    void present(Entrance entrance = Entrance::none);

    // Whether the person can see any of it: it is on the screen, and no window of another app covers all of it. Consent to
    // something unseen does not count.
    bool isInFrontOfPerson() const;

    void setAllowsKey(bool allows);

    // The part that takes clicks and, if the desktop can, blurs what lies behind it. The area and the `radius` of its
    // corners are in points of the window.
    void setSolidArea(const QRectF& area, double radius);
    void setBadge(const QRectF& badge);
    // The visible part of a panel that takes no clicks. Without transparency, a `frame` of this width is all that shows.
    void setGhost(const QRectF& area, double radius, int frame = 0);
    // Lets clicks pass through our panels for a moment, because Orvane is about to click there in another app.
    static void letPass(QPointF at);
    // Whether the desktop blurs what lies behind our windows.
    static bool blursBehind();

protected:
    bool event(QEvent* event) override;
    void keepSize() override;

private:
    void place();
    void makeWay();
    void applySolidArea();
    QRegion solidPixels() const;
    void takeClicks(const QRegion& pixels);
    void tellWhatItMayDo();
    void tellWhereItStands();
    void stayInSight();
    void belongToTyping();
    void belongTo(xcb_window_t window);

    const Movable m_movable;
    QRectF m_solid;
    QRectF m_badge;
    QRegion m_ghost;
    double m_radius = 0;
    // The window above which it stays: one of ours in which the person types, or an app that takes the whole screen.
    xcb_window_t m_owner = 0;
    // The last full-screen app that was the owner.
    xcb_window_t m_fullScreen = 0;
    Subscription m_compositor, m_windows, m_screens;
};

} // namespace orvane
