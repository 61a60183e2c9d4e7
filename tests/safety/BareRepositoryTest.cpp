#include "base/Files.h"
#include "safety/PathPolicy.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace orvane {

// Its settings hold the passwords of the addresses that it knows, as those of a ".git" do.
TEST(BareRepository, IsAsClosedAsTheGitOfAProject) {
    TemporaryFolder folder;
    PathPolicy policy({.readable = {folder.path("")}});
    for (auto part : {"x.git/objects", "x.git/refs", "notes/refs"}) Files::makeFolder(folder.path(part));
    for (auto file : {"x.git/HEAD", "x.git/config", "notes/HEAD", "notes/config"})
        Files::write(folder.path(file), "text");
    EXPECT_TRUE(policy.refusal(folder.path("x.git/config"), PathPolicy::Operation::read));
    EXPECT_FALSE(policy.refusal(folder.path("notes/config"), PathPolicy::Operation::read));
}

} // namespace orvane
