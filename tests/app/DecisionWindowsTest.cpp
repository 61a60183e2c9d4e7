/*
 * Plays the person in front of the windows that ask for a decision, with pointer and key events on
 * a live display and a core whose model is scripted. The fixture builds the core, the QML engine,
 * the island and the preview, and the tests add a chooser or an alarm bell where they need one. A
 * question is begun as a task; while that task is awaited, a callback clicks, holds or types, and
 * the outcome is checked once the task has ended. What a window shows depends on what the test has
 * set before the question, such as the camera callback or a service on the bus.
 */
#include "AtTheScreen.h"
#include "app/AlarmBell.h"
#include "app/ChooserWindow.h"
#include "app/SendPreviewWindow.h"
#include "desktop/FakeService.h"
#include "inference/ScriptedProvider.h"
#include "platform/MemorySecrets.h"
#include "platform/linux/LinuxPlatform.h"
#include "safety/OutboundDraft.h"
#include "shell/KernelClient.h"
#include "support/TemporaryFolder.h"
#include "ui/QmlModule.h"
#include "ui/choosers/FileChooserModel.h"
#include "ui/choosers/PersonChooserModel.h"

#include <QDBusObjectPath>
#include <QQmlEngine>

namespace orvane {
namespace {

// Members are destroyed from the last to the first, so the preview goes before the island, the
// engine and the core that it was built from, and the core before the platform and the clock. A
// new member that uses another belongs below it.
struct DecisionWindowsTest : AtTheScreen {
    using Decision = ApprovalQueue::Decision;

    SystemClock clock;
    TemporaryFolder folder;
    MemorySecrets keychain, secrets;
    LinuxPlatform platform{clock, keychain};
    ScriptedProvider model{clock};
    std::optional<OrvaneCore> core;
    QQmlEngine engine;
    std::optional<IslandModel> island;
    std::optional<SendPreviewWindow> preview;

    void SetUp() override {
        OrvaneCore::Options options{.paths = OrvanePaths::below(folder.path("orvane")),
                                    .folders = PersonFolders::below(folder.path("home")),
                                    .provider = &model};
        core.emplace(clock, platform.ports(), secrets, std::move(options));
        // The engine has to know the QML module before the preview is built with it.
        QmlModule::add(engine);
        island.emplace(clock, AppLanguage::en);
        preview.emplace(*core, engine, *island);
    }
    void TearDown() override {
        // A test that failed half way has left what it captured.
        preview->onNeedsCamera = nullptr;
        // The preview still stands while the kernel shuts down, so a question that ends only then
        // still finds its window. Only afterwards is it taken away.
        EXPECT_TRUE(await(core->kernel->shutDown()));
        preview.reset();
    }

