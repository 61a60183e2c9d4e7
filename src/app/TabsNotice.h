// Offers to let Orvane see a browser's tabs, once it has opened a page without knowing which tabs were open. Main thread.
#pragma once

#include "base/Lifetime.h"
#include "shell/OrvaneCore.h"
#include "ui/island/IslandModel.h"

namespace orvane {

class TabsNotice {
public:
    TabsNotice(OrvaneCore& core, IslandModel& island);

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
