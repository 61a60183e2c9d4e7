#include "AtTheScreen.h"
#include "app/AlarmBell.h"
#include "app/ChooserWindow.h"
#include "app/SendPreviewWindow.h"
#include "inference/ScriptedProvider.h"
#include "platform/MemorySecrets.h"
#include "platform/linux/LinuxPlatform.h"
#include "safety/OutboundDraft.h"
#include "support/TemporaryFolder.h"
#include "ui/QmlModule.h"
#include "ui/choosers/PersonChooserModel.h"

#include <QQmlEngine>

namespace orvane {
namespace {

// The windows in which the person decides, over a kernel whose one tool sends.
struct DecisionWindowsTest : AtTheScreen {
    SystemClock clock;
    TemporaryFolder folder;
    MemorySecrets keychain, secrets;
    LinuxPlatform platform{clock, keychain};
    ScriptedProvider model{clock};
    std::vector<QString> sent;
    std::optional<OrvaneCore> core;
    QQmlEngine engine;
    std::optional<IslandModel> island;
    std::optional<SendPreviewWindow> preview;

    static Task<Tool::Preparation> prepare(JsonObject arguments) {
        OutboundDraft draft{.kind = SendGuard::Kind::email,
                            .recipients = {"lan@example.com"},
                            .subject = "Lunch",
                            .body = arguments["body"].stringValue().value_or(""),
                            .app = "Thunderbird"};
        co_return Tool::Preparation::ready(draft.arguments());
    }
    static Task<ToolResult> send(std::vector<QString>& sent, JsonObject arguments) {
        sent.push_back(arguments["body"].stringValue().value_or(""));
        co_return ToolResult::ok("SENT (verified: the window closed) to lan@example.com.");
    }

    void SetUp() override {
        Tool proposeSend{
            .name = "propose_send",
            .description = "Sends.",
            .parameters = {{"body", JsonSchema::string()}},
            .tier = SecurityTier::dangerous,
            .prepare = [](JsonObject arguments, RequestScope) { return prepare(std::move(arguments)); },
            .preparedKeys = OutboundDraft::preparedKeys(),
            .approvalChannels = std::set<QString>{"thumbs-up gesture", "preview button (camera unavailable)",
                                                  "preview hold-to-confirm"},
            .run = [this](JsonObject arguments, RequestScope) { return send(sent, std::move(arguments)); },
            .nature = {.alwaysShown = true, .sends = true, .hasPreview = true}};
        OrvaneCore::Options options{.paths = OrvanePaths::below(folder.path("orvane")),
                                    .folders = PersonFolders::below(folder.path("home")),
                                    .provider = &model};
        options.kernel.toolOverrides = {proposeSend};
        core.emplace(clock, platform.ports(), secrets, std::move(options));
        QmlModule::add(engine);
        island.emplace(clock, AppLanguage::en);
        preview.emplace(*core, engine, *island);
    }
    void TearDown() override {
        EXPECT_TRUE(await(core->kernel->shutDown()));
        preview.reset();
    }

