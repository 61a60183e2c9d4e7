/*
 * Drives hand gestures on a simulated desktop: a drawn hand arrives frame by frame while the
 * simulated clock moves, and the tests watch the pointer, the camera and the settings. The fixture
 * holds the desktop, core and island; each test builds its own Gestures on them and calls end()
 * before leaving.
 */
#include "app/Gestures.h"
#include "desktop/SimulatedDesktop.h"
#include "hands/DrawnHand.h"
#include "inference/ScriptedProvider.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"
#include "ui/QmlModule.h"
#include "ui/settings/SettingsModel.h"

#include <gtest/gtest.h>

#include <QQmlEngine>

namespace orvane {
namespace {

// The core is built from the folder, desktop, secrets and model, so these are declared before it:
// members are destroyed in reverse, and the core goes while they still exist.
struct ThumbTryOutTest : testing::Test {
    TemporaryFolder folder;
    SimulatedDesktop desktop;
    MemorySecrets secrets;
    ScriptedProvider model{desktop.clock};
    OrvaneCore core{desktop.clock, desktop.ports(), secrets,
                    OrvaneCore::Options{.paths = OrvanePaths::below(folder.path("orvane")),
                                        .folders = PersonFolders::below(folder.path("home")),
                                        .provider = &model}};
    QQmlEngine engine;
    IslandModel island{desktop.clock, AppLanguage::en};

    // The body of a destructor runs before the members go, so the kernel can still use them while
    // it shuts down.
    ~ThumbTryOutTest() override { await(core.kernel->shutDown(), desktop.clock); }

    // The hand wanders from the left to the right.
    void show(const HandShape& shape, int frames = 40) {
        static const DrawnHand artist;
        static const QImage room(64, 48, QImage::Format_RGB32);
        for (int i = 0; i < frames; ++i) {
            // The joints are set before the frame is shown, so that each frame finds its own hand.
            // With 40 frames x runs from 0.3 to 0.69.
            desktop.handPose.hand = artist.joints(shape, {.center = {0.3 + 0.4 * i / frames, 0.5}});
            // At 33 ms a frame, 40 frames last 1.32 s and 60 last 1.98 s.
            desktop.clock.advance(33ms);
            desktop.cameras.show(room);
        }
        settle();
    }
};

TEST_F(ThumbTryOutTest, WhoTriesTheirThumbDoesNotMoveThePointer) {
    QmlModule::add(engine);
    core.settings.set("orvane.phantom.enabled", true);
    Gestures gestures(core, engine, island);
    int thumbs = 0;
    gestures.onThumbsUp = [&] { ++thumbs; };
    ASSERT_TRUE(runUntil([&] { return desktop.cameras.isOn(); }));
    auto wanders = [&] {
        auto before = desktop.input.pointerAt;
        show(HandShape::open());
        return desktop.input.pointerAt != before;
    };
    EXPECT_TRUE(wanders());
    gestures.testThumb(true);
    EXPECT_FALSE(wanders());
    show(HandShape::thumbsUp(), 60);
    // The thumb stays up for 60 frames, yet it counts once and not once a frame.
    EXPECT_EQ(thumbs, 1);
    gestures.testThumb(false);
    EXPECT_TRUE(wanders());
    gestures.end();
}

TEST_F(ThumbTryOutTest, WhatThePersonChoosesInTheSettingsHoldsAtOnce) {
    using Key = L10n::Key;
    QmlModule::add(engine);
    desktop.cameras.plugIn({.id = "usb", .name = "USB camera"});
    Gestures gestures(core, engine, island);
    KernelClient client(*core.kernel, core.clock, core.settings);
    SettingsModel settings({.core = core, .client = client, .gestures = gestures.controls()},
                           SettingsPane::gestures);
    // Asks for the name as well, since a camera that is on may still be the one chosen before.
    auto sees = [&](const char* camera) {
        return runUntil([&] { return desktop.cameras.isOn() && desktop.cameras.openCamera() == camera; });
    };
    settings.act({.key = Key::stGesturesToggle, .value = true});
    EXPECT_TRUE(sees("recorded"));
    settings.act({.key = Key::stCamera, .value = QString("usb")});
    EXPECT_TRUE(sees("usb"));
    settings.act({.key = Key::stShortcut, .value = QString("⌃⌥G")});
    // The gestures are on here, so the shortcut has to turn them off.
    desktop.hotKeys.press(Qt::CTRL | Qt::ALT | Qt::Key_G);
    EXPECT_TRUE(runUntil([&] { return !desktop.cameras.isOn(); }));
    gestures.end();
}

TEST_F(ThumbTryOutTest, GesturesAreNotOnWithoutACamera) {
    // This camera is there without being plugged in, so it has to be taken away first.
    desktop.cameras.unplug("recorded");
    Gestures gestures(core, engine, island);
    EXPECT_FALSE(gestures.turn(GestureCommand::on));
    EXPECT_FALSE(gestures.isOn().get());
    EXPECT_FALSE(core.settings.boolean("orvane.phantom.enabled"));
    gestures.end();
}

} // namespace
} // namespace orvane
