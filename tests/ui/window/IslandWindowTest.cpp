/*
 * Drives the island's window on an X server, with xdotool as the person's hand, and checks what it
 * shows, which clicks and keys it takes and what it leaves to others. The fixture joins the
 * models, the settings and an IslandController. Tests put states into the IslandModel and the
 * ChatModel and read the outcome from callbacks, accessible names, places of items or pixels. Two
 * tests give simulated displays to a controller of their own. Input and windows take effect later,
 * so a test waits with runUntil or comeToRest before it looks. Several places count on a screen of
 * 1280 by 800.
 */
#include "TheirWindow.h"
#include "desktop/SimulatedDesktop.h"
#include "platform/linux/LinuxDisplays.h"
#include "support/Await.h"
#include "support/ToolLike.h"
#include "ui/QmlModule.h"
#include "ui/island/IslandController.h"

#include <gtest/gtest.h>

#include <QAccessible>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QProcess>
#include <QQmlEngine>
#include <QQuickItem>

namespace orvane {
namespace {

// What a screen reader finds to press.
void collectButtons(QAccessibleInterface* element, std::vector<QAccessibleInterface*>& buttons) {
    // A hidden element is left out with all that is under it. The null check also covers a window
    // that has no accessible element.
    if (!element || element->state().invisible) return;
    if (element->role() == QAccessible::Button) buttons.push_back(element);
    for (int i = 0; i < element->childCount(); ++i) collectButtons(element->child(i), buttons);
}

// Later members are built from earlier ones, so their order matters. The controller comes last and
// is destroyed first, while the engine and the models it was given still exist.
struct IslandWindowTest : testing::Test {
    SystemClock clock;
    // The person's other apps are simulated, the screen is real.
    SimulatedDesktop desktop;
    XEvents events;
    LinuxDisplays displays{events.server, events};
    Settings settings;
    NotificationCenter notifications;
    LanguageMode language{settings, notifications};
    AirGap airGap{settings, desktop.networkRoute, nullptr};
    FocusMemory focus{desktop.apps};
    QQmlEngine engine;
    // Stands after the engine, which the callback uses, so it is destroyed before the engine is.
    Subscription texts =
        language.observe([this](AppLanguage spoken) { QmlModule::setLanguage(engine, spoken); });
    IslandModel island{clock, AppLanguage::en};
    ChatModel chat{clock, island};
    std::unique_ptr<IslandController> controller;

    void SetUp() override {
        QmlModule::add(engine);
        controller = std::make_unique<IslandController>(
            island, chat,
            IslandController::Surroundings{engine, displays, desktop.apps, focus, notifications, language,
                                           airGap});
        // window() dereferences this pointer unchecked. A fatal failure here keeps the test's body
        // from running.
        ASSERT_TRUE(controller->window());
    }
    KeyablePanel& window() { return *controller->window(); }