    void ask(const QString& body) {
        model.add(
            {.text = R"({"task":"","needs":["letter"]})", .when = "say, as JSON, what the request needs"});
        model.add({.text = callOf("propose_send", {{"body", body}})});
        model.add({.text = answerOf("Done."), .always = true});
        ASSERT_TRUE(runUntil([&] { return !core->kernel->isBusy(); }));
        ASSERT_TRUE(core->kernel->ask("write to lan@example.com: " + body, RequestChannel::typed));
    }
    void hold(const QString& name, std::chrono::milliseconds howLong) {
        point(name);
        tool({"mousedown", "1"});
        runUntil([] { return false; }, howLong);
        tool({"mouseup", "1"});
    }
    bool isGone(const QString& name) {
        return runUntil([&] { return !button(name); });
    }
};

TEST_F(DecisionWindowsTest, ALetterGoesOutOnceItsButtonWasHeld) {
    bool watches = false;
    preview->onNeedsCamera = [&](bool needed) { return watches = needed; };
    ask("I am late");
    ASSERT_TRUE(sees("I am late"));
    EXPECT_TRUE(sees("lan@example.com"));
    EXPECT_TRUE(watches);
    click("Hold to confirm");
    hold("Hold to confirm", 400ms);
    settle();
    EXPECT_TRUE(sent.empty()) << "nobody held it for long enough";
    hold("Hold to confirm", 1300ms);
    EXPECT_TRUE(runUntil([&] { return !sent.empty(); }));
    EXPECT_TRUE(isGone("Cancel"));
    EXPECT_FALSE(watches);

    ask("Never mind");
    ASSERT_TRUE(sees("Never mind"));
    click("Cancel");
    EXPECT_TRUE(isGone("Cancel"));

    ask("A thumb is enough");
    ASSERT_TRUE(sees("A thumb is enough"));
    preview->thumbsUp();
    EXPECT_TRUE(button("Cancel")) << "too soon";
    ASSERT_TRUE(runUntil([&] { return button("Hold to confirm") != nullptr; }));
    preview->thumbsUp();
    EXPECT_TRUE(isGone("Cancel"));
    EXPECT_TRUE(runUntil([&] { return !core->kernel->isBusy(); }));
    EXPECT_EQ(sent, (std::vector<QString>{"I am late", "A thumb is enough"}));
}

TEST_F(DecisionWindowsTest, WithoutACameraAClickConfirmsAndEscapeCancels) {
    ask("First");
    ASSERT_TRUE(sees("First"));
    EXPECT_FALSE(button("Confirm")) << "nobody has read it yet";
    click("Confirm");
    EXPECT_TRUE(runUntil([&] { return sent.size() == 1; }));

    ask("Second");
    ASSERT_TRUE(sees("Second"));
    ASSERT_TRUE(runUntil([&] { return button("Confirm") != nullptr; }));
    // A click into it gives it the keyboard; Return confirms nothing.
    auto title = find([](QAccessibleInterface& element) {
                     return element.text(QAccessible::Name) == "Send this email?";
                 })
                     ->rect()
                     .center();
    tool({"mousemove", QString::number(title.x()), QString::number(title.y()), "click", "1"});
    ASSERT_TRUE(runUntil([] { return QGuiApplication::focusWindow() != nullptr; }));
    tool({"key", "Return"});
    tool({"key", "Escape"});
    EXPECT_TRUE(isGone("Confirm"));
    EXPECT_TRUE(runUntil([&] { return !core->kernel->isBusy(); }));
    EXPECT_EQ(sent.size(), 1);
}

TEST_F(DecisionWindowsTest, APersonIsChosenWithTwoClicksOrNobody) {
    auto& choice = core->kernel->personChoice();
    ChooserWindow chooser(choice, std::make_unique<PersonChooserModel>(clock), "choosers/PersonChooserView",
                          *core, engine);
    auto ask = [&] {
        return choice.ask("Lan", "Messages", PersonChoice::candidates("Lan", {"Lan Anh", "Ngọc Lan"}),
                          RequestScope::background(clock));
    };
    bool clicked = false;
    auto once = [&clicked](auto act) {
        return [&clicked, act] {
            if (!std::exchange(clicked, true)) act();
        };
    };
    auto answer = await(ask(), once([] {
                            click("Lan Anh");
                            click("Choose");
                        }));
    EXPECT_EQ(answer.chosen, (PersonCandidate{"Lan Anh"}));
    EXPECT_TRUE(isGone("Choose"));
    clicked = false;
    auto stop = [this] { core->notifications.post(Announcement::orvaneStopped); };
    EXPECT_FALSE(await(ask(), once(stop)).chosen);
    EXPECT_TRUE(isGone("Cancel"));
}

TEST_F(DecisionWindowsTest, AnAlarmStandsOnTheScreenUntilItIsStopped) {
    AlarmBell bell(*core, engine);
    auto& alarms = core->kernel->alarms();
    alarms.set(clock.now().addMSecs(300), "gym");
    bell.begin();
    ASSERT_TRUE(sees("gym"));
    click("Stop");
    EXPECT_TRUE(isGone("Stop"));
    EXPECT_FALSE(alarms.ringing().get());
}

} // namespace
} // namespace orvane
