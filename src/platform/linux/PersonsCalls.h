// Whether the person may have called a window since this object was made. Typing calls none. Main thread.
#pragma once

#include "platform/linux/XServer.h"

#include <set>

namespace orvane {

class PersonsCalls {
public:
    PersonsCalls();

    // A click counts only until the next key.
    bool haveClicked();
    // Such as Alt+Tab, or the Windows key and a name.
    bool haveUsedKeys();

private:
    void read();

    // A connection of its own keeps these events apart from others.
    XServer m_server;
    std::set<uint32_t> m_callingKeys;
    bool m_haveClicked = false, m_haveUsedKeys = false;
};

} // namespace orvane
