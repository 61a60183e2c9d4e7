#include "TheirWindow.h"
#include "desktop/SimulatedMachine.h"
#include "platform/linux/LinuxDisplays.h"
#include "support/Await.h"
#include "ui/QmlModule.h"
#include "ui/window/KeyablePanel.h"

#include <gtest/gtest.h>

#include <QProcess>
#include <QQmlEngine>

#include <csignal>

#include <xcb/shape.h>

namespace orvane {
namespace {

struct KeyablePanelWindowTest : testing::Test {
    XEvents events;
    LinuxDisplays displays{events.server, events};
    QQmlEngine engine;
    TheirWindow app;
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
    // Whether it comes along when it is dragged by its middle. Window managers take their time, and some say where it is
    // only in the end.
    bool follows(const QStringList& key, std::chrono::milliseconds patience = 2min) {
        QPoint from = middle();
        auto hasCome = [&] { return (middle() - from).manhattanLength() > 60; };
        if (!key.isEmpty()) tool(QStringList{"keydown"} + key);
        tool(to(from) + QStringList{"mousedown", "1"});
        for (int step = 1; step <= 15; ++step) {
            tool(to(from + QPoint(10, 8) * step));
            runUntil(hasCome, 50ms);
        }
        tool({"mouseup", "1"});
        if (!key.isEmpty()) tool(QStringList{"keyup"} + key);
        return runUntil(hasCome, patience);
    }
};

TEST_F(KeyablePanelWindowTest, StandsInTheMiddleWithoutTheKeyboardAndGrowsThere) {
    present(KeyablePanel::Movable::yes);
    auto standsInTheMiddle = [&](int side) {
        return runUntil([&] {
            return panel->size() == QSize(side, side) && (middle() - QPoint(640, 400)).manhattanLength() <= 2;
        });
    };
    EXPECT_TRUE(standsInTheMiddle(236));
    panel->view().setProperty("inset", 150);
    EXPECT_TRUE(standsInTheMiddle(336));
    EXPECT_TRUE(app.isActive());

    // Its new edge is solid, the shadow beyond is not.
    tool(to(panel->geometry().topLeft() + QPoint(8, 168)) + QStringList{"click", "1"});
    EXPECT_TRUE(runUntil([&] { return app.clicks == 1; }));
    tool(to(panel->geometry().topLeft() + QPoint(28, 168)) + QStringList{"click", "1"});
    EXPECT_TRUE(runUntil([&] { return panel->isActive(); }));
    EXPECT_EQ(app.clicks, 1);
}

// An alarm, say, while the person writes in the chat.
TEST_F(KeyablePanelWindowTest, ComesBesideTheOneInWhichThePersonTypes) {
    present(KeyablePanel::Movable::no);
    panel->bringToFront();
    ASSERT_TRUE(runUntil([&] { return panel->isActive(); }));
    auto other = KeyablePanel::floatingModal(engine, displays, {"window/FloatingPanel", {{"inset", 100}}});
    other->present();
    // The shadows around them, 18 points wide, may meet.
    auto isBeside = [&] {
        return !other->geometry()
                    .adjusted(18, 18, -18, -18)
                    .intersects(panel->geometry().adjusted(18, 18, -18, -18));
    };
    EXPECT_TRUE(runUntil([&] { return other->isExposed() && isBeside(); }));
    EXPECT_TRUE(panel->isActive());

    // Where there is no room, it is above, whatever comes to the front.
    other->setPosition(panel->position());
    panel->bringToFront();
    auto isAbove = [&] {
        auto all = events.server.windows();
        return std::ranges::find(all, other->winId(), &XWindow::id)
               < std::ranges::find(all, panel->winId(), &XWindow::id);
    };
    EXPECT_TRUE(stays(isAbove, 200ms));
}

TEST_F(KeyablePanelWindowTest, ComesAlongWhenItsScreenGoes) {
    SimulatedDisplays screens;
    Display left{.id = "left", .bounds = {0, 0, 640, 800}, .visible = {0, 0, 640, 800}, .main = true};
    Display right{.id = "right", .bounds = {640, 0, 640, 800}, .visible = {640, 0, 640, 800}};
    screens.screens = {left, right};
    screens.pointerAt = {900, 400};
    panel = KeyablePanel::floatingModal(engine, screens, {"window/FloatingPanel", {{"inset", 100}}});
    panel->present();
    EXPECT_TRUE(runUntil([&] { return panel->isExposed() && right.bounds.contains(middle()); }));
    screens.screens = {left};
    screens.pointerAt = {639, 400};
    screens.changed.send();
    EXPECT_TRUE(runUntil([&] { return (middle() - QPoint(320, 400)).manhattanLength() <= 2; }));
    panel.reset();
}

// As the card that shows the hand, each time that it is shown.
TEST_F(KeyablePanelWindowTest, WhatIsOnlyThereToBeSeenIsInNobodysWay) {
    panel = std::make_unique<KeyablePanel>(engine, displays,
                                           KeyablePanel::View{"window/FloatingPanel", {{"inset", 100}}},
                                           KeyablePanel::Movable::no);
    panel->setGhost(QRectF({}, panel->size()), 16);
    panel->setPosition(300, 300);
    for (int before : {0, 1}) {
        panel->setVisible(true);
        ASSERT_TRUE(runUntil([&] { return panel->isExposed(); }));
        // The window manager takes a moment.
        EXPECT_TRUE(runUntil([&] {
            if (app.clicks == before) tool(to(middle()) + QStringList{"click", "1"});
            return app.clicks > before;
        }));
        app.clicks = before + 1;
        panel->hide();
    }
}

// Something that puts the windows together, as the server knows it.
struct Compositor {
    const XServer& server;
    const xcb_window_t window = xcb_generate_id(server.connection());

