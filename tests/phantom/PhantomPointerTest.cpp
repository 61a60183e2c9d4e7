// From a trembling palm to a point of the screen, in numbers.
#include "phantom/PhantomCameraSelection.h"
#include "phantom/PhantomLeadPredictor.h"
#include "phantom/PhantomOneEuroFilter2D.h"
#include "phantom/PhantomScreenCapture.h"
#include "phantom/PhantomScreenMapper.h"
#include "phantom/PhantomTelemetry.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace orvane {

TEST(PhantomPointerTest, aRestingHandHoldsThePointerAndAFastOneIsFollowed) {
    PhantomConfig config;
    const QRectF screen(0, 0, 1920, 1080);
    // Points of the screen for the full width of the picture: 1920 * 1.35 / 0.72 = 3600, or 1.875
    // times the screen.
    double scale = PhantomScreenMapper::pointsPerUnit(config, screen);
    EXPECT_DOUBLE_EQ(scale, 3600);
    PhantomOneEuroFilter2D filter;
    filter.setLag(config.pointerTargetLagPoints, scale);
    // In a One Euro filter the lag of a fast hand tends to 1 / (2π * beta). With 47.7 that is
    // 0.0033 of the picture, about 12 points at this scale.
    EXPECT_NEAR(filter.beta, 47.7, 0.1);

    std::mt19937 random(1);
    std::normal_distribution<double> tremble(0, 0.001);
    double widest = 0;
    for (int i = 0; i < 300; ++i) {
        auto at = filter.filter({0.5 + tremble(random), 0.5}, 1.0 / 30).position;
        // The first 31 values are left out, as the filter still has to settle.
        if (i > 30) widest = std::max(widest, std::abs(at.x() - 0.5) * scale);
    }
    EXPECT_LT(widest, 6) << "points of the screen, where the hand trembles by 11";

    double place = 0.2;
    // A thirtieth of the picture in each thirtieth of a second is a speed of 1, or 120 points a
    // frame. The thirty frames let the filter recover from the leap back to the left.
    for (int i = 0; i < 30; ++i) filter.filter({place += 1.0 / 30, 0.5}, 1.0 / 30);
    auto [position, velocity] = filter.filter({place += 1.0 / 30, 0.5}, 1.0 / 30);
    // Fifteen points are an eighth of one frame's way.
    EXPECT_LT((place - position.x()) * scale, 15);
    EXPECT_NEAR(velocity.x(), 1, 0.05);

    EXPECT_EQ(filter.filter({NAN, 0}, 1.0 / 30).position, position) << "what is no number changes nothing";
    // Half a second since the last value is too long to smooth over, so the new place is taken as
    // it is.
    EXPECT_EQ(filter.filter({0.9, 0.9}, 0.5).position, QPointF(0.9, 0.9)) << "a gap begins anew";
}

TEST(PhantomPointerTest, theLeadIsForHandsThatMoveOn) {
    PhantomLeadPredictor predictor;
    const QPointF at(0.5, 0.5), ahead(0.001, 0);
    // Gives only the sideways distance by which the pointer is put ahead. The defaults describe a
    // steady hand with fresh joints whose raw movement agrees with its speed.
    auto lead = [&](double speed, double change = 0, double freshness = 1, QPointF raw = {0.001, 0}) {
        return (predictor.lead(at, {{speed, 0}, change, raw, freshness}) - at).x();
    };
    EXPECT_EQ(lead(0.09), 0);
    EXPECT_GT(lead(0.2), 0);
    // 0.25 * 0.045 * 0.5 = 0.005625 of the picture.
    EXPECT_NEAR(lead(0.25), 0.25 * 0.045 * 0.5, 1e-9);
    // However fast the hand is, the lead ends at this limit.
    EXPECT_NEAR(lead(5), predictor.maxLeadNorm, 1e-9);
    EXPECT_LT(lead(0.25, -20), lead(0.25) / 2) << "it is about to stop";
    EXPECT_EQ(lead(0.25, 0, 0), 0) << "old joints";
    // The raw step points left while the smoothed speed still points right. A lead would push the
    // pointer the wrong way.
    EXPECT_EQ(lead(0.25, 0, 1, {-0.001, 0}), 0) << "it has turned back";
}

