// A frameless window of ours that floats above all others, on every workspace, and comes without taking the keyboard. It
// takes clicks only where it is solid; all others reach what lies beneath. Without an X server it is a plain frameless
// window. A panel that asks the person something is one call, and its view a FloatingPanel:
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
    // Something to be seen beside the solid area, which takes no clicks.
    Q_PROPERTY(QRectF badge MEMBER m_badge WRITE setBadge)

public:
    enum class Movable { no, yes };
    enum class Entrance { none, fade, rise };

    // Neither movable nor solid, and without the keyboard until it is allowed to have it.
    KeyablePanel(QQmlEngine& engine, const Displays& displays, const View& view,
                 Movable movable = Movable::no);

    // Has the keyboard once the person clicks into it, and is solid wherever its view is, however that grows. One that
    // is movable follows the pointer that drags its background.
    static std::unique_ptr<KeyablePanel> floatingModal(QQmlEngine& engine, const Displays& displays,
                                                       const View& view, Movable movable = Movable::yes);

    // In the middle of the screen and before all other windows, but beside one of ours in which the person types, where
    // there is room. They keep the keyboard where it is.
    void present(Entrance entrance = Entrance::none);

    // Some of it can be seen: it is on the screen, and no window of another app covers all of it. What the person agrees
    // to without seeing it does not count.
    bool isInFrontOfPerson() const;

    void setAllowsKey(bool allows);

    // The part that takes clicks and, where the desktop can, shows what lies behind it blurred. In points of
    // the window; `radius` is that of its corners.
    void setSolidArea(const QRectF& area, double radius);
    void setBadge(const QRectF& badge);
    // What is seen of a panel that takes no clicks at all. Where nothing is transparent, one with a `frame` shows only its
    // edge, this wide.
    void setGhost(const QRectF& area, double radius, int frame = 0);
    // Orvane itself is about to click there, in another app: for a moment clicks pass through every panel of ours.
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
    // The last such app.
    xcb_window_t m_fullScreen = 0;
    Subscription m_compositor, m_windows, m_screens;
};

} // namespace orvane
