/*
 * Checks where ViewWindow puts a window and which display it picks, with plain numbers and no
 * window.
 */
#include "ui/window/ViewWindow.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(ViewWindow, StandsInTheMiddleOfTheScreenThatThePersonWorksOn) {
    const QRectF frame(0, 0, 1000, 800);
    EXPECT_EQ(ViewWindow::centeredOrigin({300, 200}, frame), QPointF(350, 300));
    // Larger than the frame both ways, it starts in the frame's top left corner.
    EXPECT_EQ(ViewWindow::centeredOrigin({1200, 990}, frame.translated(50, 60)), QPointF(50, 60));

    std::vector<Display> displays = {{.id = "left", .bounds = frame},
                                     {.id = "right", .bounds = frame.translated(1000, 0), .main = true}};
    auto chosen = [&](QPointF pointer, std::optional<QPointF> point) {
        auto* display = ViewWindow::activeScreen(displays, pointer, point);
        return display ? display->id : QString();
    };
    // A point on a display wins over the pointer, then the pointer's display, then the main one.
    EXPECT_EQ(chosen({1500, 10}, QPointF(10, 10)), "left");
    EXPECT_EQ(chosen({10, 10}, QPointF(-5, -5)), "left");
    EXPECT_EQ(chosen({-5, -5}, {}), "right");
    displays.clear();
    EXPECT_EQ(chosen({10, 10}, {}), "");
}

} // namespace
} // namespace orvane
