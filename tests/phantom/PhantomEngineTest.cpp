// Turning the hand on and off, with cameras that come and go.
#include "phantom/PhantomEngine.h"

#include "desktop/SimulatedDesktop.h"
#include "hands/DrawnHand.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace orvane {

struct PhantomEngineTest : testing::Test {
    using Mode = PhantomEngine::Mode;

    TemporaryFolder home;
    SimulatedDesktop desktop;
    Settings settings;
    OrvanePaths paths = OrvanePaths::below(home.path());
    // Optional, so that a test can destroy the engine midway and look at what it leaves behind. It
    // comes after the settings, paths and devices, which must exist before it.
    std::optional<PhantomEngine> engine{std::in_place,
                                        PhantomEngine::Services{.cameras = desktop.cameras,
                                                                .handPose = desktop.handPose,
                                                                .displays = desktop.displays,
                                                                .input = desktop.input,
                                                                .permissions = desktop.permissions,
                                                                .clock = desktop.clock,
                                                                .settings = settings,
                                                                .paths = paths}};
    QImage light = filled(Qt::gray), dark = filled(Qt::black);

    static QImage filled(QColor color) {
        QImage image(64, 48, QImage::Format_RGB32);
        image.fill(color);
        return image;
    }
    // For values that change some time after the call that causes it. Checking them at once would
    // be too early.
    bool becomes(const Observable<bool>& value, bool wanted) {
        return runUntil([&] { return value.get() == wanted; });
    }
    // The simulated detector answers with the joints set here, whatever the picture shows, so the
    // pictures only bring brightness and rhythm. Ten frames make 330 milliseconds of the simulated
    // clock. The hand stays set after the call.
    void show(const HandShape& shape, int frames) {
        static const DrawnHand artist;
        desktop.handPose.hand = artist.joints(shape, {});
        for (int i = 0; i < frames; ++i) {
            desktop.clock.advance(33ms);
            desktop.cameras.show(light);
        }
    }
};

TEST_F(PhantomEngineTest, theLastWishCounts) {
    engine->activate(Mode::fullControl);
    EXPECT_TRUE(becomes(engine->isActive, true));
    EXPECT_EQ(engine->activeCameraName.get(), "Recorded pictures");

    // Off while it starts.
    engine->deactivate();
    // Off, on and off again without waiting in between, so the requests pile up while the first
    // stop may still be under way.
    engine->activate(Mode::fullControl);
    engine->deactivate();
    EXPECT_TRUE(runUntil([&] { return !desktop.cameras.isOn(); }));
    // The camera being off is not enough: a start left over from the middle request could still
    // come through. This lets it happen before the check.
    settle();
    EXPECT_FALSE(engine->isActive.get());
    // On while it stops.
    engine->activate(Mode::fullControl);
    engine->deactivate();
    engine->activate(Mode::fullControl);
    EXPECT_TRUE(becomes(engine->isActive, true));
    EXPECT_TRUE(desktop.cameras.isOn());
    // Nothing is waited for after this, so the camera must be off by the time the destructor
    // returns.
    engine.reset();
    EXPECT_FALSE(desktop.cameras.isOn());
}

TEST_F(PhantomEngineTest, aCameraThatComesLaterIsUsedAndOneThatGoesHoldsNoButton) {
    // Takes away the camera that is there from the start, so that activating finds none.
    desktop.cameras.unplug("recorded");
    engine->activate(Mode::fullControl);
    settle();
    EXPECT_FALSE(engine->isActive.get());
    // There is no second call to activate. The wish stays in force and the new camera alone
    // fulfils it, and the same holds when it is plugged in again below.
    desktop.cameras.plugIn({.id = "new", .name = "New camera"});
    EXPECT_TRUE(becomes(engine->isActive, true));

    show(HandShape::open(), 10);
    // The open hand comes first, so that closing it is a change of pose that presses the button.
    show(HandShape::fist(), 20);
    EXPECT_TRUE(runUntil([&] { return desktop.input.isButtonDown.load(); }));
    desktop.cameras.unplug("new");
    // Pulling out the camera ends the pictures in the middle of a drag, and no frame will ever
    // show the hand opening. The engine has to let go by itself.
    EXPECT_TRUE(runUntil([&] { return !desktop.input.isButtonDown; }));
    EXPECT_TRUE(becomes(engine->isActive, false));
    desktop.cameras.plugIn({.id = "new", .name = "New camera"});
    EXPECT_TRUE(becomes(engine->isActive, true));

    // The person chooses another one.
    desktop.cameras.plugIn({.id = "better", .name = "Better camera"});
    settings.set("orvane.phantom.cameraID", "better");
    // Called after the setting is written, so that the new choice is there to be read.
    engine->reloadCamera();
    EXPECT_TRUE(runUntil([&] { return engine->activeCameraName.get() == "Better camera"; }));
    EXPECT_EQ(desktop.cameras.openCamera(), "better");
}

