// What Orvane may do, as far as it works: where no camera or microphone is plugged in, none is allowed. Whatever the person installs,
// starts or plugs in meanwhile shows within a second. Main thread.
#pragma once

#include "base/Lifetime.h"
#include "shell/SpokenRequests.h"

namespace orvane {

class WorkingPermissions {
public:
    using Statuses = std::map<SystemPermission, Permissions::Status>;

    WorkingPermissions(Platform computer, Clock& clock);

    // A microphone that is wanted and does not record counts as missing too. Known once somebody listens.
    void follow(const SpokenRequests& requests);

    const Observable<Statuses>& statuses() const { return m_statuses; }
    bool isGranted(SystemPermission permission) const {
        return m_statuses.get().at(permission) == Permissions::Status::granted;
    }
    // Where the desktop asks the person, it asks now.
    void ask(SystemPermission permission) {
        spawn(request(permission, m_life.stop()), "Asking for a permission");
    }

private:
    Task<> request(SystemPermission permission, std::stop_token life);
    Task<> lookForMicrophone(std::stop_token life);
    void look();
    void lookAgain();

    Platform m_computer;
    Clock& m_clock;
    const SpokenRequests* m_requests = nullptr;
    bool m_hasCamera = false;
    bool m_hasMicrophone = true;
    Observable<Statuses> m_statuses;
    Subscription m_cameras, m_timer;
    Lifetime m_life;
};

} // namespace orvane