    // As the agent loop asks for a letter that a tool has prepared.
    Task<Decision> consentTo(QString body) {
        // This is no coroutine: it hands on the queue's task and returns, while the question stays
        // open. The callback below may hold this reference because it refers to the kernel inside
        // the core and not to a local.
        auto& kernel = *core->kernel;
        ToolCall call{"propose_send", OutboundDraft{.kind = SendKind::email,
                                                    .recipients = {"lan@example.com"},
                                                    .subject = "Lunch",
                                                    .body = body,
                                                    .app = "Thunderbird"}
                                          .arguments()};
        // The same three channels go with each request. Which button the window offers is decided
        // elsewhere: with onNeedsCamera set and returning true it is the one to hold, without it a
        // plain one to click.
        std::set<QString> channels{"thumbs-up gesture", "preview button (camera unavailable)",
                                   "preview hold-to-confirm"};
        // Being queued shows nothing yet; the event sent from onQueued is what brings up the
        // preview. It carries the time that is left until the request is ready, which is readyAt
        // less the steady clock at that moment.
        ApprovalQueue::Terms terms{
            .allowedChannels = channels, .onQueued = [this, &kernel](const ApprovalQueue::Pending& pending) {
                auto tool = std::make_shared<const Tool>(Tool{.nature = {.sends = true, .hasPreview = true}});
                kernel.events.send(AgentEvent::AwaitingApproval{pending.call, pending.id,
                                                                pending.readyAt - clock.steady(), tool},
                                   FromChat{});
            }};
        return kernel.approvals().request(call, SecurityTier::dangerous, std::move(terms));
    }
    // What the person does once the window stands there.
    template <class Asked>
    auto whileAsked(Task<Asked> asked, std::function<void()> act) {
        // The function given to await can be called many times during the wait, and act must run
        // once. The flag is turned before act begins, so a call that comes while act itself waits
        // for the screen does nothing.
        bool done = false;
        return await(std::move(asked), [&done, &act] {
            if (!std::exchange(done, true)) act();
        });
    }
    static bool isApproved(const Decision& decision) {
        // Whatever else the variant holds counts as a no, whether the person cancelled or the
        // question ended in another way.
        return std::holds_alternative<ExecutionGrant>(decision);
    }
    // Ends when isEnough is true or longest is over, and lets go of the mouse in both cases, so
    // that no pressed button is left for the next step. Which of the two it was is not told: the
    // caller looks at the screen.
    static void holdUntil(const QString& name, std::function<bool()> isEnough,
                          std::chrono::milliseconds longest = 2min) {
        point(name);
        tool({"mousedown", "1"});
        runUntil(isEnough, longest);
        tool({"mouseup", "1"});
    }
    // A window leaves a moment after its answer, so this waits. False means that the button was
    // still there when the wait ran out.
    static bool isGone(const QString& name) {
        return runUntil([&] { return !button(name); });
    }
};

TEST_F(DecisionWindowsTest, WhatIsSentWasReadAndItsButtonHeld) {
    bool watches = false;
    // The value that comes back matters too: true tells the preview that a camera serves it, and
    // it then shows the button to hold.
    preview->onNeedsCamera = [&](bool needed) { return watches = needed; };
    auto decision = whileAsked(consentTo("I am late"), [&] {
        EXPECT_TRUE(sees("I am late"));
        EXPECT_TRUE(sees("lan@example.com"));
        EXPECT_TRUE(watches);
        // Three things that are not enough: a thumb right after the window came, a plain click,
        // and a hold of 400 ms. The button that is still there afterwards speaks for all three.
        preview->thumbsUp();
        click("Hold to confirm");
        holdUntil(
            "Hold to confirm", [] { return !button("Hold to confirm"); }, 400ms);
        EXPECT_TRUE(button("Hold to confirm")) << "nobody held it for long enough";
        holdUntil("Hold to confirm", [] { return !button("Hold to confirm"); });
    });
    ASSERT_TRUE(isApproved(decision));
    // The grant carries the call that it was given for, so the text that the person read can be
    // compared with the text that was approved.
    EXPECT_EQ(std::get<ExecutionGrant>(decision).call().arguments["body"], "I am late");
    EXPECT_TRUE(isGone("Cancel"));
    // With the question over, the preview has called back with false, and the camera is no longer
    // asked for.
    EXPECT_FALSE(watches);

    EXPECT_FALSE(isApproved(whileAsked(consentTo("Never mind"), [] { click("Cancel"); })));
    EXPECT_TRUE(isApproved(whileAsked(consentTo("A thumb is enough"), [&] {
        EXPECT_TRUE(runUntil([] { return button("Hold to confirm") != nullptr; }));
        // Not while the person only tries it.
        int tried = 0;
        preview->onThumbTested = [&] { ++tried; };
        // Each look gives a thumb first. During the 500 ms of stays there are many, and a single
        // one that counted would take the button away.
        auto staysOpen = [&] {
            preview->thumbsUp();
            return button("Hold to confirm") != nullptr;
        };
        EXPECT_TRUE(stays(staysOpen, 500ms));
        EXPECT_GT(tried, 0);
        // The callback holds a reference to tried, which ends with this lambda. While it is set, a
        // thumb goes to the trial and approves nothing, so it also has to go before the last step.
        preview->onThumbTested = nullptr;
        {
            // The person has gone, and somebody else stands there.
            FakeService locker("org.freedesktop.ScreenSaver");
            // The service answers that the screen is locked, and a thumb must not count then. That
            // GetActive was called proves that the preview asked. The fake ends with this block,
            // before a thumb has to count again.
            locker.reply = {true};
            EXPECT_TRUE(stays(staysOpen, 500ms));
            EXPECT_TRUE(locker.called.contains("GetActive"));
        }
        // The camera sees it again and again, and it counts once the window is in front.
        EXPECT_TRUE(runUntil([&] {
            preview->thumbsUp();
            return !button("Hold to confirm");
        }));
    })));
}

TEST_F(DecisionWindowsTest, WithoutACameraAClickConfirmsAndEscapeCancels) {
    EXPECT_TRUE(isApproved(whileAsked(consentTo("First"), [] {
        // The button is not there at first; the click below waits until it comes.
        EXPECT_FALSE(button("Confirm")) << "nobody has read it yet";
        click("Confirm");
    })));
    EXPECT_FALSE(isApproved(whileAsked(consentTo("Second"), [] {
        EXPECT_TRUE(runUntil([] { return button("Confirm") != nullptr; }));
        // A click into it gives it the keyboard; Return confirms nothing.
        auto isTitle = [](QAccessibleInterface& element) {
            return element.text(QAccessible::Name) == "Send this email?";
        };
        // The title is text and no control, so a click on it gives the window the keyboard without
        // pressing a button.
        auto title = find(isTitle)->rect().center();
        tool({"mousemove", QString::number(title.x()), QString::number(title.y()), "click", "1"});
        EXPECT_TRUE(runUntil([] { return QGuiApplication::focusWindow() != nullptr; }));
        tool({"key", "Return"});
        // A Return that did confirm would have taken the window away by the time everything has
        // settled.
        settle();
        EXPECT_TRUE(button("Confirm"));
        tool({"key", "Escape"});
    })));
}

// The desktop's service for readers, with one that knows a finger of this account.
struct FingerReader : FakeService {
    FingerReader() : FakeService("net.reactivated.Fprint") {}

    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override {
        // Emptied for each message, so that a method which is not named below does not get the
        // answer of the one before.
        reply.clear();
        if (message.member() == "GetDefaultDevice") reply = {QVariant::fromValue(QDBusObjectPath("/reader"))};
        if (message.member() == "ListEnrolledFingers") reply = {QStringList{"right-index-finger"}};
        return FakeService::handleMessage(message, bus);
    }
    // Once it waits for a finger: what that proves to be.
    void touch(const char* result) {
        ASSERT_TRUE(runUntil([&] { return called.contains("VerifyStart"); }));
        // Forgetting the calls makes the next touch wait for a new start. A finger that does not
        // match, followed by one that does, thus needs two calls of VerifyStart.
        called.clear();
        auto signal = QDBusMessage::createSignal("/reader", "net.reactivated.Fprint.Device", "VerifyStatus");
        // The second value says that this scan is over, so a further try has to be started anew.
        signal << result << true;
        send(signal);
    }
};

TEST_F(DecisionWindowsTest, TheirOwnFingerConfirmsWhereThereIsAReader) {
    preview->onNeedsCamera = [](bool needed) { return needed; };
    const QString finger = "Confirm with your fingerprint";
    // No reader is on the bus yet. The button to hold is awaited first, so that the missing one is
    // looked for in a window that is ready.
    EXPECT_FALSE(isApproved(whileAsked(consentTo("There is none"), [&] {
        EXPECT_TRUE(runUntil([] { return button("Hold to confirm") != nullptr; }));
        EXPECT_FALSE(button(finger));
        click("Cancel");
    })));

    // The preview was built long before this service came and finds it all the same, as it looks
    // again for each question.
    FingerReader reader;
    EXPECT_TRUE(isApproved(whileAsked(consentTo("At the second try"), [&] {
        click(finger);
        EXPECT_TRUE(sees("Touch the fingerprint reader"));
        reader.touch("verify-no-match");
        reader.touch("verify-match");
    })));
    // Whoever else needs the reader finds it free.
    EXPECT_TRUE(runUntil([&] { return reader.called.contains("Release"); }));
    EXPECT_FALSE(isApproved(whileAsked(consentTo("They think better of it"), [&] {
        click(finger);
        ASSERT_TRUE(runUntil([&] { return reader.called.contains("VerifyStart"); }));
        // Release must be looked for among new calls: the confirmation before this has left one of
        // its own.
        reader.called.clear();
        click("Cancel");
    })));
    EXPECT_TRUE(runUntil([&] { return reader.called.contains("Release"); }));
}

TEST_F(DecisionWindowsTest, APersonIsChosenWithTwoClicksOrNobody) {
    KernelClient client(*core->kernel, clock, core->settings);
    auto& choice = core->kernel->personChoice();
    // A local, so it is gone before TearDown shuts down the kernel whose question it shows.
    ChooserWindow chooser(choice, std::make_unique<PersonChooserModel>(clock),
                          {"choosers/PersonChooserView", L10n::Key::choosePersonTitle}, *core, engine,
                          *island);
    auto ask = [&] {
        return choice.ask("Lan", "Messages", PersonChoice::candidates("Lan", {"Lan Anh", "Ngọc Lan"}),
                          RequestScope::background(clock));
    };
    auto answer = whileAsked(ask(), [] {
        click("Lan Anh");
        click("Choose");
    });
    EXPECT_EQ(answer.chosen, (PersonCandidate{"Lan Anh"}));
    EXPECT_TRUE(isGone("Choose"));
    // Stopping everything from a client ends the question with nobody chosen, and the window
    // closes without a click.
    EXPECT_FALSE(whileAsked(ask(), [&] { client.stopAll(); }).chosen);
    EXPECT_TRUE(isGone("Cancel"));
}

// The windows leave the keyboard to the person's app; the chat has a button that leads to them.
TEST_F(DecisionWindowsTest, WithTheKeyboardAloneTheyAreReachedAndAnswered) {
    // Keys reach whichever window has the keyboard, so nothing may be typed before one of this
    // process has it. The ASSERT leaves this lambda and not the test.
    auto goThere = [&] {
        island->goToQuestion();
        ASSERT_TRUE(runUntil([] { return QGuiApplication::focusWindow() != nullptr; }));
    };
    for (auto [language, question, hold] :
         {std::tuple{AppLanguage::en, "Check the preview", "Hold to confirm"},
          std::tuple{AppLanguage::vi, "Kiểm tra bản xem trước", "Giữ để xác nhận"}}) {
        // The kernel, the island and the engine are each told the language. The preview is the
        // same in both rounds, so it has to follow the change.
        core->kernel->languageMode().set(language);
        island->setLanguage(language);
        QmlModule::setLanguage(engine, language);
        preview->onNeedsCamera = [](bool needed) { return needed; };
        EXPECT_TRUE(isApproved(whileAsked(consentTo("By keyboard"), [&] {
            EXPECT_TRUE(runUntil([&] { return button(hold) != nullptr; }));
            EXPECT_EQ(island->openQuestion(), question);
            goThere();
            EXPECT_TRUE(tabTo(hold));
            // The key repeats meanwhile.
            tool({"keydown", "space"});
            EXPECT_TRUE(runUntil([&] { return !button(hold); }));
            tool({"keyup", "space"});
        })));
        // An empty text means that no question is open, and so the chat has nowhere to lead.
        EXPECT_EQ(island->openQuestion(), "");
    }
    core->kernel->languageMode().set(AppLanguage::en);
    QmlModule::setLanguage(engine, AppLanguage::en);

    auto& choice = core->kernel->personChoice();
    ChooserWindow chooser(choice, std::make_unique<PersonChooserModel>(clock),
                          {"choosers/PersonChooserView", L10n::Key::choosePersonTitle}, *core, engine,
                          *island);
    auto answer =
        whileAsked(choice.ask("Lan", "Messages", PersonChoice::candidates("Lan", {"Lan Anh", "Ngọc Lan"}),
                              RequestScope::background(clock)),
                   [&] {
                       goThere();
                       EXPECT_TRUE(tabTo("Lan Anh"));
                       // Tab reaches the first row, Down goes on to the second, and space picks
                       // that one. The answer is therefore the second candidate.
                       tool({"key", "Down", "space"});
                       EXPECT_TRUE(tabTo("Choose"));
                       tool({"key", "Return"});
                   });
    EXPECT_EQ(answer.chosen, (PersonCandidate{"Ngọc Lan"}));
}

TEST_F(DecisionWindowsTest, NoFileMovesAfterAClickAndADoubleClickIsForOne) {
    auto& choice = core->kernel->documents().choice;
    ChooserWindow chooser(choice, std::make_unique<FileChooserModel>(clock, folder.path("home")),
                          {"choosers/FileChooserView", L10n::Key::chooseFileTitle}, *core, engine, *island);
    std::vector<FileFinder::Candidate> files;
    // One name is far longer than the other: a row that grew to show all of it once chosen would
    // push its neighbour down.
    for (auto name : {"Report of the first quarter, as it went to the board.pdf", "Report 2.pdf"})
        files.push_back({folder.path(name), 1000, clock.now()});
    auto answer = whileAsked(choice.ask("report", "", files, RequestScope::background(clock)), [&] {
        // The pointer goes there first and the rows are measured afterwards, so whatever hovering
        // changes is already in the measure and a difference comes from the click.
        point(files[0].name());
        auto rows = [&] {
            return std::pair(button(files[0].name())->rect(), button(files[1].name())->rect());
        };
        auto before = rows();
        tool({"click", "1"});
        EXPECT_TRUE(runUntil([] { return button("Choose") != nullptr; }));
        EXPECT_TRUE(stays([&] { return rows() == before; }, 300ms));
        // The second half of a double click that lands on the neighbour.
        auto edge = QPoint(before.first.center().x(), before.first.bottom() - 1);
        // Both clicks fall close to the border between the rows. If the first row begins at 100
        // and is 40 high, its bottom() is 139 and the click goes to 138; the other goes one pixel
        // below the top of the second row.
        tool({"mousemove", QString::number(edge.x()), QString::number(edge.y()), "click", "1", "mousemove",
              QString::number(edge.x()), QString::number(before.second.top() + 1), "click", "1"});
        allEvents();
        // Longer than a double click takes: the next one is another.
        EXPECT_TRUE(stays([] { return button("Choose") != nullptr; }, 600ms)) << "nothing was chosen";
        // The pointer still rests on the second row. Two clicks 80 ms apart on the same row choose
        // it without the button.
        tool({"click", "--repeat", "2", "--delay", "80", "1"});
    });
    EXPECT_EQ(answer.chosen, files[1]);
}

TEST_F(DecisionWindowsTest, AnAlarmStandsOnTheScreenUntilItIsStopped) {
    AlarmBell bell(*core, engine);
    auto& alarms = core->kernel->alarms();
    alarms.set(clock.now().addMSecs(300), "gym");
    bell.begin();
    ASSERT_TRUE(sees("gym"));
    click("Stop");
    EXPECT_TRUE(isGone("Stop"));
    // The window alone could go while the alarm went on; this shows that the kernel has none
    // ringing either.
    EXPECT_FALSE(alarms.ringing().get());
}

} // namespace
} // namespace orvane
