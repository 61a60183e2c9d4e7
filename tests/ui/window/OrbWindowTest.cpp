/*
 * Drives the orb's window on a real X server with xdotool and compares what stands there with what
 * the controller was told. start() writes the mode and builds the controller, ready() waits for
 * its window, and the pointer helpers then click or drag it. Idle time passes when a test moves
 * the manual clock, while the server and the window manager work in real time, so their effects
 * are awaited with runUntil. The window beneath counts the clicks that get past the orb.
 */
#include "TheirWindow.h"
#include "desktop/SimulatedDesktop.h"
#include "support/Await.h"
#include "ui/QmlModule.h"
#include "ui/orb/OrbController.h"

#include <gtest/gtest.h>

#include <QProcess>
#include <QQmlEngine>

namespace orvane {
namespace {

// The controller is declared after the engine, displays, clock and settings it is handed, so it is
// destroyed before them. The settings outlive each controller, so a place saved by one is found by
// the next.
struct OrbWindowTest : testing::Test {
    ManualClock clock;
    SimulatedDesktop desktop;
    Settings settings;
    QQmlEngine engine;
    TheirWindow beneath;
    std::optional<OrbController> orb;
    int taps = 0, doubleTaps = 0;

    void SetUp() override {
        QmlModule::add(engine);
        desktop.displays.screens = {
            {.bounds = {0, 0, 1280, 800}, .visible = {0, 0, 1280, 760}, .main = true}};
        // The orb stays while the pointer is on it and first stands around (1119, 161), so the
        // pointer must start elsewhere.
        tool({"mousemove", "20", "20"});
        ASSERT_TRUE(runUntil([&] { return beneath.isActive(); }));
    }
    // The mode has to be set first, as nothing here calls reload(). A second call destroys the
    // earlier orb before it builds the next.
    void start(const QString& mode = "autoHide") {
        settings.set("orvane.orb.mode", mode);
        orb.emplace(OrbController::Surroundings{engine, desktop.displays, clock, settings});
        orb->onTap = [this] { ++taps; };
        orb->onDoubleTap = [this] { ++doubleTaps; };
    }
    bool shows() const { return orb->panel().isVisible(); }
    // QRect's centre falls short by one where the size is even: 248 points from 995 end at 1242,
    // which gives 1118. One more is the true middle, 995 + 124 = 1119.
    QPoint middle() const { return orb->panel().geometry().center() + QPoint(1, 1); }
    void ready() {
        ASSERT_TRUE(runUntil([&] { return orb->panel().isExposed(); }));
        settle();
    }
    // When a program ends, the server drops what it has not read yet. So this one waits for an answer.
    static void tool(const QStringList& arguments) {
        QProcess program;
        program.setStandardOutputFile(QProcess::nullDevice());
        program.start("xdotool", arguments + QStringList{"getmouselocation"});
        program.waitForFinished();
    }
    static QStringList to(QPoint place) {
        return {"mousemove", QString::number(place.x()), QString::number(place.y())};
    }
    // Goes a fifth of the way at a time and ends exactly on from + way. The start is a copy, so
    // the path holds although the orb moves along.
    void drag(QPoint from, QPoint way) {
        tool(to(from) + QStringList{"mousedown", "1"});
        for (int step = 1; step <= 5; ++step) {
            tool(to(from + way * step / 5));
            settle();
        }
        tool({"mouseup", "1"});
    }
};

TEST_F(OrbWindowTest, ComesAndGoesAsThePersonWantsIt) {
    start();
    EXPECT_FALSE(shows());
    orb->setActive(true);
    EXPECT_TRUE(shows());
    clock.advance(1h);
    orb->setActive(false);
    // Without a setting it leaves after 19 + 1 seconds, counted from the end of the activity.
    clock.advance(19s);
    EXPECT_TRUE(shows());
    clock.advance(1s);
    EXPECT_FALSE(shows());

    // Sent away while something goes on, it comes back with the next thing.
    orb->setActive(true);
    orb->sleep();
    orb->setActive(false);
    EXPECT_FALSE(shows());
    orb->setActive(true);
    EXPECT_TRUE(shows());
    orb->setActive(false);

    auto set = [&](const char* key, JsonValue value) {
        settings.set(key, std::move(value));
        orb->reload();
    };
    set("orvane.orb.idleSeconds", 60.0);
    // The new limit holds for the wait that has already begun.
    clock.advance(59s);
    EXPECT_TRUE(shows());
    clock.advance(1s);
    EXPECT_FALSE(shows());
    set("orvane.orb.mode", "always");
    clock.advance(1h);
    EXPECT_TRUE(shows());
    set("orvane.orb.mode", "never");
    orb->wake();
    orb->setActive(true);
    EXPECT_FALSE(shows());

    set("orvane.orb.mode", "always");
    orb->end();
    orb->wake();
    EXPECT_FALSE(shows());
}

TEST_F(OrbWindowTest, TakesClicksOnItselfAloneAndKnowsOneFromTwo) {
    start();
    orb->wake();
    ready();
    tool(to(middle()) + QStringList{"click", "1"});
    EXPECT_TRUE(runUntil([&] { return taps == 1; }));
    tool({"click", "--repeat", "2", "--delay", "60", "1"});
    // Twice, if the first of them came so soon that it was the second of three.
    EXPECT_TRUE(runUntil([&] { return doubleTaps > 0; }));
    // Whoever has the pointer on it wants to see it.
    clock.advance(1h);
    EXPECT_TRUE(shows());

    tool(to(middle() + QPoint(50, 50)) + QStringList{"click", "1"});
    EXPECT_TRUE(runUntil([&] { return beneath.clicks == 1; }));
    EXPECT_TRUE(beneath.isActive());
    // Nor is it in the way of Orvane's own clicks.
    KeyablePanel::letPass(middle());
    tool(to(middle()) + QStringList{"click", "1"});
    EXPECT_TRUE(runUntil([&] { return beneath.clicks == 2; }));
    // Neither the double click nor the one let through counted as a tap.
    EXPECT_EQ(taps, 1);
    tool(to({20, 20}));
    settle();
    clock.advance(20s);
    EXPECT_FALSE(shows());
}

TEST_F(OrbWindowTest, IsDraggedStaysOnTheScreenAndIsThereTheNextTime) {
    start("always");
    ready();
    // By default the middle is 161 points from the top and from the right edge: 1280 - 161 = 1119.
    EXPECT_EQ(middle(), QPoint(1119, 161));
    drag(middle(), {-300, 200});
    EXPECT_TRUE(runUntil([&] { return middle() == QPoint(819, 361); }));
    // This would end at (829, 791), below the visible 760, so the height is held at 691.5. Windows
    // stand on whole points, hence the tolerance, but the saved centre keeps the half.
    drag(middle(), {10, 430});
    EXPECT_TRUE(runUntil([&] { return std::abs(middle().y() - 691.5) < 1; }));
    const JsonArray corrected{829.0, 691.5};
    EXPECT_TRUE(runUntil([&] { return settings.value("orvane.orb.centre") == corrected; }));
    EXPECT_EQ(taps + doubleTaps, 0);

    auto place = middle();
    start("always");
    EXPECT_EQ(middle(), place);
    // Its screen is gone, or it is called back.
    settings.set("orvane.orb.centre", JsonArray{3000.0, 100.0});
    orb->reload();
    EXPECT_TRUE(runUntil([&] { return middle() == QPoint(1119, 161); }));
    // It goes while the orb lies there.
    auto& screen = desktop.displays.screens.front();
    screen.bounds.setWidth(640);
    screen.visible.setWidth(640);
    desktop.displays.changed.send();
    EXPECT_TRUE(runUntil([&] { return middle().x() < 640; }));
    screen.bounds.setWidth(1280);
    screen.visible.setWidth(1280);
    desktop.displays.changed.send();
    EXPECT_TRUE(runUntil([&] { return middle() == QPoint(1119, 161); }, 5s))
        << "everything is as large as before";

    // With another scale some desktops enlarge every window, whatever its app does.
    auto width = orb->panel().width();
    tool({"windowsize", QString::number(orb->panel().winId()), "248", "248"});
    ASSERT_TRUE(runUntil([&] { return orb->panel().width() == 248; }));
    // No screen differs this time, yet the signal alone must bring the old size back.
    desktop.displays.changed.send();
    EXPECT_TRUE(runUntil([&] { return orb->panel().width() == width; }, 5s));
}

} // namespace
} // namespace orvane