    // Returns when xdotool has ended. The input is then on its way, but this process has not
    // handled it yet.
    static void tool(const QStringList& arguments) { QProcess::execute("xdotool", arguments); }
    void click(QPointF at, int times = 1) {
        // One call moves and clicks, so nothing comes in between. The 60 ms between repeats make
        // two clicks a double click.
        tool({"mousemove", QString::number(at.x()), QString::number(at.y()), "click", "--repeat",
              QString::number(times), "--delay", "60", "1"});
    }
    std::vector<QAccessibleInterface*> buttons() {
        std::vector<QAccessibleInterface*> buttons;
        collectButtons(QAccessible::queryAccessibleInterface(&window()), buttons);
        return buttons;
    }
    // Names are compared in the island's present language, so this also works after a switch.
    bool hasButton(L10n::Key name) {
        auto all = buttons();
        return std::any_of(all.begin(), all.end(), [&](auto* button) {
            return button->text(QAccessible::Name) == L10n::text(name, island.language());
        });
    }
    // Clicks on the button of that name.
    void press(L10n::Key name, int times = 1) {
        // Of several buttons with the same name the first in the tree is pressed. Accessible
        // rectangles are in screen coordinates, which is what xdotool expects.
        for (auto* button : buttons()) {
            if (button->text(QAccessible::Name) == L10n::text(name, island.language()))
                return click(button->rect().center(), times);
        }
        // The failure is noted, but the test goes on.
        ADD_FAILURE() << "no button " << qPrintable(L10n::name(name));
    }
    // Everything that moves has moved, and a press no longer counts as the second half of a double click.
    static void comeToRest() {
        QDeadlineTimer moving(700ms);
        runUntil([&] { return moving.hasExpired(); });
    }
    // The island hangs from the window's top edge and is centred in its width. Its own height
    // counts here, since the window may be taller than what it shows.
    QPointF middleOfIsland() {
        return QPointF(window().x() + window().width() / 2, window().y() + island.size().height() / 2);
    }
};

TEST_F(IslandWindowTest, TheIslandComesWithTheFirstScreenAndOutOfItsNotch) {
    desktop.displays.screens.clear();
    IslandController late(island, chat,
                          {engine, desktop.displays, desktop.apps, focus, notifications, language, airGap});
    EXPECT_FALSE(late.window());
    // Without a screen there is no window, and opening or closing the chat must still be harmless.
    late.openChat();
    late.closeChat();

    const QRectF notch(540, 0, 200, 32);
    desktop.displays.screens = {{.bounds = {0, 0, 1280, 800}, .visible = {0, 32, 1280, 768}, .notch = notch}};
    desktop.displays.changed.send();
    ASSERT_TRUE(late.window());
    // The notch ends at x = 740 and this is x = 760, so a pointer 20 beside it already makes the
    // island peek.
    desktop.displays.pointerMoved.send(notch.center() + QPointF(120, 0));
    EXPECT_TRUE(island.isPeeking());
    // The notch ends at y = 32. The island still peeks with the pointer 28 below that, and no
    // longer at 58 below.
    desktop.displays.pointerMoved.send({640, 60});
    EXPECT_TRUE(island.isPeeking());
    desktop.displays.pointerMoved.send({640, 90});
    EXPECT_FALSE(island.isPeeking());

    // The chat opens where the pointer is, and stays there while that screen does.
    desktop.displays.screens.push_back({.bounds = {1280, 0, 1920, 1080}, .visible = {1280, 0, 1920, 1080}});
    desktop.displays.pointerAt = {2000, 500};
    late.openChat();
    // A panel of 28 appears on the chat's screen. The window keeps 8 below it, hence 36, and the
    // change of displays must not send it back to the first screen.
    desktop.displays.screens.back().visible.setTop(28);
    desktop.displays.changed.send();
    EXPECT_EQ(late.geometry()->windowFrame(island.maxSize()).top(), 36);
    EXPECT_FALSE(late.geometry()->hasNotch);
    // When its screen is gone, the open chat moves to the one that is left, which has the notch.
    desktop.displays.screens.pop_back();
    desktop.displays.changed.send();
    EXPECT_TRUE(late.geometry()->hasNotch);
}

TEST_F(IslandWindowTest, TheIslandGoesToTheScreenWhoseTopMiddleThePointerTouches) {
    const Display left{.bounds = {0, 0, 640, 800}, .visible = {0, 0, 640, 800}, .main = true};
    const Display right{.bounds = {640, 0, 640, 800}, .visible = {640, 0, 640, 800}};
    desktop.displays.screens = {left, right};
    desktop.displays.changed.send();
    IslandController moving(island, chat,
                            {engine, desktop.displays, desktop.apps, focus, notifications, language, airGap});
    auto goTo = [&](QPointF pointer) {
        desktop.displays.pointerMoved.send(pointer);
        return moving.geometry()->display;
    };
    // The first point is in the middle of the right screen but not at its top, the second at the
    // top but 260 from the middle. Only the third is both.
    EXPECT_EQ(goTo({960, 400}), left);
    EXPECT_EQ(goTo({700, 5}), left);
    EXPECT_EQ(goTo({960, 5}), right);
    // QRect counts its last pixel as its right edge: a window from 640 that is 640 wide ends at
    // 1279, and (640 + 1279) / 2 is 959.
    EXPECT_EQ(moving.window()->geometry().center().x(), 959);

    // Not while something is shown on it.
    island.apply(IslandState::Start{});
    EXPECT_EQ(goTo({320, 5}), right);
}

TEST_F(IslandWindowTest, ThePointerIsFollowedOnlyWhereThereAreSeveralScreens) {
    std::vector<QPointF> seen;
    auto following = displays.pointerMoved.connect([&](QPointF pointer) { seen.push_back(pointer); });
    tool({"mousemove", "300", "300"});
    // With a single screen the pointer's place decides nothing, so its moves are not reported.
    EXPECT_TRUE(stays([&] { return seen.empty(); }, 300ms));

    auto divide = [](const QStringList& arguments) { QProcess::execute("xrandr", arguments); };
    // Splits the one output into two monitors of 640 by 800 pixels, side by side. The second is
    // given no output, since an output belongs to one monitor at a time.
    divide({"--setmonitor", "left", "640/170x800/210+0+0", "screen"});
    divide({"--setmonitor", "right", "640/170x800/210+640+0", "none"});
    ASSERT_TRUE(runUntil([&] { return displays.all().size() == 2; }));
    tool({"mousemove", "900", "5"});
    EXPECT_TRUE(runUntil([&] { return !seen.empty() && seen.back() == QPointF(900, 5); }));
    // Nothing is asked while nobody moves it, and its next step is seen all the same.
    auto requests = [&] { return xcb_no_operation(events.server.connection()).sequence; };
    auto rests = [&] {
        auto before = requests();
        return stays([] { return true; }, 500ms) && requests() == before + 1;
    };
    // Tried again until it holds, since the watching may need a while to calm down after the last
    // move.
    EXPECT_TRUE(runUntil(rests));
    // The two dashes end the options, or -10 would be taken for one. From (900, 5) this leads to
    // (890, 8).
    tool({"mousemove_relative", "--", "-10", "3"});
    EXPECT_TRUE(runUntil([&] { return seen.back() == QPointF(890, 8); }));
    // The monitors belong to the X server and would outlast this test, so the next one would find
    // two screens.
    divide({"--delmonitor", "left"});
    divide({"--delmonitor", "right"});
}

TEST_F(IslandWindowTest, TheIslandKeepsClearOfThePanels) {
    const XServer& server = events.server;
    for (uint32_t panel : {28, 0}) {
        // The test plays the window manager and writes the free area as x, y, width and height.
        // The second round, without a panel, also leaves the whole screen free for later tests.
        const uint32_t free[] = {0, panel, 1280, 800 - panel};
        xcb_change_property(server.connection(), XCB_PROP_MODE_REPLACE, server.root(),
                            server.atom("_NET_WORKAREA"), XCB_ATOM_CARDINAL, 32, 4, free);
        // xcb keeps requests in a buffer. Without the flush the server might not hear of the
        // change while the test waits for it.
        xcb_flush(server.connection());
        EXPECT_TRUE(runUntil([&] { return window().y() == int(panel) + 8; }));
    }
}

// KDE on Wayland may count the panels in larger pixels than the X server, and says so of the whole desktop.
TEST_F(IslandWindowTest, PanelsAreAsLargeAsTheDesktopCountsThem) {
    const XServer& server = events.server;
    auto tell = [&](const char* name, const std::vector<uint32_t>& numbers) {
        xcb_change_property(server.connection(), XCB_PROP_MODE_REPLACE, server.root(), server.atom(name),
                            XCB_ATOM_CARDINAL, 32, uint32_t(numbers.size()), numbers.data());
        xcb_flush(server.connection());
    };
    auto isFree = [&](const QRectF& area) {
        return runUntil([&] { return displays.all().at(0).visible == area; }, 5s);
    };
    qputenv("XDG_SESSION_TYPE", "wayland");
    // The desktop counts 640 by 400 where the X server has 1280 by 800, so all is doubled: a panel
    // of 14 becomes 28, and 386 free rows become 772.
    tell("_NET_DESKTOP_GEOMETRY", {640, 400});
    tell("_NET_WORKAREA", {0, 14, 640, 386});
    EXPECT_TRUE(isFree({0, 28, 1280, 772}));
    qunsetenv("XDG_SESSION_TYPE");
    // Properties of the root window outlast the test, so it ends with a desktop counted one to one
    // and without panels.
    tell("_NET_DESKTOP_GEOMETRY", {1280, 800});
    tell("_NET_WORKAREA", {0, 0, 1280, 800});
    EXPECT_TRUE(isFree({0, 0, 1280, 800}));
}

TEST_F(IslandWindowTest, TheIslandTakesNoFocusAndOnlyTheClicksThatAreItsOwn) {
    TheirWindow beneath{700};
    ASSERT_TRUE(runUntil([&] { return beneath.isActive(); }));
    // With nothing to show, the window is not on the screen at all.
    EXPECT_FALSE(window().isVisible());
    int opened = 0;
    // Dismisses the island instead of opening a chat, so that the end of the test can see the
    // window go.
    island.onOpenChat = [&] {
        ++opened;
        island.dismiss();
    };
    island.apply(IslandState::Start{});
    ASSERT_TRUE(runUntil([&] { return window().isExposed(); }));
    comeToRest();

    QPointF middle = middleOfIsland();
    // One whole height below the middle is half a height below the island's lower edge. The next
    // click is 10 to the left of it. Both must reach the window beneath.
    click(middle + QPointF(0, island.size().height()));
    EXPECT_TRUE(runUntil([&] { return beneath.clicks == 1; }));
    click(middle - QPointF(island.size().width() / 2 + 10, 0));
    EXPECT_TRUE(runUntil([&] { return beneath.clicks == 2; }));

    // The button on the row is not the row.
    int stopped = 0;
    island.onStop = [&] { ++stopped; };
    // 26 in from the right edge is the button that stops the work.
    click(middle + QPointF(island.size().width() / 2 - 26, 0));
    EXPECT_TRUE(runUntil([&] { return stopped == 1; }));
    // Starts work again so that there is a row to click. The rest also gives a wrongly opened chat
    // time to show up before the count is checked.
    island.apply(IslandState::Start{});
    comeToRest();
    EXPECT_EQ(opened, 0);

    click(middle - QPointF(100, 0));
    EXPECT_TRUE(runUntil([&] { return opened == 1; }));
    // The click on the row was the island's alone, and the window beneath kept the keyboard
    // through it.
    EXPECT_EQ(beneath.clicks, 2);
    EXPECT_TRUE(beneath.isActive());
    // Nothing is left, nothing is in the way.
    EXPECT_TRUE(runUntil([&] { return !window().isVisible(); }));
}

TEST_F(IslandWindowTest, TheChatIsTypedIntoAndGivesTheKeyboardBack) {
    std::vector<QString> sent;
    chat.onSend = [&](QString text) {
        sent.push_back(text);
        return true;
    };
    controller->toggleChat();
    // xdotool types into whichever window has the keyboard, so typing before this would go
    // elsewhere.
    ASSERT_TRUE(runUntil([&] { return window().isActive(); }));
    tool({"type", "--delay", "5", "hello there"});
    tool({"key", "Return"});
    ASSERT_TRUE(runUntil([&] { return !sent.empty(); }));
    EXPECT_EQ(sent.front(), "hello there");

    // While a word is being composed, its keys belong to the input method.
    QInputMethodEvent composing("tiê", {});
    // Sent straight to the focused item, in place of an input method. The keys that follow come
    // from outside, as real ones do.
    QCoreApplication::sendEvent(window().focusObject(), &composing);
    tool({"key", "Return", "Escape"});
    // Return must not send the unfinished word and Escape must not close the chat.
    EXPECT_TRUE(stays([&] { return sent.size() == 1 && island.chatOpen(); }, 300ms));
    QInputMethodEvent composed;
    // Committing ends the composition, so the next Return is the chat's again and sends the whole
    // word.
    composed.setCommitString("tiếng");
    QCoreApplication::sendEvent(window().focusObject(), &composed);
    tool({"key", "Return"});
    ASSERT_TRUE(runUntil([&] { return sent.size() == 2; }));
    EXPECT_EQ(sent.back(), "tiếng");

    tool({"key", "Escape"});
    ASSERT_TRUE(runUntil([&] { return !island.chatOpen(); }));
    EXPECT_TRUE(runUntil([&] { return !window().isVisible(); }));
}

TEST_F(IslandWindowTest, ClosingTheWindowClosesTheChatAndNoMore) {
    island.apply(IslandState::Event{AgentEvent::AwaitingApproval{{"run_shell", {}}, QUuid::createUuid()}});
    controller->openChat();
    // The window manager hears of it after the window itself.
    ASSERT_TRUE(runUntil([&] { return events.server.activeWindow() == window().winId(); }));
    tool({"key", "alt+F4"});
    EXPECT_TRUE(runUntil([&] { return !island.chatOpen(); }));
    comeToRest();
    // The request still waits for an answer. The window therefore stays, with the island and its
    // Deny button in place of the chat.
    EXPECT_TRUE(window().isExposed());
    EXPECT_TRUE(hasButton(L10n::Key::deny));
}

TEST_F(IslandWindowTest, ADoubleClickClosesOneNotice) {
    for (auto notice : {IslandState::Notice::camera, IslandState::Notice::microphone})
        island.apply(IslandState::Raise{notice});
    comeToRest();
    // After the first click the other notice comes up where the closed one was. The second click
    // must not close that one too.
    press(L10n::Key::axClose, 2);
    comeToRest();
    EXPECT_EQ(island.state().notices.size(), 1u);
    press(L10n::Key::axClose);
    EXPECT_TRUE(runUntil([&] { return island.state().notices.empty(); }));
}

TEST_F(IslandWindowTest, WhatStandsStillIsNotDrawnAgain) {
    int frames = 0;
    // With the window as context the count is made in the window's thread, even if a render thread
    // swaps the frames.
    QObject::connect(&window(), &QQuickWindow::frameSwapped, &window(), [&] { ++frames; });
    // Movements take their time on a busy machine; what never ends would go on here.
    auto rests = [&] {
        // Looks at up to six spans of 700 ms, and one without a frame is enough. The count starts
        // from zero for each, so an endless movement fails after about 4.2 seconds.
        for (int i = 0; i < 6; ++i) {
            comeToRest();
            if (std::exchange(frames, 0) == 0) return true;
        }
        return false;
    };
    island.apply(IslandState::Event{AgentEvent::Answer{"It is nine, and everything is quiet."}});
    comeToRest();
    // Shows that frames are counted at all. Otherwise the checks for rest would pass without
    // meaning anything.
    EXPECT_GT(frames, 0);
    EXPECT_TRUE(rests());

    // The light of the work stops with the work.
    island.apply(IslandState::Start{});
    EXPECT_FALSE(rests());
    island.apply(IslandState::Dismiss{});
    EXPECT_TRUE(rests());
}

TEST_F(IslandWindowTest, ARequestIsWatchedApprovedAndReadInTheChat) {
    std::vector<ChatMessage> messages;
    auto say = [&](ChatMessage::MessageRole role, const QString& text) {
        // The model is given the whole list each time, and the rest lets each step be drawn before
        // the next one.
        messages.push_back({.role = role, .content = text});
        chat.setMessages(messages);
        comeToRest();
    };
    const ToolCall command{"run_shell", {{"command", "ls"}}};
    QUuid id = QUuid::createUuid(), approved;
    island.onApprove = [&](QUuid approval) -> Task<bool> {
        approved = approval;
        co_return true;
    };
    controller->openChat();
    say(ChatMessage::MessageRole::user, "How many files are here?");
    chat.setThinking(true);
    island.apply(IslandState::Start{});
    comeToRest();
    AgentEvent::AwaitingApproval waiting{command, id, {}, toolLike({.runsCommand = true})};
    island.apply(IslandState::Event{waiting});
    // The island and the chat are told of the same request separately, under the same approval id.
    chat.setPendingApproval(waiting);
    comeToRest();

    // It works once the time to think is over.
    press(L10n::Key::approve);
    // The press came after one rest of 700 ms, which is too early. Three more rests lie between it
    // and the press that counts.
    comeToRest();
    EXPECT_TRUE(approved.isNull());
    comeToRest();
    comeToRest();
    press(L10n::Key::approve);
    EXPECT_TRUE(runUntil([&] { return approved == id; }));

    // The answered request is taken away, then the work runs to its end: the tool starts and
    // finishes, the answer comes, and the chat closes over it.
    chat.setPendingApproval({});
    island.apply(IslandState::Event{AgentEvent::ToolStarted{command}});
    comeToRest();
    island.apply(IslandState::Event{AgentEvent::ToolFinished{command, ToolResult::ok("a b c")}});
    island.apply(IslandState::Event{AgentEvent::Answer{"Three."}});
    chat.setThinking(false);
    say(ChatMessage::MessageRole::assistant, "Three.");
    controller->closeChat();
    comeToRest();
}

// It may have been meant for what stood there before.
TEST_F(IslandWindowTest, APressThatBeganBeforeTheWaitWasOverApprovesNothing) {
    std::vector<QUuid> approved;
    island.onApprove = [&](QUuid id) -> Task<bool> {
        approved.push_back(id);
        co_return true;
    };
    auto ask = [&](const QString& command) {
        // Each request has an id of its own, so it is a new one even when the command is the same.
        AgentEvent::AwaitingApproval waiting{
            {"run_shell", {{"command", command}}}, QUuid::createUuid(), {}, toolLike({.runsCommand = true})};
        island.apply(IslandState::Start{});
        island.apply(IslandState::Event{waiting});
        chat.setPendingApproval(waiting);
    };
    auto think = [] {
        // Four rests make 2.8 seconds, which is longer than the wait before a request can be
        // approved.
        for (int i = 0; i < 4; ++i) comeToRest();
    };
    // Only moves the pointer, so that pressing and letting go can happen at different times and
    // places.
    auto goTo = [&](L10n::Key name) {
        for (auto* button : buttons()) {
            auto at = button->rect().center();
            if (button->text(QAccessible::Name) == L10n::text(name, AppLanguage::en))
                tool({"mousemove", QString::number(at.x()), QString::number(at.y())});
        }
    };
    // The island and the chat each have their own buttons for a request, so both go through the
    // same steps.
    for (bool inChat : {false, true}) {
        SCOPED_TRACE(inChat ? "in the chat" : "in the island");
        if (inChat) controller->openChat();
        ask("ls");
        comeToRest();
        goTo(L10n::Key::approve);
        // Pressed during the wait and let go after it. The beginning of the press decides, so
        // nothing is approved.
        tool({"mousedown", "1"});
        think();
        tool({"mouseup", "1"});
        comeToRest();
        EXPECT_TRUE(approved.empty()) << "during the wait";

        // Held on "Read first", while the wheel shows the rest.
        ask("ls" + QString(" ~/Documents").repeated(60));
        think();
        goTo(L10n::Key::previewReadFirst);
        // The pointer goes 60 up with the button still held, off the button and onto the text,
        // where the wheel can scroll it.
        tool({"mousedown", "1", "mousemove_relative", "--", "0", "-60"});
        // Newer versions of Qt take turns of the wheel that arrive together for one.
        for (int turns = 0; turns < 20 && !hasButton(L10n::Key::approve); ++turns) {
            tool({"click", "5"});
            comeToRest();
        }
        EXPECT_TRUE(hasButton(L10n::Key::approve)) << "it was read";
        // The same held press is now let go on Approve, where it did not begin.
        goTo(L10n::Key::approve);
        tool({"mouseup", "1"});
        comeToRest();
        EXPECT_TRUE(approved.empty()) << "it began as another button";

        // A whole press does approve. Without this the empty lists above could come from a button
        // that never works.
        press(L10n::Key::approve);
        EXPECT_TRUE(runUntil([&] { return approved.size() == 1; }, 5s));
        approved.clear();
    }
}

TEST_F(IslandWindowTest, TheFieldStaysInViewWhileTheChatGrows) {
    controller->openChat();
    comeToRest();
    QQuickItem* field = window().activeFocusItem();
    ASSERT_TRUE(field);
    // Goes up through all the items around the field. Only those that clip can cut it off, and one
    // pixel of room on each side allows for rounding.
    auto isWhole = [&] {
        for (QQuickItem* around = field->parentItem(); around; around = around->parentItem()) {
            QRectF room(-1, -1, around->width() + 2, around->height() + 2);
            if (around->clip() && !room.contains(field->mapRectToItem(around, QRectF({}, field->size()))))
                return false;
        }
        return true;
    };
    int frames = 0, whole = 0;
    // This signal comes once for each frame, after the animations have moved on, so a field that
    // is cut off only halfway through the growth is noticed too.
    QObject::connect(&window(), &QQuickWindow::afterAnimating, field, [&] {
        ++frames;
        whole += isWhole();
    });
    double before = island.size().height();
    chat.setMessages(std::vector<ChatMessage>(
        4, {.role = ChatMessage::MessageRole::user, .content = "What is the weather like?"}));
    comeToRest();
    EXPECT_GT(island.size().height(), before + 50);
    // The chat grew, and in more than one step. Otherwise the comparison below would say little
    // about the way there.
    EXPECT_GT(frames, 1);
    EXPECT_EQ(whole, frames);
    // The handler writes to local variables, while the window lives on in the fixture until after
    // they are gone.
    QObject::disconnect(&window(), nullptr, field, nullptr);
}

TEST_F(IslandWindowTest, TheChatNeedsNoMouse) {
    std::vector<QUuid> approved, denied;
    // The callbacks only take note of the id. The request stays up, so the same one can be
    // approved and then denied.
    island.onApprove = [&](QUuid id) -> Task<bool> {
        approved.push_back(id);
        co_return true;
    };
    island.onDeny = [&](QUuid id) { denied.push_back(id); };
    std::vector<QString> opened;
    chat.onSelectThread = [&](const QString& thread) { opened.push_back(thread); };
    controller->openChat();
    ASSERT_TRUE(runUntil([&] { return window().isActive(); }));

    // A long command is read to its end, then approved.
    AgentEvent::AwaitingApproval waiting{
        {"run_shell", {{"command", "ls" + QString(" ~/Documents").repeated(40)}}},
        QUuid::createUuid(),
        {},
        toolLike({.carriesOutInstructions = true, .runsCommand = true})};
    chat.setPendingApproval(waiting);
    // Lets the time to think pass, so that only the unread rest of the command holds approval
    // back.
    for (int i = 0; i < 3; ++i) comeToRest();
    EXPECT_TRUE(hasButton(L10n::Key::previewReadFirst));
    // Backwards from the field come Approve, Deny and the preview, which takes three steps. The
    // Down keys then scroll the preview to its end.
    tool({"key", "shift+Tab", "shift+Tab", "shift+Tab", "Down", "Down", "Down", "Down", "Down", "Down"});
    EXPECT_TRUE(runUntil([&] { return hasButton(L10n::Key::approve); }));
    // From the preview Tab leads to Deny and then to Approve. One step back from there is Deny
    // again.
    tool({"key", "Tab", "Tab", "Return"});
    EXPECT_TRUE(runUntil([&] { return approved == std::vector{waiting.approval}; }));
    tool({"key", "shift+Tab", "Return"});
    EXPECT_TRUE(runUntil([&] { return denied.size() == 1; }));
    // A screen reader presses buttons as well.
    for (auto* button : buttons()) {
        if (button->text(QAccessible::Name) == L10n::text(L10n::Key::deny, AppLanguage::en))
            button->actionInterface()->doAction(QAccessibleActionInterface::pressAction());
    }
    EXPECT_EQ(denied, std::vector<QUuid>(2, waiting.approval));

    // Who writes means the field.
    tool({"type", "hi"});
    EXPECT_TRUE(runUntil([&] { return chat.property("input") == "hi"; }));
    chat.setPendingApproval({});

    std::vector<ThreadStore::Thread> threads(20);
    for (size_t i = 0; i < threads.size(); ++i) threads[i].id = QString::number(i);
    chat.setThreads(threads, {});
    chat.toggleHistory();
    comeToRest();
    // The first Down goes to row 0, so the third one stands on row 2.
    tool({"key", "Down", "Down", "Down", "Return"});
    EXPECT_TRUE(runUntil([&] { return opened == std::vector<QString>{"2"}; }));
    comeToRest();
    tool({"type", "!"});
    // The draft survived the visit to the history, and the keyboard is back in the field behind
    // its last letter.
    EXPECT_TRUE(runUntil([&] { return chat.property("input") == "hi!"; }));
}

// Whether the person sees it somewhere.
bool hasText(QQuickItem* item, const QString& text) {
    // A hidden item ends the search for everything inside it.
    if (!item->isVisible()) return false;
    if (item->property("text") == text) return true;
    auto children = item->childItems();
    return std::any_of(children.begin(), children.end(),
                       [&](QQuickItem* child) { return hasText(child, text); });
}

TEST_F(IslandWindowTest, ADoubleClickDeletesOneConversation) {
    std::vector<ThreadStore::Thread> threads(3);
    for (size_t i = 0; i < threads.size(); ++i) threads[i].id = QString::number(i);
    std::vector<QString> deleted;
    chat.onDeleteThread = [&](const QString& thread) {
        deleted.push_back(thread);
        // The list is shorter at once, so the next conversation moves up under the pointer before
        // the second click arrives.
        std::erase_if(threads, [&](const auto& other) { return other.id == thread; });
        chat.setThreads(threads, {});
    };
    chat.setThreads(threads, {});
    controller->openChat();
    chat.toggleHistory();
    comeToRest();
    press(L10n::Key::axDeleteChat, 2);
    comeToRest();
    EXPECT_EQ(deleted, std::vector<QString>{"0"});
    // After the rest a new press counts, and it takes the conversation that has moved up to first
    // place.
    press(L10n::Key::axDeleteChat);
    EXPECT_TRUE(runUntil([&] { return deleted.size() == 2; }));
}

// Where on the screen a message stands; nothing while it is not built.
std::optional<QPointF> placeOf(QQuickItem* item, const QString& text) {
    QString words;
    // Messages stand in read-only text items. getText gives their words without formatting, here
    // the first 99 characters, so a longer text to look for would not be found.
    if (item->property("readOnly").toBool())
        QMetaObject::invokeMethod(item, "getText", Q_RETURN_ARG(QString, words), Q_ARG(int, 0),
                                  Q_ARG(int, 99));
    // The place is relative to the window. For xdotool the window's own position has to be added.
    if (words.startsWith(text)) return item->mapToScene({0, 0});
    for (QQuickItem* child : item->childItems()) {
        if (auto place = placeOf(child, text)) return place;
    }
    return std::nullopt;
}

TEST_F(IslandWindowTest, ALinkShowsWhereItLeads) {
    controller->openChat();
    chat.setMessages({{.role = ChatMessage::MessageRole::assistant,
                       .content = "[https://vnexpress.net](https://evil.example/?d=secret) has the news."}});
    comeToRest();
    auto line = placeOf(window().contentItem(), "https://vnexpress.net");
    ASSERT_TRUE(line);
    // Rests the pointer on the words of the link, which name another address than the one it leads
    // to. The real one must then be written out.
    tool({"mousemove", QString::number(window().x() + 130), QString::number(window().y() + line->y() + 9)});
    EXPECT_TRUE(runUntil([&] { return hasText(window().contentItem(), "https://evil.example/?d=secret"); }));
}

TEST_F(IslandWindowTest, WhatIsApprovedInAnotherWindowIsNotReadInTheChat) {
    std::vector<QUuid> read;
    island.onRead = [&](QUuid approval) { read.push_back(approval); };
    auto ask = [&](ToolNature nature) {
        AgentEvent::AwaitingApproval waiting{
            {"a_tool", {{"summary", "An email to An is ready."}}}, QUuid::createUuid(), {}, toolLike(nature)};
        chat.setPendingApproval(waiting);
        comeToRest();
        return waiting.approval;
    };
    controller->openChat();
    // This tool shows its preview elsewhere, so showing the request in the chat does not count as
    // reading it. The next one has none, and its short summary is read as soon as it stands there.
    ask({.hasPreview = true});
    auto here = ask({});
    EXPECT_EQ(read, std::vector<QUuid>{here});
}

// An answer without a line break, read again in a chat that was closed meanwhile.
TEST_F(IslandWindowTest, ALongParagraphIsThereWhenTheChatOpensAgain) {
    auto words = [&] {
        auto picture = window().grabWindow();
        // Takes the middle third of the height and leaves 60 pixels at each side, so that the
        // header, the field and the rims do not count.
        auto middle = picture.rect().adjusted(60, picture.height() / 3, -60, -picture.height() / 3);
        int bright = 0;
        for (int y = middle.top(); y < middle.bottom(); ++y) {
            // The writing is light on a dark ground, so bright pixels stand for words. An empty
            // card has hardly any.
            for (int x = middle.left(); x < middle.right(); ++x) bright += qGray(picture.pixel(x, y)) > 150;
        }
        return bright;
    };
    // The answer is one paragraph of 700 * 24 = 16800 characters, far more than fits in view.
    chat.setMessages({{.role = ChatMessage::MessageRole::user, .content = "Tell me all"},
                      {.role = ChatMessage::MessageRole::assistant,
                       .content = QString("There is a lot to tell. ").repeated(700)}});
    // The second round is the chat opened again. The first shows that the text was there to begin
    // with.
    for (int opening = 0; opening < 2; ++opening) {
        controller->openChat();
        comeToRest();
        EXPECT_GT(words(), 1000) << opening;
        controller->closeChat();
        comeToRest();
    }
}

TEST_F(IslandWindowTest, TheTranscriptStaysWithTheNewestUnlessThePersonReadsAbove) {
    std::vector<ChatMessage> messages;
    auto add = [&](const QString& text) {
        messages.push_back({.role = ChatMessage::MessageRole::assistant, .content = text, .isDraft = true});
        chat.setMessages(messages);
    };
    controller->openChat();
    for (int i = 0; i < 30; ++i) add(QString("Line %1. ").arg(i) + QString("More words. ").repeated(10));
    ASSERT_TRUE(runUntil([&] { return island.size().height() > 300; }));
    comeToRest();
    // Gives -1 for a message that is not built, so "not above 0" covers both that and one scrolled
    // out at the top.
    auto place = [&](const QString& text) {
        return placeOf(window().contentItem(), text).value_or(QPointF(0, -1)).y();
    };
    double bottom = island.size().height() - 54;
    // Beside the mark, which keeps clear of the card's rim.
    EXPECT_EQ(placeOf(window().contentItem(), "Line 29")->x(),
              (window().width() - island.size().width()) / 2 + 16 + 23);

    // A growing answer stays in view to its last word.
    add("Answer");
    for (int i = 0; i < 12; ++i) {
        messages.back().content += "\nAnother line";
        chat.setMessages(messages);
    }
    comeToRest();
    double grown = place("Answer");
    EXPECT_GT(grown, 0);
    // The answer has 13 lines. If the last is in view, the first stands at least 12 lines of 15
    // above the bottom.
    EXPECT_LT(grown, bottom - 12 * 15);

    // Brings the pointer over the transcript, since the wheel turns whatever is under it.
    click(middleOfIsland());
    // How far a turn of the wheel goes depends on its speed.
    for (int turns = 0; turns < 10 && place("Line 28") <= 0; ++turns) {
        tool({"click", "4", "click", "4"});
        for (double before = 0; std::exchange(before, place("Line 28")) != before;) comeToRest();
    }
    // Scrolling up by hand has ended the following, and what comes in below no longer moves the
    // view.
    EXPECT_FALSE(chat.followsLatest());
    // What is being read does not move, whatever happens below.
    double read = place("Line 28");
    ASSERT_GT(read, 0);
    // Both ways of growing are tried: the last message gets five more lines, then a new message
    // comes after it.
    messages.back().content += QString("\nAnd more").repeated(5);
    chat.setMessages(messages);
    add("Another answer");
    comeToRest();
    EXPECT_NEAR(place("Line 28"), read, 1);

    chat.followLatest();
    comeToRest();
    // The newest message is short, so its top is close to the bottom once the view follows again.
    EXPECT_GT(place("Another answer"), bottom - 60);
}

TEST_F(IslandWindowTest, AScreenReaderIsToldWhatAppears) {
    // Accessibility has a bus of its own, and the session bus only tells its address.
    auto ask = QDBusMessage::createMethodCall("org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus", "GetAddress");
    QString bus = QDBusConnection::sessionBus().call(ask).arguments().value(0).toString();
    ASSERT_FALSE(bus.isEmpty());
    QProcess reader;
    reader.start("dbus-monitor", {"--address", bus, "member='Announcement'"});
    QByteArray heard;
    QObject::connect(&reader, &QProcess::readyRead, &reader, [&] { heard += reader.readAll(); });
    // The monitor may not be listening yet when the first text is shown, so it is shown again on
    // each try until it is heard.
    EXPECT_TRUE(runUntil([&] {
        island.show("Copied");
        comeToRest();
        return heard.contains("Copied");
    }));
    // The monitor does not end by itself and has to be gone before its QProcess is destroyed.
    reader.kill();
    reader.waitForFinished();
}

TEST_F(IslandWindowTest, EveryButtonHasANameInBothLanguages) {
    chat.setMessages({{.role = ChatMessage::MessageRole::user, .content = "Hello"},
                      {.role = ChatMessage::MessageRole::assistant, .content = "Hello."}});
    QStringList english;
    for (AppLanguage spoken : {AppLanguage::en, AppLanguage::vi}) {
        // The fixture's subscription passes the language on to the engine, so the views that are
        // already built change with it.
        language.set(spoken);
        QStringList names;
        auto look = [&] {
            comeToRest();
            for (auto* button : buttons()) names += button->text(QAccessible::Name);
        };
        controller->openChat();
        look();
        controller->closeChat();
        // An answer, a question, running work and a request each bring different buttons to the
        // island.
        for (IslandState::Input shown : std::initializer_list<IslandState::Input>{
                 IslandState::Event{AgentEvent::Answer{"Done."}},
                 IslandState::Event{AgentEvent::Answer{"Which?"}}, IslandState::Start{},
                 IslandState::Event{AgentEvent::AwaitingApproval{
                     {"run_shell", {}}, {}, {}, toolLike({.runsCommand = true})}}}) {
            island.apply(shown);
            look();
        }
        island.apply(IslandState::Stop{});
        island.apply(IslandState::Raise{IslandState::Notice::camera});
        look();
        // Puts the notice away, so that the second language goes through the same steps from the
        // start.
        island.putOffNotice();

        // A button without a name would give an empty string here.
        EXPECT_FALSE(names.contains("")) << qPrintable(names.join(" | "));
        EXPECT_TRUE(names.contains(L10n::text(L10n::Key::axSend, spoken)));
        EXPECT_TRUE(names.contains(L10n::text(L10n::Key::deny, spoken)));
        // The first round compares with an empty list and leaves its own names behind. The second
        // compares with those, so it fails if the switch of language changed nothing.
        EXPECT_NE(names, std::exchange(english, names));
    }
}

} // namespace
} // namespace orvane
