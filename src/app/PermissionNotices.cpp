#include "app/PermissionNotices.h"

#include "foundation/Announcements.h"

#include <QGuiApplication>

namespace orvane {

PermissionNotices::PermissionNotices(OrvaneCore& core, IslandModel& island)
    : m_core(core),
      m_island(island),
      m_needed(core.notifications.observe(Announcement::orvaneNeedsPermission, [this](const auto& details) {
          auto notice = islandNotice(details["notice"].stringValue().value_or(""));
          if (!notice) return;
          m_island.apply(IslandState::Raise{*notice});
          if (details["asks"].boolValue() == true)
              spawn(explain(*permission(*notice)), "Saying what the desktop asks for");
      })) {
    // The person may have just granted a permission in the desktop's settings.
    QObject::connect(qGuiApp, &QGuiApplication::applicationStateChanged, &m_watching,
                     [this](Qt::ApplicationState state) {
                         if (state == Qt::ApplicationActive) clearGranted();
                     });
    tellMissing();
}

// A permission that the desktop can still ask for is requested when it is needed.
void PermissionNotices::tellMissing() {
    using Status = Permissions::Status;
    const auto& permissions = m_core.computer.permissions;
    if (permissions.status(SystemPermission::accessibility) != Status::granted)
        m_island.apply(IslandState::Raise{IslandState::Notice::accessibility});
    for (auto wanted : {SystemPermission::microphone, SystemPermission::inputMonitoring}) {
        if (permissions.status(wanted) == Status::denied) m_island.apply(IslandState::Raise{*notice(wanted)});
    }
}

void PermissionNotices::clearGranted() {
    for (auto shown : std::vector(m_island.state().notices)) {
        auto wanted = permission(shown);
        if (wanted && m_core.computer.permissions.status(*wanted) == Permissions::Status::granted)
            m_island.apply(IslandState::Clear{shown});
    }
}

// Keeps the notice until the person has answered the desktop's own question.
Task<> PermissionNotices::explain(SystemPermission permission) {
    auto life = m_life.stop();
    co_await m_core.computer.permissions.request(permission);
    throwIfStopped(life);
    m_island.apply(IslandState::Clear{*notice(permission)});
}

// The request may only open the desktop's settings, so this waits until the person has granted the permission there.
Task<> PermissionNotices::request(SystemPermission permission) {
    auto life = m_life.stop();
    auto& permissions = m_core.computer.permissions;
    auto status = co_await permissions.request(permission);
    throwIfStopped(life);
    for (int second = 0; second < 120 && status != Permissions::Status::granted; ++second) {
        co_await m_core.clock.sleep(1s, life);
        status = permissions.status(permission);
    }
    if (status == Permissions::Status::granted) m_island.apply(IslandState::Clear{*notice(permission)});
}

} // namespace orvane
