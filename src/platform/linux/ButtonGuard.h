// Releases the mouse button if Orvane ends while holding it, even by a crash: otherwise nobody could use the desktop. A tiny
// process waits beside Orvane while the button is down.
#pragma once

#include "base/Descriptor.h"

#include <memory>

struct xcb_connection_t;

namespace orvane {

class ButtonGuard {
public:
    // Create it when the button goes down.
    ButtonGuard();
    // Destroy it when the button has come up.
    ~ButtonGuard();

private:
    // Used by the other process alone: a half-written request of ours would garble its own.
    const std::unique_ptr<xcb_connection_t, void (*)(xcb_connection_t*)> m_connection;
    // Closes by itself when this process ends.
    Descriptor m_alive;
    int m_process = 0;
};

} // namespace orvane