    explicit Compositor(const XServer& server) : server(server) {
        xcb_create_window(server.connection(), XCB_COPY_FROM_PARENT, window, server.root(), 0, 0, 1, 1, 0,
                          XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0, nullptr);
        xcb_set_selection_owner(server.connection(), window, server.atom("_NET_WM_CM_S0"), XCB_CURRENT_TIME);
        xcb_flush(server.connection());
        // Once the server has heard of it.
        server.activeWindow();
    }
    ~Compositor() {
        xcb_destroy_window(server.connection(), window);
        xcb_flush(server.connection());
    }
};

TEST_F(KeyablePanelWindowTest, FadesInWhereTheDesktopIsTransparent) {
    Compositor compositor(events.server);
    present(KeyablePanel::Movable::yes);
    EXPECT_LT(panel->view().opacity(), 1);
    EXPECT_TRUE(runUntil([&] { return panel->view().opacity() == 1 && panel->view().y() == 0; }));
}

// A login item is often there before the desktop has its effects.
TEST_F(KeyablePanelWindowTest, IsCutToItsOutlineOnlyWhileNothingIsTransparent) {
    auto isCut = [&] {
        auto* connection = events.server.connection();
        XReply<xcb_shape_query_extents_reply_t> shape(xcb_shape_query_extents_reply(
            connection, xcb_shape_query_extents(connection, xcb_window_t(panel->winId())), nullptr));
        return shape && shape->bounding_shaped;
    };
    present(KeyablePanel::Movable::yes);
    EXPECT_TRUE(isCut());
    {
        Compositor compositor(events.server);
        EXPECT_TRUE(runUntil([&] { return !isCut(); }));
    }
    EXPECT_TRUE(runUntil(isCut));
}

// A window of another program.
struct ForeignWindow {
    const XServer server;
    const xcb_window_t window = xcb_generate_id(server.connection());

