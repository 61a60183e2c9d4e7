// Tells the X server and the window manager what Qt does not. Without X, `connection` is null and nothing else works.
#pragma once

#include "base/Signal.h"

#include <QWindow>

#include <array>
#include <vector>

#include <xcb/xcb.h>

namespace orvane::WindowServer {

// Qt's own connection for its windows, so that messages about them arrive in order.
xcb_connection_t* connection();

xcb_atom_t atom(const char* name);
xcb_window_t root();

void setNumbers(WId window, const char* property, const std::vector<quint32>& numbers,
                xcb_atom_t type = XCB_ATOM_CARDINAL);

// The numbers in a property of the window.
std::vector<quint32> numbers(xcb_window_t window, const char* property);

// Whether a compositor runs, which makes transparency possible.
bool isComposited();
// `isComposited` may have changed: desktops start and restart their compositor at any time.
Signal<>& compositorChanged();

// Whether windows of other apps hide this part of ours, in pixels of that window, or it is not on the screen at all.
bool isCovered(WId window, const QRect& part);
// The full-screen window of another app above one of ours; 0 if there is none.
xcb_window_t fullScreenAbove(WId window);
// True for a window of ours that is shown, and for a full-screen one while the person works in it or in one of ours.
bool isStillInFront(xcb_window_t window);
bool isMinimised(xcb_window_t window);
// Asks the window manager to change a window that is already shown: "_NET_WM_DESKTOP".
void ask(xcb_window_t window, const char* what, std::array<quint32, 5> how);
// Gives the window the keyboard, as if the person had chosen it.
void activate(xcb_window_t window);
// The window that has the keyboard; 0 where none has.
xcb_window_t active();
// Gives the window the keyboard without asking the window manager.
void takeKeyboard(xcb_window_t window);
// The highest window of another app that the person could switch to.
xcb_window_t otherInFront();
// Windows have come, gone or changed their order, or another one has the keyboard.
Signal<>& windowsChanged();

} // namespace orvane::WindowServer
