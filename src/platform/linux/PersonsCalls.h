// What the person has done since this was made that may call a window. What they type calls none. Main thread.
#pragma once

#include "platform/linux/XServer.h"

#include <set>

namespace orvane {

class PersonsCalls {
public:
    PersonsCalls();

    // And have typed nothing after that.
    bool haveClicked();
    // Such as Alt+Tab, or the Windows key and a name.
    bool haveUsedKeys();

private:
    void read();

    // Events come to whoever has asked for them: a connection of its own keeps them apart.
    XServer m_server;
    std::set<uint32_t> m_callingKeys;
    bool m_haveClicked = false, m_haveUsedKeys = false;
};

} // namespace orvane
