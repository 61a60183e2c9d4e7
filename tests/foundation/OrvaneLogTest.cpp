/*
 * Captures what the logs write to stderr and checks which folders follow from the XDG variables
 * and a build's name. The folder test changes the environment of the whole process and therefore
 * unsets both variables at the end.
 */
#include "foundation/OrvaneLog.h"
#include "foundation/OrvanePaths.h"

#include <gtest/gtest.h>

#include <QDir>

using namespace orvane;

namespace {

TEST(OrvaneLog, hidesWhatThePersonWrote) {
    testing::internal::CaptureStderr();
    OrvaneLog::ui.info("[Chat] Waiting: '" + personal("a secret") + "'");
    OrvaneLog::kernel.fault("[Security] No ledger");
    auto output = testing::internal::GetCapturedStderr();
    EXPECT_NE(output.find(" ui [Chat] Waiting: '‹private›'\n"), std::string::npos) << output;
    EXPECT_NE(output.find(" kernel FAULT [Security] No ledger\n"), std::string::npos) << output;
}

TEST(OrvanePaths, aBuildUnderAnotherNameKeepsItsOwnFolders) {
    qputenv("XDG_DATA_HOME", "/data");
    // A relative path does not count here, so the logs go to the default under the home folder.
    qputenv("XDG_STATE_HOME", "not/absolute");
    auto usual = OrvanePaths::standard();
    EXPECT_EQ(usual.dataRoot, "/data/OrvaneOS");
    EXPECT_EQ(usual.logsRoot, QDir::homePath() + "/.local/state/OrvaneOS/logs");
    EXPECT_EQ(OrvanePaths::standard("").dataRoot, "/data/OrvaneOS");
    EXPECT_EQ(OrvanePaths::standard("com.Orvane.os").dataRoot, "/data/OrvaneOS-com.Orvane.os");
    qunsetenv("XDG_DATA_HOME");
    qunsetenv("XDG_STATE_HOME");
}

} // namespace