    // Without a state it is the window manager's no more than that of a locked screen.
    explicit ForeignWindow(const char* state) {
        auto* connection = server.connection();
        uint32_t isAlone = !state;
        xcb_create_window(connection, XCB_COPY_FROM_PARENT, window, server.root(), 0, 0, 1280, 800, 0,
                          XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, XCB_CW_OVERRIDE_REDIRECT,
                          &isAlone);
        xcb_atom_t atom = server.atom(state ? state : "_NET_WM_STATE_ABOVE");
        xcb_change_property(connection, XCB_PROP_MODE_REPLACE, window, server.atom("_NET_WM_STATE"),
                            XCB_ATOM_ATOM, 32, 1, &atom);
        xcb_map_window(connection, window);
        xcb_flush(connection);
    }
    bool isActive() const { return server.activeWindow() == window; }
};

TEST_F(KeyablePanelWindowTest, KnowsWhetherThePersonCanSeeIt) {
    present(KeyablePanel::Movable::yes);
    EXPECT_TRUE(runUntil([&] { return panel->isInFrontOfPerson(); }));
    for (const char* state : {"_NET_WM_STATE_ABOVE", static_cast<const char*>(nullptr)}) {
        {
            ForeignWindow other(state);
            EXPECT_TRUE(runUntil([&] { return !panel->isInFrontOfPerson(); }));
        }
        EXPECT_TRUE(runUntil([&] { return panel->isInFrontOfPerson(); }));
    }
    // GNOME's own window lies above all, and takes clicks in its bar alone.
    ForeignWindow desktop(nullptr);
    xcb_rectangle_t bar{0, 0, 1280, 30};
    xcb_shape_rectangles(desktop.server.connection(), XCB_SHAPE_SO_SET, XCB_SHAPE_SK_INPUT,
                         XCB_CLIP_ORDERING_UNSORTED, desktop.window, 0, 0, 1, &bar);
    xcb_flush(desktop.server.connection());
    EXPECT_TRUE(runUntil([&] { return panel->isInFrontOfPerson(); }, 10s));
    panel->hide();
    EXPECT_FALSE(panel->isInFrontOfPerson());
}

// Each time that it is shown: window managers forget about a window that hides.
TEST_F(KeyablePanelWindowTest, StandsOnTheWorkspaceToWhichThePersonGoes) {
    present(KeyablePanel::Movable::yes);
    for (auto workspace : {"1", "0"}) {
        tool({"set_desktop", workspace});
        EXPECT_TRUE(runUntil([&] { return app.isExposed() == (workspace == std::string("0")); }));
        EXPECT_TRUE(stays([&] { return panel->isInFrontOfPerson(); }, 100ms));
        panel->hide();
        ASSERT_TRUE(runUntil([&] { return !panel->isExposed(); }));
        panel->present();
        EXPECT_TRUE(runUntil([&] { return panel->isInFrontOfPerson(); }));
    }
    // For a moment the window manager tells above all others where the person is.
    EXPECT_TRUE(runUntil([&] {
        return std::ranges::none_of(events.server.popups(),
                                    [&](const XWindow& popup) { return popup.pixels.contains(middle()); });
    }));
}

// Where the window manager would hide it there, and when the film is minimised with all that belongs to it.
TEST_F(KeyablePanelWindowTest, IsSeenAboveAFilmThatFillsTheScreen) {
    present(KeyablePanel::Movable::yes);
    ForeignWindow film("_NET_WM_STATE_FULLSCREEN");
    ASSERT_TRUE(runUntil([&] { return film.isActive(); }));
    EXPECT_TRUE(runUntil([&] { return panel->isInFrontOfPerson(); }));
    EXPECT_TRUE(film.isActive());

    film.server.request("WM_CHANGE_STATE", film.window);
    EXPECT_TRUE(runUntil([&] { return app.isActive(); }));
    EXPECT_TRUE(runUntil([&] { return panel->isInFrontOfPerson(); }));
}

TEST_F(KeyablePanelWindowTest, FollowsTheHandOnlyWhereItMay) {
    // By its background, and as window managers move any window.
    for (const QStringList& key : {QStringList(), QStringList("alt")}) {
        present(KeyablePanel::Movable::yes);
        EXPECT_TRUE(follows(key));
        present(KeyablePanel::Movable::no);
        EXPECT_FALSE(follows(key, 1s));
    }
}

// Some people forbid their window manager to give any window the keyboard unasked. This one does nothing at all.
TEST_F(KeyablePanelWindowTest, WhoCallsItTypesInItWhateverTheWindowManagerAllows) {
    present(KeyablePanel::Movable::no);
    const auto& server = events.server;
    auto manager = server.describe({server.numbers(server.root(), "_NET_SUPPORTING_WM_CHECK").at(0)});
    ASSERT_TRUE(manager.size() == 1 && manager.front().pid > 0);
    ::kill(manager.front().pid, SIGSTOP);
    panel->bringToFront();
    EXPECT_TRUE(runUntil([&] { return panel->isActive(); }, 10s));
    ::kill(manager.front().pid, SIGCONT);
}

TEST_F(KeyablePanelWindowTest, ThePersonClosesItAndItsOwnerDecides) {
    present(KeyablePanel::Movable::no);
    int closed = 0;
    panel->onClose = [&] {
        if (++closed == 2) panel.reset();
    };
    for (auto* key : {"alt+F4", "ctrl+w"}) {
        panel->bringToFront();
        // The window manager hears of it after the panel itself.
        ASSERT_TRUE(runUntil([&] { return events.server.activeWindow() == panel->winId(); }));
        int before = closed;
        tool({"key", key});
        EXPECT_TRUE(runUntil([&] { return closed > before; })) << key;
    }
    EXPECT_FALSE(panel);
    EXPECT_TRUE(app.isVisible());
}

} // namespace
} // namespace orvane
