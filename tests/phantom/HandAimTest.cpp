// A hand on film, through the real detector to the pointer: where it clicks and drops, against where it aimed.
#include "desktop/SimulatedDesktop.h"
#include "hands/DrawnHand.h"
#include "phantom/PhantomLandmarkTracker.h"
#include "phantom/PhantomTrackingPipeline.h"
#include "platform/linux/LinuxHandPose.h"
#include "platform/recorded/RecordedCameras.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <iostream>
#include <random>

namespace orvane {

struct HandAimTest : testing::Test, PhantomEventSink {
    SimulatedDesktop desktop;
    PhantomTelemetry telemetry{desktop.clock};
    PhantomPoseDiagnostics diagnostics{""};
    PhantomLandmarkTracker tracker{telemetry};
    PhantomTrackingPipeline pipeline{
        {.events = *this, .displays = desktop.displays, .telemetry = telemetry, .diagnostics = diagnostics},
        {.contextTargetChanged = [](auto&) {},
         .selectionChanged = [](auto&) {},
         .selectionCommitted = [](auto&) {},
         .confirm = [] {}}};
    LinuxHandPose pose;
    const DrawnHand artist;
    std::mt19937 random{1};
    // The hand is in parts of the picture, from 0 to 1, and the cursor in points of the screen.
    QPointF hand{0.5, 0.5}, cursor;
    std::optional<QPointF> clicked, pressed, released;
    double now = 100;

    void moveCursor(QPointF to) override { cursor = to; }
    void leftClick(QPointF at) override { clicked = at; }
    void startDrag(QPointF at) override { pressed = cursor = at; }
    void continueDrag(QPointF to) override { cursor = to; }
    void endDrag(QPointF at) override { released = at; }

    // One film frame: draws the hand, lets the model find it and passes the joints on. Time moves
    // by a thirtieth of a second even when nothing is found, and a frame without a usable palm
    // goes the way of a lost hand.
    void look(const HandShape& shape) {
        std::normal_distribution<double> tremble(0, 0.0004);
        QPointF there = hand + QPointF(tremble(random), tremble(random));
        auto joints = pose.detect(RecordedPicture(artist.draw(shape, {there}).picture).picture());
        now += 1.0 / 30;
        auto frame = joints ? tracker.ingest(*joints, now) : PhantomHandFrame{};
        if (!frame.hasUsablePalm()) return pipeline.handleNoHand(now);
        pipeline.process(frame, {0, 0, 1440, 900});
    }
    void hold(const HandShape& shape, int frames) {
        while (frames-- > 0) look(shape);
    }
    // In a sixth of a second, as fingers do it.
    void change(const HandShape& from, const HandShape& to) {
        for (int step = 1; step <= 5; ++step) look(HandShape::between(from, to, step / 5.0));
    }
    // Eight frames of travel, then fourteen at rest, so that the smoothed pointer has caught up
    // before anybody reads it.
    void go(const HandShape& shape, QPointF to) {
        auto from = hand;
        for (int step = 1; step <= 8; ++step) {
            hand = from + (to - from) * step / 8;
            look(shape);
        }
        hold(shape, 14);
    }
    QPointF somewhere() {
        std::uniform_real_distribution<double> place(0.36, 0.64);
        return {place(random), place(random)};
    }
    // With an even count this takes the upper of the two middle values: index 6 of twelve clicks,
    // index 3 of six drags. The list must not be empty. The worst value is printed but not tested.
    static double median(std::vector<double> all, const char* what) {
        std::ranges::sort(all);
        std::cout << what << ": median " << all[all.size() / 2] << ", worst " << all.back() << " points\n";
        return all[all.size() / 2];
    }
};

TEST_F(HandAimTest, clicksAndDropsWhereItAims) {
    const auto open = HandShape::open(), one = HandShape::one(), fist = HandShape::fist();
    hold(open, 20);
    std::vector<double> clicks, grabs, drops;
    for (int i = 0; i < 12; ++i) {
        go(open, somewhere());
        // Read before the fingers move, so that the distance below holds just what the change of
        // pose does to the pointer.
        auto aim = cursor;
        // Without this the click of an earlier round would satisfy the check below.
        clicked.reset();
        change(open, one);
        hold(one, 8);
        ASSERT_TRUE(clicked) << "click " << i;
        clicks.push_back(distance(*clicked, aim));
        // Each round must end with an open hand, since the next one starts by moving an open hand.
        change(one, open);
        hold(open, 8);
    }
    for (int i = 0; i < 6; ++i) {
        go(open, somewhere());
        auto aim = cursor;
        pressed.reset();
        released.reset();
        change(open, fist);
        hold(fist, 12);
        ASSERT_TRUE(pressed) << "drag " << i;
        grabs.push_back(distance(*pressed, aim));
        go(fist, somewhere());
        // The aim of the drop is where the drag stands after its journey, as continueDrag moves
        // the cursor too.
        aim = cursor;
        change(fist, open);
        hold(open, 8);
        ASSERT_TRUE(released) << "drag " << i;
        drops.push_back(distance(*released, aim));
    }
    EXPECT_LT(median(clicks, "clicks"), 8);
    EXPECT_LT(median(grabs, "grabs"), 8);
    EXPECT_LT(median(drops, "drops"), 8);
}

} // namespace orvane
