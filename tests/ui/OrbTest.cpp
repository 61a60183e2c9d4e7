/*
 * Checks the orb in three parts: where its centre may lie, how its state moves from frame to
 * frame, and which pixels it paints. The renderer keeps its state between advance() calls, so each
 * expected number in the motion case depends on the calls before it.
 */
#include "ui/orb/NimbetGeometry.h"
#include "ui/orb/OrbController.h"
#include "ui/orb/OrbRenderer.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(Orb, StaysWholeOnItsScreen) {
    struct Case {
        QPointF wanted;
        QRectF screen;
        QPointF centre;
    };
    const QRectF screen(0, 0, 1440, 900), second(-1920, 28, 1920, 1052);
    // The centre keeps 68.5 from every edge: 1440 - 68.5 = 1371.5. A screen 130 wide cannot hold
    // twice that, 137, so the centre goes to the middle of the screen on both axes.
    for (const Case& row :
         {Case{{700, 400}, screen, {700, 400}}, Case{{2000, -50}, screen, {1371.5, 68.5}},
          Case{{-5000, 5000}, second, {-1851.5, 1011.5}}, Case{{500, 10}, {0, 0, 130, 900}, {65, 450}}})
        EXPECT_EQ(NimbetGeometry::clamped(row.wanted, row.screen), row.centre);
    EXPECT_EQ(NimbetGeometry::defaultCentre(screen), QPointF(1279, 161));
    EXPECT_TRUE(NimbetGeometry::isOnOrb({61.5, 0}, {}));
    // The orb is hit as a circle: (44, 44) lies about 62.2 from the centre, just too far, while
    // 61.5 still counts.
    EXPECT_FALSE(NimbetGeometry::isOnOrb({44, 44}, {}));
}

TEST(Orb, MovesWithWhatHappensAndComesToRest) {
    OrbRenderer orb;
    orb.advance(2, {});
    EXPECT_FLOAT_EQ(orb.clock(), 40.1f);
    EXPECT_EQ(orb.framesPerSecond(), 30);
    // A long gap is cut short, so two seconds move the clock by just 0.035 when motion is reduced.
    orb.advance(2, {.reducesMotion = true});
    EXPECT_FLOAT_EQ(orb.clock(), 40.135f);

    orb.advance(1 / 60.0, {.loudness = 3, .isThinking = true});
    EXPECT_FLOAT_EQ(orb.audio(), 0.6f);
    EXPECT_FLOAT_EQ(orb.thinking(), 0.05f);
    EXPECT_EQ(orb.framesPerSecond(), 60);
    // Sound fades gradually, 0.6 × 0.88 = 0.528, and a busy model lowers the frame rate to 24 even
    // during speech.
    orb.advance(1 / 60.0, {.isSpeaking = true, .isModelBusy = true});
    EXPECT_FLOAT_EQ(orb.audio(), 0.528f);
    EXPECT_EQ(orb.framesPerSecond(), 24);
    orb.advance(1 / 60.0, {.isSpeaking = true, .reducesMotion = true});
    EXPECT_EQ(orb.framesPerSecond(), 30);

    auto secondsToRest = [&] {
        double passed = 0;
        // The limit of 60 seconds ends the loop if the orb never rests.
        for (; !orb.isAtRest() && passed < 60; passed += 1 / 30.0) orb.advance(1 / 30.0, {});
        return passed;
    };
    EXPECT_NEAR(secondsToRest(), 25, 4);
    // The deep copy keeps this frame apart from later draws, which must match it to the pixel
    // until something happens.
    auto still = orb.draw(122).copy();
    orb.advance(1 / 30.0, {});
    EXPECT_EQ(orb.draw(122), still);

    orb.advance(1 / 30.0, {.isThinking = true});
    EXPECT_FALSE(orb.isAtRest());
    EXPECT_NE(orb.draw(122), still);
}

TEST(Orb, IsARoundPictureWithNothingAroundIt) {
    OrbRenderer orb;
    for (int side : {122, 73, 244}) {
        const QImage& picture = orb.draw(side);
        ASSERT_EQ(picture.size(), QSize(side, side));
        for (int y = 0; y < side; ++y) {
            for (int x = 0; x < side; ++x) {
                // The distance is taken from the pixel's middle to a circle one pixel inside the
                // picture. Within 0.6 on either side the edge may be blended; beyond that a pixel
                // must be wholly empty or wholly opaque.
                double off = std::hypot(x + 0.5 - side / 2.0, y + 0.5 - side / 2.0) - (side / 2.0 - 1);
                QRgb pixel = picture.pixel(x, y);
                bool isOutside = off > 0.6 && pixel != 0, isHole = off < -0.6 && qAlpha(pixel) != 255;
                ASSERT_FALSE(isOutside || isHole) << x << ' ' << y;
            }
        }
    }
}

} // namespace
} // namespace orvane
