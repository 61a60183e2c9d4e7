#include "platform/linux/LinuxDisplays.h"
#include "support/Await.h"
#include "ui/QmlModule.h"
#include "ui/window/KeyablePanel.h"

#include <gtest/gtest.h>

#include <QProcess>
#include <QQmlEngine>
#include <QRasterWindow>

namespace orvane {
namespace {

// The app of the person, beneath the panel.
struct TheirApp : QRasterWindow {
    int clicks = 0;
    TheirApp() {
        setGeometry(0, 0, 1280, 800);
        show();
        requestActivate();
    }
    void mousePressEvent(QMouseEvent*) override { ++clicks; }
};

struct KeyablePanelWindowTest : testing::Test {
    XEvents events;
    LinuxDisplays displays{events};
    QQmlEngine engine;
    TheirApp app;
    std::unique_ptr<KeyablePanel> panel;

    void SetUp() override {
        QmlModule::add(engine);
        ASSERT_TRUE(runUntil([&] { return app.isActive(); }));
    }
    // 236 points each way, 200 of them solid.
    void present(KeyablePanel::Movable movable) {
        panel = KeyablePanel::floatingModal(engine, displays, {"window/FloatingPanel", {{"inset", 100}}},
                                            movable);
        panel->present(KeyablePanel::Entrance::rise);
        ASSERT_TRUE(runUntil([&] { return panel->isExposed(); }));
    }
    static void tool(const QStringList& arguments) { QProcess::execute("xdotool", arguments); }
    static QStringList to(QPoint place) {
        return {"mousemove", QString::number(place.x()), QString::number(place.y())};
    }
    QPoint middle() { return panel->geometry().center(); }
    void drag(const QStringList& key) {
        QPoint from = middle();
        if (!key.isEmpty()) tool(QStringList{"keydown"} + key);
        tool(to(from) + QStringList{"mousedown", "1"});
        for (int step = 1; step <= 6; ++step) {
            tool(to(from + QPoint(25 * step, 20 * step)));
            settle();
        }
        tool({"mouseup", "1"});
        if (!key.isEmpty()) tool(QStringList{"keyup"} + key);
    }
};

TEST_F(KeyablePanelWindowTest, StandsInTheMiddleWithoutTheKeyboardAndGrowsThere) {
    present(KeyablePanel::Movable::yes);
    const QPoint center(640, 400);
    EXPECT_EQ(panel->size(), QSize(236, 236));
    EXPECT_LE((middle() - center).manhattanLength(), 2);
    panel->view().setProperty("inset", 150);
    EXPECT_TRUE(runUntil([&] { return panel->size() == QSize(336, 336); }));
    EXPECT_LE((middle() - center).manhattanLength(), 2);
    EXPECT_TRUE(app.isActive());

    // Its new edge is solid, the shadow beyond is not.
    tool(to(panel->geometry().topLeft() + QPoint(8, 168)) + QStringList{"click", "1"});
    EXPECT_TRUE(runUntil([&] { return app.clicks == 1; }));
    tool(to(panel->geometry().topLeft() + QPoint(28, 168)) + QStringList{"click", "1"});
    EXPECT_TRUE(runUntil([&] { return panel->isActive(); }));
    EXPECT_EQ(app.clicks, 1);
}

TEST_F(KeyablePanelWindowTest, FollowsTheHandOnlyWhereItMay) {
    present(KeyablePanel::Movable::yes);
    QPoint before = middle();
    drag({});
    EXPECT_TRUE(runUntil([&] { return middle().x() > before.x() + 50; }));

    present(KeyablePanel::Movable::no);
    before = middle();
    drag({});
    // As window managers move any window.
    drag({"alt"});
    settle();
    EXPECT_EQ(middle(), before);
}

TEST_F(KeyablePanelWindowTest, ThePersonClosesItAndItsOwnerDecides) {
    present(KeyablePanel::Movable::no);
    int closed = 0;
    panel->onClose = [&] {
        if (++closed == 2) panel.reset();
    };
    for (int times = 1; times <= 2; ++times) {
        panel->bringToFront();
        ASSERT_TRUE(runUntil([&] { return panel->isActive(); }));
        tool({"key", "alt+F4"});
        EXPECT_TRUE(runUntil([&] { return closed == times; }));
    }
    EXPECT_FALSE(panel);
    EXPECT_TRUE(app.isVisible());
}

} // namespace
} // namespace orvane
