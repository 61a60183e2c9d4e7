// Knows when the person has just gone to another window with Alt+Tab or its like: a window that comes forward then was called.
// Main thread.
#pragma once

#include "platform/linux/XServer.h"

#include <set>

namespace orvane {

class SwitchingKeys {
public:
    SwitchingKeys();
    // They came up last, after another key, and no other has gone down since.
    bool wereJustUsed();

private:
    // Nobody waits for these events: they are read when somebody asks.
    XServer m_server;
    std::set<xcb_keycode_t> m_keys;
    bool m_hasOther = false, m_wereUsed = false;
};

} // namespace orvane