TEST(PhantomPointerTest, theMiddleOfThePictureReachesTheWholeScreen) {
    PhantomConfig config;
    const QRectF screen(1440, 100, 1000, 800);
    auto map = [&](double x, double y) { return PhantomScreenMapper::mapToScreen({x, y}, config, screen); };
    EXPECT_EQ(map(0.5, 0.5), QPointF(1940, 500));
    // The picture counts upwards and the screen downwards, so 0.86 is at the top. Sideways, (0.14
    // - 0.5) * 1000 * 1.875 = -675 points from the middle, held at the edge, which is 500 away.
    EXPECT_EQ(map(0.14, 0.86), screen.topLeft());
    EXPECT_EQ(map(0.9, 0.05), screen.bottomRight());
    // An empty screen gives no point at all.
    EXPECT_FALSE(PhantomScreenMapper::mapToScreen({0.5, 0.5}, config, {}));
}

TEST(PhantomPointerTest, theFeelIsThePersonsChoice) {
    Settings settings;
    EXPECT_EQ(PhantomConfig::configured(settings), PhantomConfig());
    settings.set("orvane.phantom.feel", "Steady");
    EXPECT_EQ(PhantomConfig::configured(settings), PhantomConfig()) << "no such feel";
    settings.set("orvane.phantom.feel", "steady");
    EXPECT_EQ(PhantomConfig::configured(settings).pointerTargetLagPoints, 16);
}

TEST(PhantomPointerTest, theCameraIsTheChosenOneOrTheBest) {
    const PhantomCameraDevice zeta{"1", "Zeta", true}, beta{"2", "beta"}, alpha{"3", "Alpha"},
        phone{"4", "Aardvark", true, true};
    struct Case {
        QString preferred;
        std::vector<PhantomCameraDevice> there;
        std::optional<PhantomCameraDevice> taken;
    };
    // The chosen id wins, even if it is the phone. Otherwise Zeta, with its third value set, goes
    // before beta. Between beta and Alpha the order of the list decides and not the alphabet. The
    // phone is taken unasked only when it is alone.
    for (const auto& [preferred, there, taken] : std::vector<Case>{
             {"", {phone, beta, zeta}, zeta},
             {"2", {phone, beta, zeta}, beta},
             {"4", {phone, beta, zeta}, phone},
             {"gone", {phone, beta, alpha}, beta},
             {"gone", {phone}, phone},
             {"1", {}, {}},
         }) {
        EXPECT_EQ(PhantomCameraSelection::resolve(preferred, there), taken) << preferred.toStdString();
    }
}

TEST(PhantomPointerTest, picturesOfRegionsAreAsLargeAsAModelSeesWell) {
    // Small regions are doubled: 300 by 100 becomes 600 by 200. No side falls below 64, so 10 by
    // 10 becomes 64 by 64. Large ones shrink, and a long strip may lose its shape: a quarter of
    // 8000 by 100 would be 2000 by 25, and 25 is raised to 64.
    for (auto [region, picture] : std::vector<std::pair<QSizeF, QSize>>{{{10, 10}, {64, 64}},
                                                                        {{300, 100}, {600, 200}},
                                                                        {{1600, 900}, {1280, 720}},
                                                                        {{8000, 100}, {2000, 64}}})
        EXPECT_EQ(PhantomScreenCapture::pictureSize(region), picture);
}

TEST(PhantomPointerTest, telemetryTellsTheLatestTimes) {
    using Stage = PhantomTelemetry::Stage;
    SystemClock clock;
    PhantomTelemetry telemetry(clock);
    EXPECT_TRUE(telemetry.summary().contains("║ Camera: n/a (no frames measured)"));
    for (double ms : {1, 2, 3, 4}) telemetry.record(Stage::visionPerform, ms / 1000);
    telemetry.record(Stage::visionPerform, -1);
    telemetry.record(Stage::visionPerform, INFINITY);
    // The negative and the infinite time were not taken, or the mean would not be 10 / 4 = 2.5. Of
    // four values the upper middle one, 3, is the median.
    auto found = telemetry.percentiles(Stage::visionPerform).value();
    EXPECT_NEAR(found.p50, 3, 1e-9);
    EXPECT_NEAR(found.mean, 2.5, 1e-9);
    // The first 88 intervals last a second and the other 512 last 0.0333, which is 30.03 pictures
    // a second.
    for (int i = 0; i < 600; ++i) telemetry.record(Stage::cameraInterval, i < 88 ? 1 : 0.0333);
    EXPECT_NEAR(telemetry.observedCameraFPS().value(), 30, 0.1) << "the first ones are forgotten";
    EXPECT_TRUE(telemetry.summary().contains("║ Vision perform           3.00    4.00    4.00    4.00"))
        << telemetry.summary().toStdString();
}

} // namespace orvane
