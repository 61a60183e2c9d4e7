#include "desktop/SimulatedDesktop.h"
#include "platform/linux/LinuxDisplays.h"
#include "support/Await.h"
#include "ui/QmlModule.h"
#include "ui/island/IslandController.h"

#include <gtest/gtest.h>

#include <QAccessible>
#include <QProcess>
#include <QQmlEngine>
#include <QRasterWindow>

namespace orvane {
namespace {

struct IslandWindowTest : testing::Test {
    SystemClock clock;
    // The person's other apps are simulated, the screen is real.
    SimulatedDesktop desktop;
    LinuxDisplays displays;
    Settings settings;
    NotificationCenter notifications;
    LanguageMode language{settings, notifications};
    AirGap airGap{settings, desktop.networkRoute, nullptr};
    FocusMemory focus{desktop.apps};
    QQmlEngine engine;
    IslandModel island{clock, AppLanguage::en};
    ChatModel chat{clock, island};
    std::unique_ptr<IslandController> controller;

    void SetUp() override {
        QmlModule::add(engine);
        controller = std::make_unique<IslandController>(
            island, chat,
            IslandController::Surroundings{engine, displays, desktop.apps, focus, notifications, language,
                                           airGap});
        ASSERT_TRUE(controller->window());
    }
    KeyablePanel& window() { return *controller->window(); }

    static void tool(const QStringList& arguments) { QProcess::execute("xdotool", arguments); }
    void click(QPointF at) {
        tool({"mousemove", QString::number(at.x()), QString::number(at.y()), "click", "1"});
    }
    // Everything that moves has moved.
    static void comeToRest() {
        QDeadlineTimer moving(700ms);
        runUntil([&] { return moving.hasExpired(); });
    }
    QPointF middleOfIsland() {
        return QPointF(window().x() + window().width() / 2, window().y() + island.size().height() / 2);
    }
};

// A window of somebody else, which counts the clicks that reach it.
struct Beneath : QRasterWindow {
    int clicks = 0;
    Beneath() {
        setGeometry(0, 0, 1280, 700);
        show();
        requestActivate();
    }
    void mousePressEvent(QMouseEvent*) override { ++clicks; }
};

TEST_F(IslandWindowTest, TheIslandTakesNoFocusAndOnlyTheClicksThatAreItsOwn) {
    Beneath beneath;
    ASSERT_TRUE(runUntil([&] { return beneath.isActive(); }));
    EXPECT_FALSE(window().isVisible());
    int opened = 0;
    island.onOpenChat = [&] { ++opened; };
    island.apply(IslandState::Start{});
    ASSERT_TRUE(runUntil([&] { return window().isExposed(); }));
    comeToRest();

    QPointF middle = middleOfIsland();
    click(middle + QPointF(0, island.size().height()));
    EXPECT_TRUE(runUntil([&] { return beneath.clicks == 1; }));
    click(middle - QPointF(island.size().width() / 2 + 10, 0));
    EXPECT_TRUE(runUntil([&] { return beneath.clicks == 2; }));

    click(middle - QPointF(100, 0));
    EXPECT_TRUE(runUntil([&] { return opened == 1; }));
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
    ASSERT_TRUE(runUntil([&] { return window().isActive(); }));
    tool({"type", "--delay", "5", "hello there"});
    tool({"key", "Return"});
    ASSERT_TRUE(runUntil([&] { return !sent.empty(); }));
    EXPECT_EQ(sent.front(), "hello there");

    // While a word is being composed, its keys belong to the input method.
    QInputMethodEvent composing("tiê", {});
    QCoreApplication::sendEvent(window().focusObject(), &composing);
    tool({"key", "Return", "Escape"});
    comeToRest();
    EXPECT_EQ(sent.size(), 1u);
    EXPECT_TRUE(island.chatOpen());
    QInputMethodEvent composed;
    composed.setCommitString("tiếng");
    QCoreApplication::sendEvent(window().focusObject(), &composed);
    tool({"key", "Return"});
    ASSERT_TRUE(runUntil([&] { return sent.size() == 2; }));
    EXPECT_EQ(sent.back(), "tiếng");

    tool({"key", "Escape"});
    ASSERT_TRUE(runUntil([&] { return !island.chatOpen(); }));
    EXPECT_TRUE(runUntil([&] { return !window().isVisible(); }));
}

TEST_F(IslandWindowTest, WhatStandsStillIsNotDrawnAgain) {
    int frames = 0;
    QObject::connect(&window(), &QQuickWindow::frameSwapped, &window(), [&] { ++frames; });
    island.apply(IslandState::Event{AgentEvent::Answer{"It is nine, and everything is quiet."}});
    comeToRest();
    EXPECT_GT(std::exchange(frames, 0), 0);
    comeToRest();
    EXPECT_EQ(frames, 0);

    // The light of the work stops with the work.
    island.apply(IslandState::Start{});
    comeToRest();
    EXPECT_GT(frames, 5);
    island.apply(IslandState::Dismiss{});
    comeToRest();
    frames = 0;
    comeToRest();
    EXPECT_EQ(frames, 0);
}

void collectButtons(QAccessibleInterface* element, QStringList& names) {
    if (!element || element->state().invisible) return;
    if (element->role() == QAccessible::Button) names += element->text(QAccessible::Name);
    for (int i = 0; i < element->childCount(); ++i) collectButtons(element->child(i), names);
}

TEST_F(IslandWindowTest, EveryButtonHasANameInBothLanguages) {
    QAccessible::setActive(true);
    chat.setMessages({{.role = ChatMessage::MessageRole::user, .content = "Hello"},
                      {.role = ChatMessage::MessageRole::assistant, .content = "Hello."}});
    QStringList english;
    for (AppLanguage spoken : {AppLanguage::en, AppLanguage::vi}) {
        language.set(spoken);
        QStringList names;
        auto look = [&] {
            comeToRest();
            collectButtons(QAccessible::queryAccessibleInterface(&window()), names);
        };
        controller->openChat();
        look();
        controller->closeChat();
        for (IslandState::Input shown : std::initializer_list<IslandState::Input>{
                 IslandState::Event{AgentEvent::Answer{"Done."}},
                 IslandState::Event{AgentEvent::Answer{"Which?"}}, IslandState::Start{},
                 IslandState::Event{AgentEvent::AwaitingApproval{{"run_shell", {}}, {}}}}) {
            island.apply(shown);
            look();
        }
        island.apply(IslandState::Stop{});
        island.apply(IslandState::Raise{IslandState::Notice::camera});
        look();
        island.putOffNotice();

        EXPECT_GE(names.size(), 20);
        EXPECT_FALSE(names.contains("")) << qPrintable(names.join(" | "));
        EXPECT_TRUE(names.contains(L10n::text(L10n::Key::axSend, spoken)));
        EXPECT_TRUE(names.contains(L10n::text(L10n::Key::deny, spoken)));
        EXPECT_NE(names, std::exchange(english, names));
    }
}

} // namespace
} // namespace orvane
