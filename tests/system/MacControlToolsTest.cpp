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

    sound.output->muted = true;
    EXPECT_EQ(call(volume, level(150)), "Volume set to 100%.");
    EXPECT_EQ(sound.output, (Sound::State{.level = 1, .muted = false}));
    EXPECT_EQ(call(volume, {{"mute", false}, {"level", 30}}), "Volume set to 30%.") << "all fields filled in";
    EXPECT_TRUE(call(volume, {{"mute", true}, {"level", 20}}).startsWith("Failed: Not changed"));
    EXPECT_EQ(sound.output->level, 0.3);
    EXPECT_EQ(call(volume, {{"mute", true}, {"level", 0}}), "Muted.");
    scope->context.begin("ok unmute");
    EXPECT_TRUE(call(volume, {{"mute", true}}).endsWith("Call again with mute: false."));
    scope->context.begin("");
    EXPECT_EQ(call(volume, level(-5)), "Volume set to 0%.");
    EXPECT_TRUE(sound.output->muted) << "silence was asked for";
    EXPECT_EQ(call(volume, {{"mute", "true"}}), "Failed: Give a level from 0 to 100, or mute.");

    sound.output = Sound::State{.level = 0.5};
    scope->context.begin("turn it up a bit");
    EXPECT_TRUE(call(volume, level(10)).contains("they want it louder, and it is at 50% now"));
    EXPECT_EQ(call(volume, level(60)), "Volume set to 60%.");
    scope->context.begin("turn it up to half");
    EXPECT_EQ(call(volume, level(50)), "Volume set to 50%.") << "whoever insists may be right";
    scope->context.begin("");
    sound.output = Sound::State{.level = 0.5, .muted = true};
    sound.stuck = true;
    EXPECT_EQ(call(volume, level(62)), "Error: Volume readback (50%) did not match requested level (62%).");
    EXPECT_EQ(call(volume, {{"mute", false}}), "Error: Mute state readback did not match requested state.");
    sound.levelCanBeSet = sound.canBeMuted = false;
    EXPECT_EQ(call(volume, level(62)),
              "Error: This output's volume cannot be set from here (an external speaker sets its own).");
    EXPECT_EQ(call(volume, {{"mute", true}}), "Error: This output cannot be muted from here.");
    sound.output = {};
    EXPECT_EQ(call(volume, level(62)), "Error: No sound output found.");
}

TEST_F(MacControlToolsTest, PressesMediaKeys) {
    auto media = MacControlTools::media(computer);
    EXPECT_EQ(call(media, {{"action", "play_pause"}}), "Pressed play/pause.");
    EXPECT_EQ(desktop.input.pressed, std::vector{MediaKey::playPause});
    scope->context.begin("tắt nhạc đi");
    EXPECT_TRUE(call(media, {{"action", "next"}}).endsWith("Call again with play_pause."));
    scope->context.begin("tắt bài này, nghe bài khác");
    EXPECT_EQ(call(media, {{"action", "next"}}), "Pressed next.");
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
    auto path = home.path("Desktop/Orvane 2026-03-02T09.00.00Z.png");
    EXPECT_EQ(call(screenshot), "Saved the screenshot to " + path + " (tell the user this file path).");
    EXPECT_EQ(Files::read(path), desktop.screenPictures.picture);
    desktop.permissions.statuses[SystemPermission::screenRecording] = Permissions::Status::notDetermined;
    EXPECT_EQ(call(screenshot),
              "Error: Orvane may not record the screen. Allow Screen Recording in Settings › Permissions.");
}

TEST_F(MacControlToolsTest, SwitchesWiFi) {
    auto wifi = MacControlTools::wifi(computer);
    EXPECT_EQ(call(wifi, {{"on", false}}), "Wi-Fi is off.");
    EXPECT_FALSE(desktop.wifi.on);
    EXPECT_EQ(call(wifi, {{"on", "true"}}), "Failed: on is required.");
    desktop.wifi.exists = false;
    EXPECT_EQ(call(wifi, {{"on", true}}), "Error: This computer has no Wi-Fi.");
    scope->context.begin("I'm on a plane, kill the wifi");
    EXPECT_FALSE(call(wifi, {{"on", false}}).startsWith("Refused"));
    scope->context.begin("tắt wifi giúp mình");
    EXPECT_EQ(call(wifi, {{"on", true}}), "Refused: Not done: they want it off. Call again with on: false.");
}

} // namespace orvane
