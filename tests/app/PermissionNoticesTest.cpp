/*
 * Gives every system permission of a simulated desktop one status, builds the notices on a new
 * island and compares what that island then shows. The state is read straight after construction,
 * so only what the constructor itself brings about can count.
 */
#include "app/PermissionNotices.h"
#include "ui/PersonsOrvane.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(PermissionNotices, TellAtTheStartWhatOrvaneMayNotDo) {
    using Status = Permissions::Status;
    using Notice = IslandState::Notice;
    PersonsOrvane orvane;
    // Each call has its own island, so no notice is left from the status before; the vector is a
    // copy that outlives it.
    auto toldWhereAllAre = [&](Status status) {
        for (auto permission : allSystemPermissions) orvane.desktop.permissions.statuses[permission] = status;
        IslandModel island(orvane.desktop.clock, AppLanguage::en);
        PermissionNotices notices(orvane.core, island);
        return std::vector<Notice>(island.state().notices.begin(), island.state().notices.end());
    };
    EXPECT_EQ(toldWhereAllAre(Status::granted), std::vector<Notice>());
    // The desktop asks for the others once they are needed.
    EXPECT_EQ(toldWhereAllAre(Status::notDetermined), std::vector<Notice>{Notice::accessibility});
    EXPECT_EQ(toldWhereAllAre(Status::denied),
              (std::vector<Notice>{Notice::accessibility, Notice::microphone, Notice::inputMonitoring}));
}

} // namespace
} // namespace orvane
