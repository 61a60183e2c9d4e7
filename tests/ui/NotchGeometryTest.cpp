/*
 * Checks where the island belongs: which display is chosen, which rectangle counts as its notch,
 * and where the window hangs from it. These build on each other, since the window is centred on
 * the notch that the geometry took from the display or made up.
 */
#include "ui/island/NotchGeometry.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

Display screen(QRectF bounds, double panel = 0, std::optional<QRectF> notch = {}, bool main = false) {
    // The panel takes its height off the top of the visible area alone; the bounds stay whole.
    return {.bounds = bounds, .visible = bounds.adjusted(0, panel, 0, 0), .notch = notch, .main = main};
}

TEST(NotchGeometry, ChoosesTheScreenOfThePointerThenTheOneWithAHousing) {
    Display left = screen({0, 0, 1920, 1080}, 0, {}, true);
    Display laptop = screen({1920, 0, 1512, 982}, 32, QRectF(2576, 0, 200, 32));
    std::vector<Display> both = {left, laptop};
    auto chosen = [&](std::optional<QPointF> pointer) {
        return NotchGeometry::current(both, pointer)->display;
    };
    EXPECT_EQ(chosen(QPointF(100, 100)), left);
    EXPECT_EQ(chosen(std::nullopt), laptop);
    // A pointer on no screen counts as none, so the laptop wins by its housing although the other
    // screen is the main one.
    EXPECT_EQ(chosen(QPointF(-50, 5000)), laptop);
    both.pop_back();
    EXPECT_EQ(chosen(std::nullopt), left);
    EXPECT_EQ(NotchGeometry::current({}, QPointF(1, 1)), std::nullopt);
}

TEST(NotchGeometry, TakesTheHousingOrMakesOneUp) {
    struct Case {
        Display display;
        QRectF notch;
    };
    // A housing 40 wide is widened to 120 and keeps its left edge at 700. A made-up notch is
    // centred, (1000 - 190) / 2 = 405, and as high as the panel but at least 24.
    for (const Case& row : {
             Case{screen({0, 0, 1512, 982}, 32, QRectF(656, 0, 200, 32)), {656, 0, 200, 32}},
             Case{screen({0, 0, 1512, 982}, 32, QRectF(700, 0, 40, 32)), {700, 0, 120, 32}},
             Case{screen({0, 0, 1000, 800}, 22), {405, 0, 190, 24}},
             Case{screen({0, 0, 1000, 800}, 30), {405, 0, 190, 30}},
             Case{screen({100, 50, 300, 200}), {190, 50, 120, 24}},
         }) {
        NotchGeometry geometry(row.display);
        EXPECT_EQ(geometry.notch, row.notch);
        EXPECT_EQ(geometry.hasNotch, row.display.notch.has_value());
    }
}

TEST(NotchGeometry, TheWindowStaysOnItsScreen) {
    QSizeF size(504, 459);
    Display laptop = screen({0, 0, 1512, 982}, 32, QRectF(656, 0, 200, 32));
    // The notch's middle is 756, and 756 - 504 / 2 = 504.
    EXPECT_EQ(NotchGeometry(laptop).windowFrame(size), QRectF(504, 0, 504, 459));
    laptop.notch->moveLeft(1300);
    // Centred on 1400 the window would end at 1652, so it is pushed back to the edge at 1512.
    EXPECT_EQ(NotchGeometry(laptop).windowFrame(size).right(), 1512);
    EXPECT_EQ(NotchGeometry(screen({0, 0, 1920, 1080}, 28)).windowFrame(size), QRectF(708, 36, 504, 459));
    // Without a housing the window hangs 8 below the panel, at 36. This screen ends at 30, so the
    // height is held at 1 instead of turning negative, and the width shrinks to 400.
    EXPECT_EQ(NotchGeometry(screen({10, 0, 400, 30}, 28)).windowFrame(size), QRectF(10, 36, 400, 1));
}

} // namespace
} // namespace orvane
