/*
 * Drives the simulated desktop through starting and quitting apps, with its own clock deciding
 * when a delayed window opens or a slow app is gone.
 */
#include "desktop/SimulatedDesktop.h"
#include "support/Await.h"

#include <gtest/gtest.h>

namespace orvane {

static std::vector<QString> titles(SimulatedDesktop& desktop) {
    std::vector<QString> titles;
    for (const auto& window : desktop.apps.all()) titles.push_back(window.title);
    return titles;
}

TEST(SimulatedDesktopTest, AppsStartLateAskToSaveAndVanish) {
    SimulatedDesktop desktop;
    auto& slow = desktop.apps.install({.name = "Slow", .windowAfter = 2s, .quitsAfter = 1s});
    auto& notes = desktop.apps.open(
        {.name = "Notes", .firstWindow = "List", .onQuit = SimulatedApp::OnQuit::asksToSave});

    auto started = await(desktop.apps.launch(desktop.apps.installed().front()));
    EXPECT_EQ(started.name, "Slow");
    // The launch is over before the window exists; that takes 2 more seconds on the clock.
    EXPECT_EQ(titles(desktop), std::vector<QString>{"List"});
    EXPECT_EQ(desktop.apps.frontmost()->name, "Notes");
    desktop.clock.advance(2s);
    // Windows are listed from front to back, so the late one comes second.
    EXPECT_EQ(titles(desktop), (std::vector<QString>{"List", "Untitled"}))
        << "opened behind the one in front";

    desktop.apps.requestQuit(started);
    EXPECT_TRUE(desktop.apps.isRunning(started));
    desktop.clock.advance(1s);
    EXPECT_FALSE(desktop.apps.isRunning(started));
    EXPECT_FALSE(slow.isRunning());

    desktop.apps.requestQuit(*desktop.apps.frontmost());
    EXPECT_TRUE(notes.isRunning());
    // Asking to save holds up the quitting: the app runs on, with its question in front of its
    // window.
    EXPECT_EQ(titles(desktop), (std::vector<QString>{"Save changes?", "List"}));
}

} // namespace orvane
