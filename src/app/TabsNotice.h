// The offer to let Orvane see the tabs of a browser. It comes when a page was opened for the person without knowing what
// is open already, and never before. Main thread.
#pragma once

#include "base/Lifetime.h"
#include "shell/OrvaneCore.h"
#include "ui/island/IslandModel.h"

namespace orvane {

class TabsNotice {
public:
    TabsNotice(OrvaneCore& core, IslandModel& island);

    // The person agreed.
    void allow();

private:
    Task<> request(App browser);

    OrvaneCore& m_core;
    IslandModel& m_island;
    std::optional<App> m_browser;
    Subscription m_wanted;
    Lifetime m_life;
};

} // namespace orvane
