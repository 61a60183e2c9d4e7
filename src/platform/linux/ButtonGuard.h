// Lets go of the mouse button when Orvane ends while it holds it, however it ends: nobody could use the desktop otherwise. A
// tiny process waits beside Orvane for as long as the button is down.
#pragma once

#include "base/Descriptor.h"

#include <memory>

struct xcb_connection_t;

namespace orvane {

class ButtonGuard {
public:
    // The button goes down now.
    ButtonGuard();
    // It has come up.
    ~ButtonGuard();

private:
    // Nobody else writes to it: whatever this process was doing when it ended, what the other one writes is understood.
    const std::unique_ptr<xcb_connection_t, void (*)(xcb_connection_t*)> m_connection;
    // Closes by itself when this process ends.
    Descriptor m_alive;
    int m_process = 0;
};

} // namespace orvane
