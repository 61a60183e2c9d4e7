// What a hand does to the pointer, frame by frame. The joints are those of a drawn hand.
#include "phantom/PhantomTrackingPipeline.h"
#include "desktop/SimulatedDesktop.h"
#include "hands/DrawnHand.h"
#include "phantom/PhantomLandmarkTracker.h"

#include <gtest/gtest.h>

namespace orvane {

struct RecordingSink : PhantomEventSink {
    std::vector<std::string> done;
    QPointF cursor;

    // Writes down an event only when it differs from the last one, so fifteen frames of moving are
    // one "move". The place is kept each time.
    void note(const char* what, QPointF at) {
        cursor = at;
        if (done.empty() || done.back() != what) done.push_back(what);
    }
    void moveCursor(QPointF to) override { note("move", to); }
    void leftClick(QPointF at) override { note("click", at); }
    void startDrag(QPointF at) override { note("down", at); }
    void continueDrag(QPointF to) override { note("drag", to); }
    void endDrag(QPointF at) override { note("up", at); }
};

struct PhantomTrackingPipelineTest : testing::Test {
    using Mode = PhantomTrackingPipeline::ActivationMode;
    using Done = std::vector<std::string>;

    SimulatedDesktop desktop;
    RecordingSink sink;
    PhantomTelemetry telemetry{desktop.clock};
    PhantomPoseDiagnostics diagnostics{""};
    PhantomLandmarkTracker tracker{telemetry};
    int confirmed = 0;
    std::vector<PhantomSelection> selections, committed;
    std::vector<QString> targets;
    PhantomTrackingPipeline pipeline{
        {.events = sink, .displays = desktop.displays, .telemetry = telemetry, .diagnostics = diagnostics},
        {.contextTargetChanged = [this](auto& target) { targets.push_back(target.displayID); },
         .selectionChanged = [this](auto& selection) { selections.push_back(selection); },
         .selectionCommitted = [this](auto& selection) { committed.push_back(selection); },
         .confirm = [this] { ++confirmed; }}};
    double now = 100;

    // Half a second is long enough for a hand to count as gone, so each test starts without one.
    PhantomTrackingPipelineTest() { noHand(0.5); }

