// What our windows tell the X server and the window manager that Qt does not. Without an X server `connection` is null
// and nothing else may be called.
#pragma once

#include "base/Signal.h"

#include <QWindow>

#include <array>
#include <vector>

#include <xcb/xcb.h>

namespace orvane::WindowServer {

// The connection of the windows themselves, so that what is said about them arrives in order.
xcb_connection_t* connection();

xcb_atom_t atom(const char* name);
xcb_window_t root();

void setNumbers(WId window, const char* property, const std::vector<quint32>& numbers,
                xcb_atom_t type = XCB_ATOM_CARDINAL);

// The numbers that a window has been given.
std::vector<quint32> numbers(xcb_window_t window, const char* property);

// Something puts the windows together, so that one can be seen through.
bool isComposited();
// That may be another answer now: desktops start their compositor when they like, and start it again.
Signal<>& compositorChanged();

// Windows of other apps hide this part of one of ours, in pixels of that window, or it is not on the screen at all.
bool isCovered(WId window, const QRect& part);
// The window of another app that takes the whole screen and lies above one of ours; 0 where none does.
xcb_window_t fullScreenAbove(WId window);
// One of ours that is shown; or it still takes the whole screen, and the person works in it or in one of ours.
bool isStillInFront(xcb_window_t window);
bool isMinimised(xcb_window_t window);
// Asks the window manager for something with a window that it shows already: "_NET_WM_DESKTOP".
void ask(xcb_window_t window, const char* what, std::array<quint32, 5> how);
// Gives it the keyboard, as if the person had chosen it.
void activate(xcb_window_t window);
// The window that has the keyboard; 0 where none has.
xcb_window_t active();
// Past the window manager.
void takeKeyboard(xcb_window_t window);
// The highest window of another app to which one could turn.
xcb_window_t otherInFront();
// Windows have come or gone, or lie in another order, or another one has the keyboard.
Signal<>& windowsChanged();

} // namespace orvane::WindowServer