TEST_F(PhantomEngineTest, aCameraThatAnotherProgramHasIsUsedOnceItIsFree) {
    desktop.cameras.setTaken(true);
    engine->activate(Mode::fullControl);
    ASSERT_TRUE(runUntil([&] {
        // New attempts depend on the simulated clock, which stands still unless it is moved. Three
        // refusals show that the engine goes on trying.
        desktop.clock.advance(1s);
        return desktop.cameras.refusals() >= 3;
    }));
    EXPECT_FALSE(engine->isActive.get());
    // Again nobody calls activate: the next attempt after this succeeds.
    desktop.cameras.setTaken(false);
    EXPECT_TRUE(runUntil([&] {
        desktop.clock.advance(1s);
        return engine->isActive.get();
    }));
}

TEST_F(PhantomEngineTest, offMeansThatNoButtonIsHeld) {
    engine->activate(Mode::fullControl);
    ASSERT_TRUE(becomes(engine->isActive, true));
    show(HandShape::open(), 10);
    show(HandShape::fist(), 20);
    // Makes sure that there is a button to let go of. Otherwise the check after the reset would
    // prove nothing.
    EXPECT_TRUE(runUntil([&] { return desktop.input.isButtonDown.load(); }));
    engine.reset();
    EXPECT_FALSE(desktop.input.isButtonDown);
}

TEST_F(PhantomEngineTest, withoutLeaveThereIsNoCamera) {
    using Status = Permissions::Status;
    desktop.permissions.statuses[SystemPermission::camera] = Status::denied;
    engine->activate(Mode::fullControl);
    settle();
    EXPECT_FALSE(desktop.cameras.isOn());
    desktop.permissions.statuses[SystemPermission::camera] = Status::granted;
    // Leave that is given later is followed by a new call here, unlike a camera that is plugged in
    // later.
    engine->activate(Mode::fullControl);
    EXPECT_TRUE(becomes(engine->isActive, true)) << "a second try";
}

TEST_F(PhantomEngineTest, tellsWhetherThereIsAHandAndLight) {
    engine->activate(Mode::approvalOnly);
    ASSERT_TRUE(becomes(engine->isActive, true));
    show(HandShape::open(), 10);
    desktop.clock.advance(200ms);
    EXPECT_TRUE(engine->handDetected.get());
    desktop.handPose.hand.reset();
    // Seventy dark pictures, 66 milliseconds apart, make about 4.6 seconds without hand or light.
    for (int i = 0; i < 70; ++i) {
        desktop.clock.advance(66ms);
        desktop.cameras.show(dark);
    }
    EXPECT_FALSE(engine->handDetected.get());
    EXPECT_TRUE(engine->isCameraDarkOrCovered.get());
    // No time passes between these twenty pictures. The 200 milliseconds come afterwards, before
    // the state is read.
    for (int i = 0; i < 20; ++i) desktop.cameras.show(light);
    desktop.clock.advance(200ms);
    EXPECT_FALSE(engine->isCameraDarkOrCovered.get());
}

TEST_F(PhantomEngineTest, noPictureOfThePersonStays) {
    // Asked for before the start, so that the first pictures are already kept for showing.
    engine->showSight(PhantomEngine::Wish::handAndPicture);
    engine->activate(Mode::fullControl);
    ASSERT_TRUE(becomes(engine->isActive, true));
    show(HandShape::open(), 2);
    EXPECT_TRUE(engine->sight().picture);
    EXPECT_TRUE(engine->sight().hand);
    engine->deactivate();
    // Picture and hand must both be gone, and this may take until the stop has finished.
    EXPECT_TRUE(runUntil([&] { return !engine->sight().picture && !engine->sight().hand; }));
}

} // namespace orvane
