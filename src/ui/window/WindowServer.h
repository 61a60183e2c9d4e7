// What our windows tell the X server and the window manager that Qt does not. Without an X server `connection` is null
// and nothing else may be called.
#pragma once

#include "base/Signal.h"

#include <QWindow>

#include <vector>

#include <xcb/xcb.h>

namespace orvane::WindowServer {

// The connection of the windows themselves, so that what is said about them arrives in order.
xcb_connection_t* connection();

xcb_atom_t atom(const char* name);
xcb_window_t root();

void setNumbers(WId window, const char* property, const std::vector<quint32>& numbers,
                xcb_atom_t type = XCB_ATOM_CARDINAL);

// Something puts the windows together, so that one can be seen through.
bool isComposited();
// That may be another answer now: desktops start their compositor when they like, and start it again.
Signal<>& compositorChanged();

// Windows of other apps hide this part of one of ours, in pixels of that window.
bool isCovered(WId window, const QRect& part);

} // namespace orvane::WindowServer
