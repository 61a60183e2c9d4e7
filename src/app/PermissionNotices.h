// Shows a notice on the island for each missing permission, and removes it once the person has granted that. Main thread.
#pragma once

#include "base/Lifetime.h"
#include "shell/OrvaneCore.h"
#include "ui/island/IslandModel.h"

namespace orvane {

class PermissionNotices {
public:
    PermissionNotices(OrvaneCore& core, IslandModel& island);

    void ask(SystemPermission permission) { spawn(request(permission), "Asking for a permission"); }

private:
    Task<> request(SystemPermission permission);
    Task<> explain(SystemPermission permission);
    void tellMissing();
    void clearGranted();

    OrvaneCore& m_core;
    IslandModel& m_island;
    Subscription m_needed;
    QObject m_watching;
    Lifetime m_life;
};

} // namespace orvane
