// Hands in pictures, found by the real models: a drawn one whose joints are known, and a real one on film.
#include "hands/DrawnHand.h"
#include "hands/FilmedHand.h"
#include "phantom/PhantomLandmarkTracker.h"
#include "phantom/PhantomPoseRecognizer.h"
#include "platform/linux/LinuxHandPose.h"
#include "platform/recorded/RecordedCameras.h"

#include <gtest/gtest.h>

#include <QPainter>

#include <cmath>

namespace orvane {

struct HandPoseTest : testing::Test {
    // One detector for a whole test. It carries what it saw from picture to picture, so the order
    // of the calls to find matters.
    LinuxHandPose pose;

    std::optional<HandJoints> find(const QImage& picture) {
        return pose.detect(RecordedPicture(picture).picture());
    }
};

TEST_F(HandPoseTest, findsTheJointsOfADrawnHandWithinATenthOfItsPalm) {
    const DrawnHand artist;
    for (const auto& shape :
         {HandShape::open(), HandShape::one(), HandShape::two(), HandShape::fist(), HandShape::thumbsUp()}) {
        for (auto place :
             {DrawnHand::Place{}, DrawnHand::Place{{0.3, 0.6}, 70}, DrawnHand::Place{{0.65, 0.4}, 120}}) {
            auto [picture, known] = artist.draw(shape, place);
            // Drops what is remembered of the last shape and place, so that each of the fifteen
            // combinations starts afresh.
            pose.forget();
            // As it comes: open, and then in its pose.
            find(artist.draw(HandShape::open(), place).picture);
            // These three results are thrown away. They give the detector time to follow the
            // change from the open hand, and the fourth look is the one measured.
            for (int i = 0; i < 3; ++i) find(picture);
            auto found = find(picture);
            ASSERT_TRUE(found) << "bent " << shape.bends[1] << shape.bends[2] << shape.bends[3] << ", palm "
                               << place.palm;
            // The mean distance of the joints in pixels. Positions are parts of a 640 by 480
            // picture, so x and y are scaled apart. With a palm of 70 pixels the mean must stay
            // below 7.
            double off = 0;
            for (size_t i = 0; i < known.size(); ++i) {
                ASSERT_TRUE((*found)[i]);
                auto way = (*found)[i]->position - known[i]->position;
                off += std::hypot(way.x() * 640, way.y() * 480) / double(known.size());
            }
            EXPECT_LT(off / place.palm, 0.1)
                << "bent " << shape.bends[0] << shape.bends[1] << shape.bends[2] << ", palm " << place.palm;
        }
    }
}

// Its fingers go first, and are not bent.
TEST_F(HandPoseTest, anOpenHandThatLeavesThePictureIsNoFist) {
    const DrawnHand artist;
    SystemClock clock;
    PhantomTelemetry telemetry(clock);
    PhantomPoseDiagnostics diagnostics("");
    PhantomLandmarkTracker tracker(telemetry);
    PhantomPoseRecognizer recognizer(telemetry, diagnostics);
    double now = 1;
    // Larger values are further up, so the hand rises out of the picture in about fifty steps of a
    // hundredth.
    for (double height = 0.6; height < 1.1; height += 0.01) {
        auto joints = find(artist.draw(HandShape::open(), {{0.5, height}}).picture);
        // A picture without a hand says nothing about poses, and is left out without moving the
        // time on.
        if (!joints) continue;
        auto gesture = recognizer.classify(tracker.ingest(*joints, now += 1.0 / 30), {});
        EXPECT_TRUE(gesture.kind == PhantomGesture::Kind::move || gesture.kind == PhantomGesture::Kind::none)
            << "at " << height;
    }
}

TEST_F(HandPoseTest, readsThePosesOfARealHand) {
    SystemClock clock;
    PhantomTelemetry telemetry(clock);
    PhantomPoseDiagnostics diagnostics("");
    PhantomLandmarkTracker tracker(telemetry);
    PhantomPoseRecognizer recognizer(telemetry, diagnostics);
    recognizer.handLost();
    double now = 1;
    // Finds the joints once and feeds them three times, a thirtieth of a second apart, which makes
    // the tenth of a second between two pictures. Gives nothing if no hand was found.
    auto watch = [&](const QImage& picture) {
        PhantomGesture gesture;
        auto joints = find(picture);
        // The film has ten pictures a second, cameras have thirty.
        for (int i = 0; joints && i < 3; ++i) {
            auto next = recognizer.classify(tracker.ingest(*joints, now += 1.0 / 30), {});
            // A confirmation is kept once seen: move, confirm, none counts as confirm. Otherwise
            // the last of the three readings counts.
            if (gesture.kind != PhantomGesture::Kind::confirm) gesture = next;
        }
        return joints ? std::optional(gesture.kind) : std::nullopt;
    };
    int confirmed = 0, framed = 0, clicked = 0, number = 0;
    for (const auto& picture : FilmedHand::film()) {
        auto kind = watch(picture);
        ASSERT_TRUE(kind) << "no hand in picture " << number;
        ++number;
        confirmed += kind == PhantomGesture::Kind::confirm;
        framed += kind == PhantomGesture::Kind::contextSelect;
        clicked += kind == PhantomGesture::Kind::click;
    }
    EXPECT_GE(framed, 14) << "two fingers in twenty pictures, less the moments in which they settle";
    EXPECT_LE(confirmed, 1) << "the thumb is up for a second at most";
    EXPECT_EQ(clicked, 0);
}

// A smaller one is easier to find as a whole.
TEST_F(HandPoseTest, staysWithAHandThatCannotBeSeenForAMomentBesideAnotherOne) {
    const DrawnHand artist;
    auto left = artist.draw(HandShape::open(), {{0.3, 0.5}, 80}).picture;
    auto right = artist.draw(HandShape::open(), {{0.65, 0.45}, 60}).picture;
    auto both = left;
    // The left 320 columns come from the second picture and the rest stays as it was, which puts
    // both hands side by side.
    QPainter(&both).drawImage(0, 0, right, 0, 0, 320);
    auto placeIn = [&](const QImage& picture) {
        auto joints = find(picture);
        // The value -1 lies outside the accepted range of 0.2 to 0.4, so a missing hand fails the
        // check just as the wrong hand at 0.65 does.
        return joints ? (*joints)[0]->position.x() : -1;
    };
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(placeIn(left), 0.3, 0.1);
    EXPECT_NEAR(placeIn(both), 0.3, 0.1);
    // One picture without the followed hand. Its result does not matter, but the next look must go
    // back to the hand at 0.3 and not stay with the one just seen.
    find(right);
    EXPECT_NEAR(placeIn(both), 0.3, 0.1);
}

TEST_F(HandPoseTest, findsNoHandWhereThereIsNone) {
    QImage wall(640, 480, QImage::Format_RGB32);
    wall.fill(QColor(180, 170, 150));
    // Twelve empty pictures bring the detector into the state in which it looks less often.
    for (int i = 0; i < 12; ++i) EXPECT_FALSE(find(wall));
    // With nobody there it looks a few times a second.
    int looks = 1;
    while (!find(FilmedHand::photograph("finger"))) ++looks;
    // The count includes the look that succeeds, so at most five pictures with a hand may be
    // passed over.
    EXPECT_LE(looks, 6);
}

} // namespace orvane
