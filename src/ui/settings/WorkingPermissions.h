// The permissions as far as they work: that of a camera or microphone counts as missing if none is plugged in. Changes show
// within a second. Main thread.
#pragma once

#include "base/Lifetime.h"
#include "shell/SpokenRequests.h"

namespace orvane {

class WorkingPermissions {
public:
    using Statuses = std::map<SystemPermission, Permissions::Status>;

    WorkingPermissions(Platform computer, Clock& clock);

    // From then on, a microphone that fails to record counts as missing too.
    void follow(const SpokenRequests& requests);

    const Observable<Statuses>& statuses() const { return m_statuses; }
    bool isGranted(SystemPermission permission) const {
        return m_statuses.get().at(permission) == Permissions::Status::granted;
    }
    // Lets the desktop ask the person, if it can.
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
