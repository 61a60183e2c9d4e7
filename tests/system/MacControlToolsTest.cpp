/*
 * Drives the sound, media key, screenshot and Wi-Fi tools on a simulated computer and pins the
 * sentences they answer with. A test builds a tool from computer, calls it with JSON arguments and
 * then looks in desktop for what the tool did. Broken or absent devices are posed by setting
 * fields of desktop. The calls in a test build on one another, since an answer often tells the
 * state that the call before it left.
 */
#include "system/MacControlTools.h"

#include "ToolBench.h"
#include "base/Files.h"
#include "support/TemporaryFolder.h"

namespace orvane {

using MacControlToolsTest = ToolBench;

TEST_F(MacControlToolsTest, SetsTheSoundAndReadsItBack) {
    auto volume = MacControlTools::volume(computer);
    auto& sound = desktop.sound;
    auto level = [](qint64 level) { return JsonObject{{"level", level}}; };

    sound.output = Sound::State{.level = 0.2, .muted = true};
    EXPECT_EQ(call(volume), "It is at 20% and muted. To change that, give a level from 0 to 100, or mute.");
    // A level over 100 is cut to 100, and setting a level above zero also ends the muting.
    EXPECT_EQ(call(volume, level(150)), "Volume set to 100%. It was at 20% and muted before.");
    EXPECT_EQ(sound.output, (Sound::State{.level = 1, .muted = false}));
    EXPECT_EQ(call(volume, {{"mute", false}, {"level", 30}}), "Volume set to 30%. It was at 100% before.")
        << "all fields filled in";
    EXPECT_EQ(call(volume, level(30)), "Volume set to 30%. It was at 30% already: nothing changed.");
    // With mute true the level beside it is ignored: neither 0 nor 20 is applied, and the 30% from
    // before is still there afterwards.
    EXPECT_EQ(call(volume, {{"mute", true}, {"level", 0}}), "Muted.");
    EXPECT_EQ(call(volume, {{"mute", true}, {"level", 20}}), "Muted. It was muted already: nothing changed.");
    EXPECT_EQ(sound.output->level, 0.3);
    // Cut to 0, and unlike a level above zero it leaves the sound muted.
    EXPECT_EQ(call(volume, level(-5)), "Volume set to 0%. It was at 30% and muted before.");
    EXPECT_TRUE(sound.output->muted) << "silence was asked for";

    sound.output = Sound::State{.level = 0.5, .muted = true};
    // The device now keeps its old state whatever it is told. The tool notices by reading back: it
    // asked for 62% and finds 50%.
    sound.stuck = true;
    EXPECT_EQ(call(volume, level(62)), "Error: Volume readback (50%) did not match requested level (62%).");
    EXPECT_EQ(call(volume, {{"mute", false}}), "Error: Mute state readback did not match requested state.");
    sound.levelCanBeSet = sound.canBeMuted = false;
    EXPECT_EQ(call(volume, level(62)),
              "Error: This output's volume cannot be set from here (an external speaker sets its own).");
    EXPECT_EQ(call(volume, {{"mute", true}}), "Error: This output cannot be muted from here.");
    // With no output at all, a call without arguments asks for some, while a call with a level
    // reports the missing output.
    sound.output = {};
    EXPECT_EQ(call(volume), "Failed: Give a level from 0 to 100, or mute.");
    EXPECT_EQ(call(volume, level(62)), "Error: No sound output found.");
}

TEST_F(MacControlToolsTest, PressesMediaKeys) {
    auto media = MacControlTools::media(computer);
    EXPECT_EQ(call(media, {{"action", "play_pause"}}), "Pressed play/pause.");
    EXPECT_EQ(desktop.input.pressed, std::vector{MediaKey::playPause});
    EXPECT_EQ(call(media, {{"action", "next"}}), "Pressed next. To stop the music, use play_pause.");
    // Action names must match in case. The refused call presses nothing that this test has to
    // account for.
    EXPECT_EQ(call(media, {{"action", "Play_Pause"}}),
              "Failed: action must be play_pause, next or previous.");
    desktop.input.playerRuns = false;
    EXPECT_EQ(call(media, {{"action", "next"}}), "Failed: No app is open that media keys could reach.");
}

TEST_F(MacControlToolsTest, SavesScreenshotsOnTheDesktop) {
    TemporaryFolder home;
    Files::makeFolder(home.path("Desktop"));
    auto screenshot = MacControlTools::screenshot(computer, desktop.clock,
                                                  {.home = home.path(), .desktop = home.path("Desktop")});
    // The name comes from the simulated clock, with dots where a time usually has colons.
    auto path = home.path("Desktop/Orvane 2026-03-02T09.00.00Z.png");
    EXPECT_EQ(call(screenshot), "Saved the screenshot to " + path + " (tell the user this file path).");
    EXPECT_EQ(Files::read(path), desktop.screenPictures.picture);
    // A permission that was not yet decided counts as not given.
    desktop.permissions.statuses[SystemPermission::screenRecording] = Permissions::Status::notDetermined;
    EXPECT_EQ(call(screenshot),
              "Error: Orvane may not record the screen. Allow Screen Recording in Settings › Permissions.");
}

TEST_F(MacControlToolsTest, SwitchesWiFi) {
    auto wifi = MacControlTools::wifi(computer);
    EXPECT_EQ(call(wifi, {{"on", false}}), "Wi-Fi is off.");
    EXPECT_FALSE(desktop.wifi.on);
    // The text "true" is not taken for a boolean and is answered as if the field were absent.
    EXPECT_EQ(call(wifi, {{"on", "true"}}), "Failed: on is required.");
    desktop.wifi.exists = false;
    EXPECT_EQ(call(wifi, {{"on", true}}), "Error: This computer has no Wi-Fi.");
}

} // namespace orvane