    // Held for so long at 30 frames a second, while it moves from one place to the other.
    void show(const HandShape& shape, double seconds, QPointF from = {0.5, 0.5}, QPointF to = {0.5, 0.5}) {
        static const DrawnHand artist;
        // Rounded, because a product such as 0.3 * 30 need not come out as a whole number. A
        // thirtieth of a second gives exactly one frame.
        int frames = int(std::lround(seconds * 30));
        auto joints = artist.joints(shape, {.center = from});
        for (int i = 0; i < frames; ++i) {
            auto moved = joints;
            // Shifts the whole hand without changing its pose. The first frame is already one step
            // on, and the last is exactly at the end.
            for (auto& joint : moved) joint->position += (to - from) * (i + 1) / frames;
            now += 1.0 / 30;
            QRectF screen;
            // Built from the displays in each frame, so a test may change them before it shows a
            // hand.
            for (const auto& display : desktop.displays.screens) screen |= display.bounds;
            pipeline.process(tracker.ingest(moved, now), screen);
        }
    }
    // The pose that is read from one look at a hand as large as they mostly are in front of a desk.
    PhantomPoseRecognizer::Pose read(const HandShape& shape) {
        static const DrawnHand artist;
        // A tracker and recognizer of its own for each reading, so that no attitude of the hand
        // colours the next.
        PhantomLandmarkTracker fresh(telemetry);
        PhantomPoseRecognizer recognizer(telemetry, diagnostics);
        for (double time : {1.0, 1.2}) recognizer.classify(fresh.ingest(artist.joints(shape, {}), time), {});
        return recognizer.pose();
    }
    void noHand(double seconds) {
        // Time without a hand goes to the pipeline in frames too, since it measures absence by the
        // times it is given.
        for (double end = now + seconds; now < end;) pipeline.handleNoHand(now += 1.0 / 30);
    }
    // Hands over the list and empties it. The next event is then written down even if it is the
    // same as the last, which is why many lists below begin with what was going on before.
    Done happened() { return std::exchange(sink.done, {}); }
};

TEST_F(PhantomTrackingPipelineTest, eachPoseDoesItsOwn) {
    show(HandShape::open(), 0.5);
    EXPECT_EQ(happened(), Done{"move"});
    show(HandShape::one(), 1);
    // The first move comes from the frames in which the finger is not yet believed.
    EXPECT_EQ(happened(), (Done{"move", "click", "move"})) << "one click, however long the finger is up";
    show(HandShape::fist(), 1);
    EXPECT_EQ(happened(), (Done{"move", "down", "drag"}));
    show(HandShape::open(), 0.5);
    EXPECT_EQ(happened(), (Done{"drag", "up", "move"}));
    show(HandShape::thumbsUp(), 1);
    EXPECT_EQ(confirmed, 0) << "not held for long enough";
    // The thumb stays up from the line before, so this makes three seconds in one piece and still
    // one confirmation.
    show(HandShape::thumbsUp(), 2);
    EXPECT_EQ(confirmed, 1);
    EXPECT_EQ(happened(), Done{"move"}) << "only until the thumb was believed";
}

// Nobody holds their hand as in a drawing: it leans, turns away, and its fingers are neither quite straight nor quite bent.
TEST_F(PhantomTrackingPipelineTest, readsThePosesOfHandsThatAreHeldCarelessly) {
    using Pose = PhantomPoseRecognizer::Pose;
    for (auto [pose, shape] : {std::pair(Pose::open, HandShape::open()),
                               {Pose::one, HandShape::one()},
                               {Pose::two, HandShape::two()},
                               {Pose::fist, HandShape::fist()}}) {
        int right = 0, all = 0;
        for (double pitch : {-40, -20, 0, 20}) {
            for (double yaw : {-40, 0, 40}) {
                for (double ease : {0, 1}) {
                    auto held = shape;
                    // With ease, a bent finger goes from 1 to 0.6 and a straight one from 0 to
                    // 0.1.
                    for (double& bend : held.bends) bend += ease * (bend > 0.5 ? -0.4 : 0.1);
                    held.pitch = pitch;
                    held.yaw = yaw;
                    ++all;
                    right += read(held) == pose;
                }
            }
        }
        // Four pitches, three yaws and two eases make 24 attitudes for each pose, and not one may
        // be misread.
        EXPECT_EQ(right, all) << "of pose " << int(pose);
    }
}

TEST_F(PhantomTrackingPipelineTest, thePointerFollowsTheHandAndStaysWhereItIsWhenThePoseChanges) {
    show(HandShape::open(), 1);
    auto start = sink.cursor;
    // To the person's right and up.
    show(HandShape::open(), 1, {0.5, 0.5}, {0.6, 0.6});
    // A second at rest, so that the smoothing has caught up before the place is read.
    show(HandShape::open(), 1, {0.6, 0.6}, {0.6, 0.6});
    auto there = sink.cursor;
    EXPECT_NEAR(there.x() - start.x(), 0.1 * 1440 * 1.35 / 0.72, 3);
    EXPECT_NEAR(there.y() - start.y(), -0.1 * 900 * 1.35 / 0.72, 3);
    for (const auto& shape : {HandShape::fist(), HandShape::one(), HandShape::two()}) {
        show(shape, 0.3, {0.6, 0.6}, {0.6, 0.6});
        // Each pose is compared with the same place, so small shifts may not add up from one to
        // the next.
        EXPECT_LT(distance(sink.cursor, there), 8);
    }
    // Three fingers mean nothing. What the hand does meanwhile does not count.
    const HandShape unclear{{1, 0, 0, 0, 1}};
    show(HandShape::open(), 1, {0.6, 0.6}, {0.6, 0.6});
    there = sink.cursor;
    // The hand goes 0.05 to the side, which would be 135 points. The pointer may end at most 12
    // from where it was, so the way is not made up for when the hand opens again.
    show(unclear, 0.3, {0.6, 0.6}, {0.65, 0.6});
    show(HandShape::open(), 0.2, {0.65, 0.6}, {0.65, 0.6});
    EXPECT_LT(distance(sink.cursor, there), 12);
}

TEST_F(PhantomTrackingPipelineTest, theHandReachesEveryDisplayWithoutAJump) {
    desktop.displays.screens = {
        {.id = "left", .bounds = {0, 0, 1440, 900}, .visible = {0, 0, 1440, 900}, .main = true},
        {.id = "right", .bounds = {1440, 0, 1920, 1080}, .visible = {1440, 0, 1920, 1080}}};
    show(HandShape::open(), 0.5, {0.3, 0.5}, {0.3, 0.5});
    double last = sink.cursor.x(), widest = 0;
    EXPECT_LT(last, 1440);
    for (double x = 0.3; x < 0.76; x += 0.01) {
        // One frame for each hundredth. Both displays together are 3360 wide, so a step is 3360 *
        // 1.875 / 100 = 63 points, and the limit of 200 is about three steps.
        show(HandShape::open(), 1.0 / 30, {x, 0.5}, {x, 0.5});
        widest = std::max(widest, std::abs(sink.cursor.x() - last));
        last = sink.cursor.x();
    }
    EXPECT_GT(last, 3200);
    EXPECT_LT(widest, 200);
    // At x = 1440 the left display ends and the right one begins. The point belongs to the one
    // that begins there.
    EXPECT_EQ(PhantomContextTarget::at({1440, 500}, desktop.displays)->displayID, "right")
        << "the shared edge";
    // Below the left one there is nothing.
    show(HandShape::open(), 1, {0.3, 0.1}, {0.3, 0.1});
    // The hand is low enough for the bottom of both displays together, at 1080. The left one ends
    // at 900, so the pointer must be kept on it.
    EXPECT_LT(sink.cursor.y(), 900);
}

TEST_F(PhantomTrackingPipelineTest, aButtonThatWentDownComesUp) {
    // Leaves the button down and the list empty, so whatever is written down next comes from the
    // step under test.
    auto drag = [&] {
        show(HandShape::open(), 0.3);
        show(HandShape::fist(), 0.5);
        EXPECT_EQ(happened().back(), "drag");
    };
    drag();
    noHand(0.3);
    EXPECT_EQ(happened(), Done{}) << "the hand may only have been hard to see";
    // With the 0.3 seconds before, this makes half a second of absence, after which the button is
    // let go.
    noHand(0.2);
    EXPECT_EQ(happened(), Done{"up"});
    drag();
    // The other hand is in view, and taken for this one.
    for (double x : {0.8, 0.85, 0.9}) {
        // The fist leaps away from the middle, where the drag was. Such a leap has to end the drag
        // rather than pull it across the screen.
        show(HandShape::fist(), 0.25, {x, 0.5}, {x, 0.5});
        EXPECT_TRUE(std::ranges::count(happened(), "up")) << "at " << x;
        noHand(0.5);
        happened();
        // Starts a new drag for the next place, and after the last one for the reset below, which
        // needs a button that is down.
        drag();
    }
    pipeline.reset();
    EXPECT_EQ(happened(), Done{"up"});
    drag();
    pipeline.setActivationMode(Mode::approvalOnly);
    EXPECT_EQ(happened(), Done{"up"});
}

TEST_F(PhantomTrackingPipelineTest, aThumbAnswersOnlyWhatItWasRaisedFor) {
    show(HandShape::thumbsUp(), 0.9);
    pipeline.setActivationMode(Mode::approvalOnly);
    // Far longer than a confirmation takes, but the thumb was raised before the mode changed and
    // has not been lowered since.
    show(HandShape::thumbsUp(), 3);
    EXPECT_EQ(confirmed, 0) << "it was up before";
    // Another pose lowers the thumb, after which a new one counts.
    show(HandShape::open(), 0.3);
    show(HandShape::thumbsUp(), 1.3);
    EXPECT_EQ(confirmed, 1);
    // The list has not been emptied since the test began, so this covers all of it.
    EXPECT_EQ(happened(), Done{}) << "the hand can do nothing else";

    // The next approval comes while the thumb is still up, or half way.
    pipeline.awaitNewConfirmation();
    // Both calls to awaitNewConfirmation find a thumb that is already up: once after it confirmed,
    // once 0.8 seconds into a new try. In neither case may the time that follows count, so the
    // number stays at 1.
    show(HandShape::thumbsUp(), 2);
    noHand(0.5);
    show(HandShape::thumbsUp(), 0.8);
    pipeline.awaitNewConfirmation();
    show(HandShape::thumbsUp(), 2);
    EXPECT_EQ(confirmed, 1);
    // The hand goes away and comes back, which makes the next thumb a new one.
    noHand(0.5);
    show(HandShape::thumbsUp(), 1.3);
    EXPECT_EQ(confirmed, 2);
}

TEST_F(PhantomTrackingPipelineTest, twoFingersFrameARegionAndAThumbTakesIt) {
    // Two fingers at rest set the first corner in the middle, and their way from there draws the
    // region.
    auto frame = [&](QPointF to) {
        show(HandShape::open(), 0.3);
        show(HandShape::two(), 0.5);
        show(HandShape::two(), 1, {0.5, 0.5}, to);
    };
    frame({0.6, 0.4});
    ASSERT_FALSE(selections.empty());
    EXPECT_TRUE(selections.back().isActive);
    EXPECT_NEAR(selections.back().rect().width(), 0.1 * 1440 * 1.35 / 0.72, 30);
    // The target is told once and not again in each frame, as the display stays the same.
    EXPECT_EQ(targets, std::vector<QString>{"built-in"});
    // Shown where the two fingers stopped, so that the region is not pulled elsewhere while the
    // pose changes.
    show(HandShape::thumbsUp(), 1.3, {0.6, 0.4}, {0.6, 0.4});
    EXPECT_FALSE(selections.back().isActive);
    ASSERT_EQ(committed.size(), 1u);
    EXPECT_EQ(committed[0].displayID, "built-in");
    EXPECT_EQ(confirmed, 0) << "the thumb meant the region";

    frame({0.6, 0.4});
    show(HandShape::open(), 0.5);
    EXPECT_FALSE(selections.back().isActive) << "an open hand gives it up";
    // 0.005 of the picture is 13.5 points in width, with no height at all.
    frame({0.505, 0.5});
    show(HandShape::thumbsUp(), 1.3);
    EXPECT_FALSE(selections.back().isActive);
    EXPECT_EQ(committed.size(), 1u) << "too small to mean anything";
}

TEST_F(PhantomTrackingPipelineTest, jointsThatFlickerAreHeldAndJumpsAreNotBelieved) {
    HandJoints joints;
    // Lays the joints in a row, a hundredth apart, so joint 5 is at 0.35 and can be told from the
    // others by its place.
    auto all = [&](float confidence, QPointF shift = {}) {
        for (size_t i = 0; i < joints.size(); ++i)
            joints[i] = HandJoint{QPointF(0.3 + 0.01 * double(i), 0.5) + shift, confidence};
        return joints;
    };
    PhantomLandmarkTracker fresh(telemetry);
    auto first = fresh.ingest(all(0.23f), 1);
    EXPECT_TRUE(first.isValid(8));
    // At the same confidence of 0.23 the fingertip 8 passes, while 6 and 5 do not.
    EXPECT_FALSE(first.isValid(6)) << "less is asked of fingertips";
    EXPECT_FALSE(first.isValid(5)) << "and more of the palm";

    fresh.ingest(all(0.9f), 2);
    // 0.3 of the picture within one frame would be a speed of 9 pictures a second.
    auto jumped = fresh.ingest(all(0.9f, {0.3, 0}), 2 + 1.0 / 30);
    EXPECT_TRUE(jumped.isValid(5));
    // Still valid but not measured: the old place stands in for the one that was refused.
    EXPECT_FALSE(jumped.joints[5].isMeasured);
    EXPECT_EQ(jumped[5], QPointF(0.35, 0.5)) << "held where it was";
    // Each of the 21 joints is refused and counted once.
    EXPECT_EQ(telemetry.value(PhantomTelemetry::Counter::jointTeleportsRejected), 21u);
    // No joints at all, a tenth of a second after the last ones that were believed.
    auto later = fresh.ingest({}, 2.1);
    EXPECT_TRUE(later.isValid(5));
    EXPECT_FALSE(later.isValid(8)) << "the pointing finger is held for a shorter time";
    // The same leap as before, but 0.2 seconds after the last believed place, and now it is taken.
    EXPECT_TRUE(fresh.ingest(all(0.9f, {0.3, 0}), 2.2).joints[5].isMeasured) << "it may be anywhere by now";
}

} // namespace orvane
