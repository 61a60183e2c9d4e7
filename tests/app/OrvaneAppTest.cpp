/*
 * Runs the whole app on a live display and plays its person: opening the chat by key, approving or
 * refusing, changing settings, going through the setup and starting the program twice. In most
 * tests the app lives in this process, with its files in a temporary folder and the model's
 * replies queued before the request that needs them. Derived fixtures put files, locks or key
 * grabs in place and then call the base SetUp, because the app looks at them as it starts. The
 * last tests start the built program as processes of its own, which use the standard data folder
 * and are watched through their output, exit codes and windows.
 */
#include "app/OrvaneApp.h"
#include "AtTheScreen.h"
#include "base/Files.h"
#include "base/FolderLock.h"
#include "foundation/Announcements.h"
#include "foundation/L10n.h"
#include "inference/ScriptedProvider.h"
#include "platform/Accessibility.h"
#include "platform/MemorySecrets.h"
#include "platform/linux/LinuxHotKeys.h"
#include "platform/linux/LinuxPlatform.h"
#include "screen/TextInserter.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <QApplication>
#include <QClipboard>
#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QKeyEvent>
#include <QMenu>
#include <QProcess>

#include <csignal>
#include <unistd.h>

namespace orvane {
namespace {

// The app is built from the core, and the core from the platform, so their order here is the order
// in which they may be made, and its reverse the one in which they go.
struct OrvaneAppTest : AtTheScreen {
    SystemClock clock;
    TemporaryFolder folder;
    MemorySecrets keychain, secrets;
    LinuxPlatform platform{clock, keychain};
    ScriptedProvider model{clock};
    std::optional<OrvaneCore> core;
    std::optional<OrvaneApp> app;
    // The person has been through the setup.
    bool isSetUp = true;

    void SetUp() override {
        // An empty file is enough: that it exists is what says that the setup is over.
        if (isSetUp) Files::write(mark(), {});
        Files::makeFolder(folder.path("home/Documents"));
        OrvaneCore::Options options{.paths = OrvanePaths::below(folder.path("orvane")),
                                    .folders = PersonFolders::below(folder.path("home")),
                                    .provider = &model};
        core.emplace(clock, platform.ports(), secrets, std::move(options));
        app.emplace(*core);
    }
    // startAgain calls this in the middle of a test, so it has to leave everything ready for
    // another SetUp.
    void TearDown() override {
        EXPECT_TRUE(await(core->kernel->shutDown()));
        app.reset();
        // What its windows had begun ends while there is something for it to end with.
        settle();
    }
    QString mark() const { return folder.path("orvane/data/.onboarding_done"); }

    // Queues what the model says to one request, so it is called before the request is sent. The
    // first reply decides what the request is said to need, which is why replies must not be
    // empty: a final answer needs no tool, a tool call needs files. One call and one answer make
    // three entries with the sorting.
    void expectRequest(const std::vector<QString>& replies) {
        // Who only wants words needs no tool.
        QString need = replies.front().contains("final_answer") ? "none" : "files";
        // The condition ties this reply to the prompt that sorts the request; the replies after it
        // have none and are taken in their order.
        model.add({.text = R"({"task":"","needs":[")" + need + R"("]})",
                   .when = "say, as JSON, what the request needs"});
        for (const auto& reply : replies) model.add({.text = reply});
    }
    // A window of another app.
    bool hasButton(int pid, const QString& name) {
        // Goes through what each window of that process tells to assistive programs. Any element
        // with this title counts, whatever its kind.
        auto& elements = core->computer.accessibility;
        for (const auto& window : await(elements.windows(pid))) {
            auto tree = await(elements.tree(window, {}, {}));
            if (std::ranges::count(tree.elements, name, [](const auto& one) { return one.title; }))
                return true;
        }
        return false;
    }
    // Writes nothing itself: it makes the tool call that the model will answer with. The file
    // appears once the app has carried out the call, with milk in it.
    QString write(const QString& name) {
        return callOf("write_file", {{"path", folder.path("home/Documents/" + name)}, {"content", "milk"}});
    }
};

TEST_F(OrvaneAppTest, APersonTypesApprovesRefusesReadsAndLooksBack) {
    // The result is optional, and without a value there is no such file. That is how a refusal is
    // told from a file that was written empty.
    auto written = [&](const char* name) { return Files::read(folder.path("home/Documents/") + name); };
    auto ask = [](const QString& request) {
        type(request);
        click("Send");
    };
    // The key belongs to the window manager here, so that the second one is Orvane's.
    tool({"key", "ctrl+alt+space"});
    ASSERT_TRUE(sees("Search the web"));
    // That the chat is seen is not enough for typing: keys go to the window with the keyboard, and
    // that may still be another one.
    ASSERT_TRUE(runUntil([] { return QGuiApplication::focusWindow() != nullptr; }));

    expectRequest({write("list.txt"), answerOf("The list is written.")});
    ask("write a file with my shopping list");
    click("Approve");
    ASSERT_TRUE(sees("The list is written."));
    EXPECT_EQ(written("list.txt"), "milk");

    expectRequest({write("other.txt"), answerOf("I left it.")});
    ask("write a file with the other list");
    click("Deny");
    ASSERT_TRUE(sees("I left it."));
    EXPECT_FALSE(written("other.txt"));

    click("New chat");
    ASSERT_TRUE(sees("Search the web"));
    click("Recent chats");
    // The list names a chat by its first request, while the answer awaited next belongs to its
    // second. Both requests thus have to be in the one chat.
    click("write a file with my shopping list");
    ASSERT_TRUE(sees("I left it."));
    // As a screen reader goes through them.
    QStringList heard;
    // The search serves as a walk here: as the function says no to each element, none ends it
    // early, and the names are gathered in the order of the tree.
    find([&](QAccessibleInterface& one) {
        heard += one.text(QAccessible::Name);
        return false;
    });
    auto asked = heard.indexOf("You: write a file with the other list");
    EXPECT_GE(asked, 0);
    // An answer that is missing has the index -1, which is below asked, so this fails then as
    // well.
    EXPECT_LT(asked, heard.indexOf("Orvane: I left it."));

    click("Switch language");
    EXPECT_TRUE(sees("Cuộc trò chuyện mới"));
    EXPECT_FALSE(button("New chat"));
}

// From its first moment on, Qt tells it of every key before anybody else, and sends the key on by itself.
struct ScreenReader {
    ScreenReader() {
        // Accessibility has a bus of its own, and the session bus knows its address. The
        // connection gets a name, by which it is closed later.
        auto session = QDBusConnection::sessionBus();
        auto address = session.call(
            QDBusMessage::createMethodCall("org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus", "GetAddress"));
        auto bus = QDBusConnection::connectToBus(address.arguments().value(0).toString(), name);
        auto listen = QDBusMessage::createMethodCall("org.a11y.atspi.Registry", "/org/a11y/atspi/registry",
                                                     "org.a11y.atspi.Registry", "RegisterEvent");
        // Registering with the registry is what makes this connection count as a listener. Without
        // a listener an app may leave out its events.
        for (auto* events : {"window:", "object:"}) {
            listen.setArguments({events, QStringList(), ""});
            EXPECT_EQ(bus.call(listen).type(), QDBusMessage::ReplyMessage);
        }
        // Qt hears of it once it has made itself known there.
        auto ask =
            QDBusMessage::createMethodCall("org.a11y.atspi.Registry", "/org/a11y/atspi/accessible/root",
                                           "org.a11y.atspi.Accessible", "GetChildren");
        // The children of the registry's root are the apps that have made themselves known. An
        // array that is at its end right after it was begun is empty, so this waits for the first.
        EXPECT_TRUE(runUntil([&] {
            auto apps = bus.call(ask).arguments().value(0).value<QDBusArgument>();
            apps.beginArray();
            return !apps.atEnd();
        }));
    }
    ~ScreenReader() { QDBusConnection::disconnectFromBus(name); }
    // A key that was told to it first comes without a time.
    bool hearsKeys() {
        // The filter sees the events of the whole application. It returns false and so holds
        // nothing back, and Qt removes it when the object is destroyed at the end of this
        // function.
        struct Keys : QObject {
            bool areHeard = false;
            bool eventFilter(QObject*, QEvent* event) override {
                areHeard |= event->type() == QEvent::KeyPress && !static_cast<QKeyEvent*>(event)->timestamp();
                return false;
            }
        } keys;
        qApp->installEventFilter(&keys);
        return runUntil([&] {
            // Shift alone writes nothing, so it can be pressed until it is heard without leaving a
            // trace in the field.
            OrvaneAppTest::tool({"key", "shift"});
            return keys.areHeard;
        });
    }
    static constexpr auto name = "screen-reader";
};

// Answers are only written: what is read aloud can be stopped, which changes the head of the chat.
struct SilentOrvaneTest : OrvaneAppTest {
    void SetUp() override {
        // The file has to be there before the base SetUp, in which the core is built.
        Files::write(folder.path("orvane/settings.json"), R"({"orvane.voice.muted": true})");
        OrvaneAppTest::SetUp();
    }
};

TEST_F(SilentOrvaneTest, WhoHasAScreenReaderSendsWithReturnAndClosesTheChat) {
    ScreenReader reader;
    for (const char* answer : {"Good morning.", "Good night."}) {
        tool({"key", "ctrl+alt+space"});
        ASSERT_TRUE(runUntil([] { return QGuiApplication::focusWindow() != nullptr; }));
        // Checked again in each round, so that the Return below is known to come by way of the
        // reader.
        ASSERT_TRUE(reader.hearsKeys());
        expectRequest({answerOf(answer)});
        type("say something kind");
        tool({"key", "Return"});
        ASSERT_TRUE(sees(answer));
        tool({"key", "Escape"});
        ASSERT_TRUE(runUntil([] { return !button("New chat"); }));
        settle();
    }
    // A list that was open once goes with its window.
    ASSERT_TRUE(app->openSettings());
    click("Gestures");
    click("Keyboard shortcut");
    ASSERT_TRUE(sees("None"));
    tool({"key", "Escape"});
    settle();
    QGuiApplication::focusWindow()->close();
    EXPECT_TRUE(runUntil([] { return !button("Gestures"); }));
    settle();
}

// A mail program with a letter in it. It writes down what it sends.
static const QString mailProgram = R"(import gi, sys
gi.require_version('Gtk', '4.0')
from gi.repository import Gtk
def show(app):
    window = Gtk.ApplicationWindow(application=app, title='Write: Lunch', default_width=500, default_height=400)
    box = Gtk.Box(orientation=Gtk.Orientation.VERTICAL, spacing=6)
    fields = []
    for name, text in (('To', 'lan@example.com'), ('Subject', 'Lunch'), ('Message', 'At noon?')):
        field = Gtk.Entry(text=text)
        box.append(Gtk.Label(label=name, mnemonic_widget=field))
        box.append(field)
        fields.append(field)
    button = Gtk.Button(label='Send')
    def send(_):
        open(sys.argv[1], 'a').write('|'.join(field.get_text() for field in fields) + '\n')
        window.close()
    button.connect('clicked', send)
    box.append(button)
    window.set_child(box)
    window.present()
app = Gtk.Application(application_id='org.example.Mail')
app.connect('activate', show)
app.run()
)";

TEST_F(SilentOrvaneTest, ALetterIsAskedForCheckedAndSentWithTheKeyboardAlone) {
    auto& apps = core->computer.apps;
    // What the mail program should have written by now. It appends to its file, so after the
    // second round the file holds two equal lines.
    QByteArray sent;
    for (auto [language, check, confirm] :
         {std::tuple{AppLanguage::en, "Check the preview", "Confirm"},
          std::tuple{AppLanguage::vi, "Kiểm tra bản xem trước", "Xác nhận"}}) {
        core->kernel->languageMode().set(language);
        QProcess mail;
        // After -c, Python counts the next argument as sys.argv[1], where the script finds the
        // file to write to. The variable is set by env for this program alone.
        mail.start("env", {"GSK_RENDERER=cairo", "/usr/bin/python3", "-c", mailProgram, folder.path("sent")});
        // The program that env starts takes over its process, so the id that QProcess knows is
        // also that of the window.
        ASSERT_TRUE(runUntil([&] {
            auto front = apps.frontmost();
            return front && front->pid == int(mail.processId());
        }));
        // It draws its letter a little later.
        ASSERT_TRUE(runUntil([&] { return hasButton(int(mail.processId()), "Send"); }));
        tool({"key", "ctrl+alt+space"});
        ASSERT_TRUE(runUntil([] { return QGuiApplication::focusWindow() != nullptr; }));
        // Queued by hand, as expectRequest has no way to say that something is to be sent.
        model.add({.text = R"({"task":"send the email","send":true,"needs":["none"]})",
                   .when = "say, as JSON, what the request needs"});
        // propose_send comes without arguments, so no word of the letter is scripted here. What is
        // written to the file in the end has come from the mail program's own fields.
        for (const auto& reply : {callOf("look_at_screen"), callOf("propose_send"), answerOf("It is sent.")})
            model.add({.text = reply});
        type("send this email to lan@example.com");
        tool({"key", "Return"});
        // The keyboard goes two ways: from the chat, a button leads to the preview, and there
        // another one confirms. Each is awaited before Tab looks for it.
        ASSERT_TRUE(runUntil([&] { return button(check) != nullptr; }));
        ASSERT_TRUE(tabTo(check));
        tool({"key", "Return"});
        ASSERT_TRUE(runUntil([&] { return button(confirm) != nullptr; }));
        ASSERT_TRUE(tabTo(confirm));
        tool({"key", "Return"});
        sent += "lan@example.com|Lunch|At noon?\n";
        EXPECT_TRUE(runUntil([&] { return Files::read(folder.path("sent")) == sent; }));
        // The next round changes the language and queues new replies, which must not meet a
        // request that is still at work.
        EXPECT_TRUE(runUntil([&] { return !core->kernel->isBusy(); }));
        mail.kill();
        mail.waitForFinished();
    }
}

TEST_F(SilentOrvaneTest, WhatIsPastedGoesIntoTheFieldAndTheConversationStaysWhereItIs) {
    tool({"key", "ctrl+alt+space"});
    ASSERT_TRUE(runUntil([] { return QGuiApplication::focusWindow() != nullptr; }));
    // Each answer has 16 paragraphs, one with its number and 15 below it. Four of them make the
    // conversation far taller than its window, so that a jump to another place would be noticed.
    for (int i = 1; i <= 4; ++i) {
        auto number = QString::number(i);
        QString lines = "Answer " + number;
        for (int line = 0; line < 15; ++line) lines += "\n\nIt goes on.";
        expectRequest({answerOf(lines)});
        type("question " + number);
        click("Send");
        ASSERT_TRUE(sees("Answer " + number));
        ASSERT_TRUE(runUntil([&] { return !core->kernel->isBusy(); }));
    }
    click("Recent chats");
    // Who presses twice has been asked once.
    point("Delete all");
    tool({"click", "--repeat", "2", "--delay", "100", "1"});
    // All four questions went into one conversation. If the second press had counted as a yes, the
    // list would be empty.
    EXPECT_TRUE(stays([&] { return core->kernel->conversations().recent().get().size() == 1; }, 500ms));
    click("question 1");

    // An element can be in the tree and yet be scrolled out of view, so its rectangle must also
    // meet that of the window with the keyboard.
    auto shown = [](const QString& text) {
        auto* found =
            find([&](QAccessibleInterface& one) { return one.text(QAccessible::Name).contains(text); });
        auto* window = QGuiApplication::focusWindow();
        return found && window && window->geometry().intersects(found->rect());
    };
    // What the chat shows may move until all of it is drawn.
    auto restsInSight = [&](const QString& text) {
        // In sight means for 500 ms without a break. If the chat moves in between, the wait begins
        // again.
        return runUntil([&] { return stays([&] { return shown(text); }, 500ms); });
    };
    ASSERT_TRUE(restsInSight("Answer 4"));
    auto* last =
        find([](QAccessibleInterface& one) { return one.text(QAccessible::Name).contains("Answer 4"); });
    // The press lands near the lower left corner of the last answer and not in the field, so the
    // paste has to find its own way there.
    tool({"mousemove", QString::number(last->rect().left() + 30), QString::number(last->rect().bottom() - 10),
          "click", "1"});
    QStringList text;
    // 300 times 23 characters and 299 spaces between them make 7199, enough for a field that grows
    // with its text to press on the chat above it.
    for (int line = 0; line < 300; ++line) text += "a line of the long text";
    QGuiApplication::clipboard()->setText(text.join(' '));
    tool({"key", "ctrl+v"});
    EXPECT_TRUE(runUntil([] {
        auto* field = control("Ask Orvane");
        return field && field->text(QAccessible::Value).contains("long text");
    }));
    // The field has its text by now; the last answer must still be in sight and stay there.
    EXPECT_TRUE(restsInSight("Answer 4"));
}

TEST_F(OrvaneAppTest, ItsSettingsOpenByKeyAndFollowTheLanguage) {
    tool({"key", "ctrl+alt+space"});
    ASSERT_TRUE(sees("Search the web"));
    ASSERT_TRUE(runUntil([] { return QGuiApplication::focusWindow() != nullptr; }));
    tool({"key", "ctrl+comma"});
    ASSERT_TRUE(sees("Email signature"));
    core->kernel->languageMode().set(AppLanguage::vi);
    EXPECT_TRUE(sees("Chữ ký email"));
    core->kernel->languageMode().set(AppLanguage::en);

    // On a small screen the island would cover them.
    core->notifications.post(Announcement::orvaneNeedsPermission, {{"notice", "keychain"}});
    // The notice was posted while the settings are open. Handling all that is waiting gives it the
    // chance to show, so that the missing button means something.
    allEvents();
    EXPECT_FALSE(button("Allow"));
    QGuiApplication::focusWindow()->close();
    EXPECT_TRUE(sees("Orvane needs the keyring"));
    core->kernel->languageMode().set(AppLanguage::vi);
    // The notice still stands but speaks the other language now, so its button is no longer found
    // by the English name.
    EXPECT_TRUE(runUntil([] { return !button("Allow"); }));
}

TEST_F(OrvaneAppTest, ItsMenuKeepsItsOrder) {
    QStringList entries;
    for (auto* widget : QApplication::topLevelWidgets()) {
        // Of the top windows only menus give entries; any other widget gives an empty list. Hidden
        // entries are left out, as the person would not see them.
        for (auto* entry : qobject_cast<QMenu*>(widget) ? widget->actions() : QList<QAction*>()) {
            if (entry->isVisible()) entries += entry->isSeparator() ? "-" : entry->text();
        }
    }
    // Compared as standard strings, which the test framework prints as readable text when they
    // differ.
    EXPECT_EQ(entries.join(", ").toStdString(),
              "Open chat, Settings…, Show the orb, Hide the orb, -, Mute the microphone, Sealed mode, "
              "Hand gestures, Camera picture, Hand window, -, Quit Orvane");
}

TEST_F(OrvaneAppTest, SaysWhatHappenedLast) {
    // One right after the other.
    app->runtime()->gestures().turn(GestureCommand::on);
    EXPECT_TRUE(sees("Hand gestures need a camera."));
    // This comes as soon as the first message has been seen, so the second has to take its place
    // and not wait for it to leave.
    app->runtime()->gestures().turn(GestureCommand::off);
    EXPECT_TRUE(sees("Hand gestures are off."));
    // Who wants none needs no camera either.
    EXPECT_TRUE(runUntil([] { return !button("Open settings"); }));
}

TEST_F(OrvaneAppTest, InItsSettingsRowsGoOneByOneAndFieldsShowWhatIsStored) {
    auto& people = core->kernel->people();
    for (auto* name : {"Lan", "Minh", "Hoa"}) people.learn(name, name, "Messages");
    auto left = [&] { return people.aliases().get().size(); };
    ASSERT_TRUE(app->openSettings());
    ASSERT_TRUE(sees("Email signature"));

    // A double click, whose second half falls on the next row.
    point("Delete");
    // The first click takes a row away and the next one moves up under the pointer, where the
    // second click then lands.
    tool({"click", "--repeat", "2", "--delay", "100", "1"});
    ASSERT_TRUE(runUntil([&] { return left() < 3; }));
    allEvents();
    // Three less one. Had the second click counted, one would be left; the events were handled
    // before this, so it has had its turn.
    EXPECT_EQ(left(), 2u);

    // By keyboard: the next button is again one of the list.
    click("Name");
    // Starting from the field above the list, Tab comes to the first of its buttons.
    ASSERT_TRUE(tabTo("Delete"));
    tool({"key", "space"});
    ASSERT_TRUE(runUntil([&] { return left() == 1; }));
    ASSERT_TRUE(runUntil([&] { return hasKeyboard("Delete"); }));

    // What comes from elsewhere, say from the contacts, shows in the field that the person is in.
    click("Name");
    // The setting changes underneath while the keyboard is in the field, which must not keep its
    // old text for that.
    core->settings.set("orvane.letter.name", "Lan Nguyen");
    EXPECT_TRUE(runUntil([] {
        auto* field = control("Name");
        return field && field->text(QAccessible::Value) == "Lan Nguyen";
    }));
}

// On a busy computer both come at once.
TEST_F(OrvaneAppTest, ASwitchThatIsPressedTwiceIsAsItWas) {
    ASSERT_TRUE(app->openSettings());
    click("Voice");
    point("Read answers aloud");
    // The setting is the opposite of the switch: the first press stops the reading and stores
    // true, the second brings it back and stores false.
    tool({"click", "--repeat", "2", "--delay", "50", "1"});
    auto isMuted = [&] { return core->settings.boolean("orvane.voice.muted"); };
    ASSERT_TRUE(runUntil([&] { return isMuted().has_value(); }));
    settle();
    // Nothing was stored at the start, so false is the trace of the second press and not the
    // absence of both. The wait before saw that there is a value, and settling left time for the
    // other press.
    EXPECT_EQ(isMuted(), false);
    click("Read answers aloud");
    EXPECT_TRUE(runUntil([&] { return isMuted() == true; }));
    // As a screen reader turns it.
    for (const auto& action :
         {QAccessibleActionInterface::toggleAction(), QAccessibleActionInterface::pressAction()}) {
        // By now a value is stored, so it can be read without asking whether there is one.
        bool before = *isMuted();
        control("Read answers aloud")->actionInterface()->doAction(action);
        EXPECT_TRUE(runUntil([&] { return isMuted() != before; })) << action.toStdString();
    }
}

TEST_F(OrvaneAppTest, AQuestionInItsSettingsGivesTheKeyboardBack) {
    ASSERT_TRUE(app->openSettings());
    click("Safety");
    ASSERT_TRUE(tabTo("Developer tools"));
    // The question opens with the keyboard on Cancel. Escape says no; a Tab leads on to the other
    // button, and space says yes there. After both the keyboard is back on the switch, which is on
    // in the end because of the second answer.
    for (const QStringList& answer : {QStringList{"Escape"}, {"Tab", "space"}}) {
        tool({"key", "space"});
        ASSERT_TRUE(runUntil([] { return hasKeyboard("Cancel"); }));
        tool(QStringList{"key"} + answer);
        ASSERT_TRUE(runUntil([] { return hasKeyboard("Developer tools"); }));
    }
    EXPECT_TRUE(control("Developer tools")->state().checked);
}

TEST_F(OrvaneAppTest, AButtonInItsSettingsThatChangesKeepsTheKeyboard) {
    auto& memory = core->kernel->memory();
    await(memory.upsertProfile({.content = "Black", .subject = "Coffee"}));
    ASSERT_TRUE(app->openSettings());
    click("Privacy");
    ASSERT_TRUE(sees("Coffee"));
    ASSERT_TRUE(tabTo("Pin"));
    for (bool pinned : {true, false}) {
        tool({"key", "space"});
        // The memory holds the one entry made above, so the first is the right one. It is awaited
        // before the button, because the button shows what is stored.
        ASSERT_TRUE(runUntil([&] { return await(memory.profile({}, 50)).front().pinned == pinned; }));
        // Both are asked of the same element: the button must have kept the keyboard and must show
        // its new state.
        ASSERT_TRUE(runUntil([&] { return hasKeyboard("Pin") && focused()->state().checked == pinned; }));
    }
}

TEST_F(OrvaneAppTest, ItsOrbOpensTheChatStopsWorkAndObeysTheSettings) {
    click("Chat with Orvane");
    ASSERT_TRUE(sees("Search the web"));
    // An hour is longer than the test lasts, so the request is still at work when the orb is
    // clicked to stop it.
    model.add({.when = "say, as JSON, what the request needs", .after = 1h});
    type("count to a million");
    click("Send");
    ASSERT_TRUE(runUntil([&] { return core->kernel->isBusy(); }));
    click("Chat with Orvane");
    EXPECT_TRUE(runUntil([&] { return !core->kernel->isBusy(); }));
    point("Chat with Orvane");
    tool({"click", "--repeat", "2", "--delay", "60", "1"});
    ASSERT_TRUE(sees("Email signature"));
    point("Fill in from Contacts");
    // Zero stands for a control that is not there, which ends the loop below; the click after it
    // then has to find the control.
    auto top = [] {
        auto* orb = control("Show the orb");
        return orb ? orb->rect().top() : 0;
    };
    // Button 5 is the wheel turned down. It turns until the control begins at least 100 pixels
    // above the lower edge: with the edge at 700, at 600 or less. After each turn the control must
    // have moved before it is measured again.
    while (top() > QGuiApplication::focusWindow()->geometry().bottom() - 100) {
        int before = top();
        tool({"click", "5"});
        ASSERT_TRUE(runUntil([&] { return top() != before; }));
    }
    click("Show the orb");
    click("Never");
    EXPECT_TRUE(runUntil([] { return !button("Chat with Orvane"); }));
}

TEST_F(OrvaneAppTest, SleepsWhenTold) {
    tool({"key", "ctrl+alt+space"});
    ASSERT_TRUE(sees("Search the web"));
    ASSERT_TRUE(runUntil([] { return QGuiApplication::focusWindow() != nullptr; }));
    type("go to sleep");
    click("Send");
    // No reply is queued for the model, so these words have to work without one.
    EXPECT_TRUE(runUntil([] { return !button("New chat"); }));
}

TEST_F(OrvaneAppTest, WhoLogsOutAnswersNothingByThat) {
    auto& alarms = core->kernel->alarms();
    alarms.set(clock.now(), "medicine");
    ASSERT_TRUE(sees("medicine"));
    // As the desktop's session manager has it done.
    QMetaObject::invokeMethod(
        qApp,
        [] {
            // The call is queued and runs once exec has started its loop. Sent right away, the
            // event would come before there is a loop to leave.
            QEvent end(QEvent::Quit);
            QCoreApplication::sendEvent(qApp, &end);
        },
        Qt::QueuedConnection);
    // Zero is the code of an orderly end. The call to alarm after it cancels a timer that would
    // send SIGALRM, which by default ends the process and with it the tests that follow.
    EXPECT_EQ(QApplication::exec(), 0);
    ::alarm(0);
    // The alarm is still in its file, so closing its window by logging out was not taken for a
    // press of Stop.
    EXPECT_TRUE(Files::read(folder.path("orvane/data/alarms.json")).value_or("").contains("medicine"));
}

TEST_F(OrvaneAppTest, PutsAnAnswerWhereThePersonWrites) {
    QProcess editor;
    // Without its server the editor keeps its window in the process started here, and the id of
    // the app in front can be compared with it.
    editor.start("mousepad", {"--disable-server"});
    auto& apps = core->computer.apps;
    ASSERT_TRUE(runUntil([&] {
        auto front = apps.frontmost();
        return front && front->pid == int(editor.processId());
    }));
    // Remembered now, because the chat is in front as soon as it opens and the editor could no
    // longer be found this way.
    auto writesIn = *apps.frontmost();
    tool({"key", "ctrl+alt+space"});
    ASSERT_TRUE(sees("Search the web"));
    ASSERT_TRUE(runUntil([] { return QGuiApplication::focusWindow() != nullptr; }));
    expectRequest({answerOf("Roses are red.")});
    type("write a line");
    click("Send");
    ASSERT_TRUE(sees("Roses are red."));
    click("Insert");
    // Reads the editor's field from outside, as the text in another program cannot be looked up in
    // this process.
    TextInserter inserter(core->computer, core->clock, core->screen);
    EXPECT_TRUE(runUntil([&] { return await(inserter.focusedValue(writesIn)) == "Roses are red."; }));
    // Until then it looks at the editor.
    EXPECT_TRUE(sees("Inserted"));
    editor.kill();
    editor.waitForFinished();
}

TEST_F(OrvaneAppTest, AnAppThatAsksToSignInComesForwardForThePerson) {
    auto& apps = core->computer.apps;
    auto start = [&](QProcess& program, const QString& name, const QStringList& arguments) {
        program.start(name, arguments);
        return runUntil([&] {
            auto front = apps.frontmost();
            return front && front->pid == int(program.processId());
        });
    };
    QProcess editor, terminal;
    // The editor comes first and the terminal after it, so the editor is behind another window
    // when it has to come forward.
    ASSERT_TRUE(start(editor, "mousepad", {"--disable-server"}));
    auto asksToSignIn = *apps.frontmost();
    ASSERT_TRUE(start(terminal, "xterm", {}));
    // Sent by hand in place of a real page that asks to sign in. It names the app to bring
    // forward.
    core->screen.loginWallMet.send(asksToSignIn);
    EXPECT_TRUE(sees(L10n::text(L10n::Key::signInNeeded, AppLanguage::en)));
    EXPECT_TRUE(runUntil([&] { return apps.frontmost() == asksToSignIn; }));
    for (auto* program : {&editor, &terminal}) {
        program->kill();
        program->waitForFinished();
    }
}

struct OrvaneAppAfterAPause : OrvaneAppTest {
    void SetUp() override {
        // A request that was due while the app was not running.
        Files::write(folder.path("orvane/data/jobs.json"), R"([{
            "at": "2026-03-02T08:00:00Z", "created": "2026-03-01T08:00:00Z", "state": "waiting",
            "id": "6F1B2C3D-0000-4000-8000-000000000000", "request": "water the plants"}])");
        // Cut off after its second bracket, so it cannot be read. The test finds the file again
        // under a name that ends in damaged.
        Files::write(folder.path("orvane/data/alarms.json"), "[{");
        Files::write(folder.path("orvane/settings.json"), R"({"orvane.vault.useLocalFileVault": true})");
        OrvaneAppTest::SetUp();
    }
};

TEST_F(OrvaneAppAfterAPause, TellsWhatItMissedAndWhatWasDamaged) {
    // The request is told with the day for which it was meant, together with its words.
    EXPECT_TRUE(sees("2 March 2026): water the plants"));
    tool({"key", "ctrl+alt+space"});
    EXPECT_TRUE(sees("alarms.json.damaged"));
}

// It began with the session, and the keyring is opened a moment later.
struct OrvaneAppBeforeTheKeyring : OrvaneAppTest {
    void SetUp() override {
        // Locked before the base SetUp, so that the app meets a closed keyring as it starts.
        keychain.lock();
        OrvaneAppTest::SetUp();
    }
};

TEST_F(OrvaneAppBeforeTheKeyring, AsksForItNoLongerThanItHasTo) {
    EXPECT_TRUE(sees("Orvane needs the keyring"));
    // Opened from outside, not through the notice, which has to notice this and leave without a
    // click.
    keychain.unlock();
    EXPECT_TRUE(runUntil([] { return !button("Allow"); }));
    EXPECT_EQ(core->vault.status().state, SecretVault::State::open);
}

// Other programs have both keys.
struct OrvaneAppWithoutAKey : OrvaneAppTest {
    XEvents events;
    LinuxHotKeys others{events};
    Subscription held;
    void SetUp() override {
        // The window manager has the first key already; with this one taken as well, none is left.
        // It is grabbed before the app starts, and held keeps it until it is ended.
        held = others.grab(Qt::CTRL | Qt::ALT | Qt::Key_Space, {}, [] {}, {});
        OrvaneAppTest::SetUp();
    }
};

TEST_F(OrvaneAppWithoutAKey, SaysHowTheChatOpensAndTakesTheKeyOnceItIsFree) {
    EXPECT_TRUE(sees("No key is free to open the chat."));
    held.end();
    // The app is not started again: it has to take the key while it runs. Pressing earlier would
    // reach nobody.
    ASSERT_TRUE(runUntil([this] { return app->runtime()->chatKey().get().has_value(); }));
    tool({"key", "ctrl+alt+space"});
    EXPECT_TRUE(sees("Search the web"));
}

struct OrvaneAppWithADueRequest : OrvaneAppTest {
    void SetUp() override {
        // A minute ago, in UTC: already due when the app starts, but so recent that it is carried
        // out.
        auto now = QDateTime::currentDateTimeUtc().addSecs(-60).toString(Qt::ISODate);
        Files::write(folder.path("orvane/data/jobs.json"), QString(R"([{
            "at": "%1", "created": "%1", "state": "waiting",
            "id": "6F1B2C3D-0000-4000-8000-000000000000", "request": "write a file with the plants"}])")
                                                               .arg(now)
                                                               .toUtf8());
        // Queued before the base SetUp, as the request begins with the app and would otherwise
        // find no reply.
        expectRequest({write("plants.txt"), answerOf("The plants are written.")});
        OrvaneAppTest::SetUp();
    }
};

TEST_F(OrvaneAppWithADueRequest, OneYesIsForOneRequest) {
    auto isWritten = [&](const char* name) { return QFile::exists(folder.path("home/Documents/") + name); };
    ASSERT_TRUE(sees("plants.txt"));
    // Meanwhile the person writes one of their own.
    tool({"key", "ctrl+alt+space"});
    ASSERT_TRUE(runUntil([] { return QGuiApplication::focusWindow() != nullptr; }));
    type("write a file with my shopping list");
    expectRequest({write("list.txt"), answerOf("The list is written.")});
    // The camera sees the thumb again and again.
    auto thumb = app->runtime()->gestures().onThumbsUp;
    // The comma gives a thumb before each look at the file, so thumbs go on until the first
    // request has been carried out.
    ASSERT_TRUE(runUntil([&] { return thumb(), isWritten("plants.txt"); }));
    click("Send");
    ASSERT_TRUE(sees("list.txt"));
    // None of the many thumbs may count for the second request, which waits for a yes of its own.
    EXPECT_FALSE(isWritten("list.txt"));
    click("Approve");
    EXPECT_TRUE(runUntil([&] { return isWritten("list.txt"); }));
}

struct OrvaneAppWithDamagedSettings : OrvaneAppTest {
    void SetUp() override {
        // The comma before the closing brace makes this invalid JSON. The app cannot read the word
        // sealed in it, so that it starts sealed follows from the damage.
        Files::write(folder.path("orvane/settings.json"), R"({"orvane.airgap.mode": "sealed",})");
        OrvaneAppTest::SetUp();
    }
};

TEST_F(OrvaneAppWithDamagedSettings, StartsSealedAndSaysSo) {
    EXPECT_TRUE(core->kernel->airGap().isSealed());
    EXPECT_TRUE(sees("Your settings could not be read"));
}

struct FirstStartTest : OrvaneAppTest {
    // SetUp runs after the constructors, so it finds this already false and leaves out the mark.
    FirstStartTest() { isSetUp = false; }

    // TearDown has taken the app away, so the core can go as well. The temporary folder and the
    // secrets stay, and from them the new start learns how far the person had come.
    void startAgain() {
        OrvaneAppTest::TearDown();
        core.reset();
        OrvaneAppTest::SetUp();
    }
    static void key(const char* name) { tool({"key", name}); }
    // Without a name, this hides the helper that asks for one control: any window of this process
    // will do.
    static bool hasKeyboard() {
        return runUntil([] { return QGuiApplication::focusWindow() != nullptr; });
    }
    bool isDone() const { return QFile::exists(mark()); }
    // The page before it is on its way out, but still there.
    void expectPage(int number, const char* pressed, const char* title) {
        // The stored step is awaited before the title, because the old page can still be on the
        // screen when the new one is already counted.
        key(pressed);
        EXPECT_TRUE(runUntil([&] { return core->settings.integer("orvane.setup.step") == number; }));
        EXPECT_TRUE(sees(title));
    }
};

TEST_F(FirstStartTest, LeadsFromTheFirstWindowToTheFirstAnswer) {
    ASSERT_TRUE(sees("Which language do you speak?"));
    click("Tiếng Việt");
    ASSERT_TRUE(sees("Bạn nói ngôn ngữ nào?"));
    click("English");
    expectPage(1, "Return", "Welcome to Orvane");
    expectPage(2, "Return", "What may Orvane use?");
    expectPage(3, "Return", "About you");
    expectPage(2, "Escape", "What may Orvane use?");
    expectPage(3, "Return", "About you");
    type("Minh Anh");
    // Stored while the person types and before the page is left, so the restart below cannot lose
    // it.
    EXPECT_TRUE(runUntil([this] { return core->settings.text("orvane.letter.name") == "Minh Anh"; }));
    EXPECT_FALSE(button("New chat"));

    // The computer was turned off.
    startAgain();
    ASSERT_TRUE(sees("About you"));
    ASSERT_TRUE(hasKeyboard());
    // The step stored before the restart was 3, so one Return leads to 4 and not back to the first
    // page.
    expectPage(4, "Return", "Orvane’s language model");
    expectPage(5, "Return", "Try it out");
    expectPage(6, "Return", "Here is what you could ask:");
    EXPECT_TRUE(sees("Ctrl+Alt+Space")) << "the key that is free here";
    // Seeing the last page does not end the setup; the mark comes with the press of Start.
    EXPECT_FALSE(isDone());
    click("Start");
    EXPECT_TRUE(runUntil([this] { return isDone() && !button("Start"); }));

    auto ask = [this] {
        key("ctrl+alt+space");
        ASSERT_TRUE(sees("Search the web"));
        ASSERT_TRUE(hasKeyboard());
        expectRequest({answerOf("Good morning.")});
        type("say good morning");
        click("Send");
        EXPECT_TRUE(sees("Good morning."));
    };
    ask();

    // Whoever used Orvane before it had a setup goes on as ever.
    QFile::remove(mark());
    startAgain();
    // The app sets the mark again by itself and shows none of the pages.
    EXPECT_TRUE(runUntil([this] { return isDone(); }));
    EXPECT_FALSE(button("Continue"));
}

TEST_F(FirstStartTest, AKeyThatIsHeldDownAndADoubleClickTurnOnePage) {
    ASSERT_TRUE(sees("Which language do you speak?"));
    ASSERT_TRUE(hasKeyboard());
    // Waits for the page, then handles all that is waiting and looks again. A second turn that is
    // still on its way shows there: the step would be 2 where 1 is expected.
    auto turnsTo = [this](int page) {
        bool isThere = runUntil([&] { return core->settings.integer("orvane.setup.step") == page; });
        allEvents();
        return isThere && core->settings.integer("orvane.setup.step") == page;
    };
    point("Continue");
    tool({"click", "--repeat", "2", "--delay", "60", "1"});
    EXPECT_TRUE(turnsTo(1));

    // The times are in milliseconds and set by hand, since what counts here is how far apart the
    // events are.
    struct Event {
        QEvent::Type type;
        quint64 time;
        bool isRepeated;
    };
    // sendEvent returns when the window has handled the event, so they arrive in the order of the
    // list with nothing in between.
    auto send = [](std::initializer_list<Event> events) {
        for (auto [type, time, isRepeated] : events) {
            QKeyEvent event(type, Qt::Key_Return, Qt::NoModifier, "\r", isRepeated);
            event.setTimestamp(time);
            QCoreApplication::sendEvent(QGuiApplication::focusWindow(), &event);
        }
    };
    // The last of them as it comes on a busy computer, like a press of its own.
    send({{QEvent::KeyPress, 1000, false},
          {QEvent::KeyRelease, 1500, true},
          {QEvent::KeyPress, 1500, true},
          {QEvent::KeyRelease, 1540, false},
          {QEvent::KeyPress, 1540, false}});
    // Five events and one turn, from 1 to 2. The press at 1000 turns the page, the one at 1500 is
    // marked as repeated, and the one at 1540 is not marked but comes in the same millisecond as
    // the release before it.
    EXPECT_TRUE(turnsTo(2));
    // Here 100 ms lie between the release and the press, so this is a new press and turns the
    // page.
    send({{QEvent::KeyRelease, 1600, false}, {QEvent::KeyPress, 1700, false}});
    EXPECT_TRUE(turnsTo(3));
}

TEST_F(FirstStartTest, AsksForTheKeyringWhenItsPagesAreDone) {
    // Locked after SetUp: the app began with an open keyring and loses it during the setup.
    keychain.lock();
    ASSERT_TRUE(sees("Which language do you speak?"));
    ASSERT_TRUE(hasKeyboard());
    // The ledger needs its key for that, and cannot have it.
    core->kernel->languageMode().set(AppLanguage::vi);
    core->kernel->languageMode().set(AppLanguage::en);
    ASSERT_TRUE(runUntil([&] { return core->vault.status().state == SecretVault::State::needsPermission; }));
    // One Return for each page, and the next only once the step is stored, so that no press falls
    // on a page that is leaving.
    for (int page = 1; page <= 6; ++page) {
        key("Return");
        ASSERT_TRUE(runUntil([&] { return core->settings.integer("orvane.setup.step") == page; }));
    }
    ASSERT_TRUE(sees("Here is what you could ask:"));
    // The need is known since before the first page was turned. Settling gives a notice time to
    // come up, so that its absence counts.
    settle();
    EXPECT_FALSE(button("Allow")) << "it would cover the setup";
    click("Start");
    EXPECT_TRUE(sees("Orvane needs the keyring"));
    // Nobody unlocks the keyring from outside this time; the press alone has to open it.
    click("Allow");
    EXPECT_TRUE(runUntil([&] { return core->vault.status().state == SecretVault::State::open; }));
}

TEST_F(FirstStartTest, ClosedEarlyItLetsThePersonWorkAndComesBack) {
    ASSERT_TRUE(sees("Which language do you speak?"));
    ASSERT_TRUE(hasKeyboard());
    // Closing the window is not finishing: the chat works afterwards, but the mark is missing and
    // the next start shows the pages again.
    QGuiApplication::focusWindow()->close();
    ASSERT_TRUE(runUntil([] { return !button("Continue"); }));
    key("ctrl+alt+space");
    EXPECT_TRUE(sees("Search the web"));
    EXPECT_FALSE(isDone());
    startAgain();
    EXPECT_TRUE(sees("Which language do you speak?"));
}

TEST_F(FirstStartTest, QuittingFromTheSetupStartsNothing) {
    // The program started below does not know the test's temporary folder; its mark lies in the
    // standard one. A mark left there by another test would keep the setup from opening.
    QFile::remove(OrvanePaths::standard(buildIdentifier()).dataRoot + "/.onboarding_done");
    QProcess program;
    program.setProcessChannelMode(QProcess::MergedChannels);
    program.start(ORVANE_PROGRAM, {});
    // The window belongs to another process, where the helpers for this one do not reach. xdotool
    // ends with 0 once it has found a window with this title and process.
    auto isOpen = [&] {
        return QProcess::execute("xdotool", {"search", "--all", "--pid", QString::number(program.processId()),
                                             "--name", "Set up Orvane"})
               == 0;
    };
    ASSERT_TRUE(runUntil(isOpen));
    ::kill(pid_t(program.processId()), SIGTERM);
    EXPECT_TRUE(runUntil([&] { return program.state() == QProcess::NotRunning; }));
    // SIGTERM left to its default would end the process as a crash in the eyes of QProcess. The 0
    // shows that the program left in its own way.
    EXPECT_EQ(program.exitCode(), 0);
    auto output = program.readAll();
    // The other tests take this line of the output as the sign that the program is up. Here it
    // must be missing, as the setup was not finished.
    EXPECT_FALSE(output.contains("Chat shortcut")) << output.data();
}

TEST_F(OrvaneAppTest, StartedAgainItShowsItsChatAndTakesThePlaceOfOneThatQuits) {
    Files::write(OrvanePaths::standard(buildIdentifier()).dataRoot + "/.onboarding_done", {});
    QProcess program;
    program.setProcessChannelMode(QProcess::MergedChannels);
    program.start(ORVANE_PROGRAM, {});
    QByteArray output;
    // Output comes in pieces, so it is gathered: the words could be split between two reads.
    ASSERT_TRUE(runUntil([&] { return (output += program.readAll()).contains("Chat shortcut"); }))
        << output.data();
    // The second start finds the first one running, has it show its chat and ends at once with 0.
    EXPECT_EQ(QProcess::execute(ORVANE_PROGRAM, {}), 0);
    // Asks the window manager which window is active and compares its process with the program's.
    auto hasKeyboard = [&] {
        QProcess front;
        front.start("xdotool", {"getactivewindow", "getwindowpid"});
        front.waitForFinished();
        return front.readAll().trimmed().toLongLong() == program.processId();
    };
    EXPECT_TRUE(runUntil(hasKeyboard));
    // A chat that is open stays.
    EXPECT_EQ(QProcess::execute(ORVANE_PROGRAM, {}), 0);
    // A start that closed the open chat would do so a moment later, so the keyboard is checked
    // after that moment.
    settle();
    EXPECT_TRUE(hasKeyboard());

    ::kill(pid_t(program.processId()), SIGTERM);
    // Started right after SIGTERM, while the first may still be leaving. It has to wait for its
    // place and not give up or hand over to one that quits.
    QProcess next;
    next.setProcessChannelMode(QProcess::MergedChannels);
    next.start(ORVANE_PROGRAM, {});
    EXPECT_TRUE(runUntil([&] { return program.state() == QProcess::NotRunning; }));
    EXPECT_EQ(program.exitStatus(), QProcess::NormalExit);
    EXPECT_EQ(program.exitCode(), 0);
    // Emptied, so that the words awaited below can come from the second program alone.
    output.clear();
    EXPECT_TRUE(runUntil([&] { return (output += next.readAll()).contains("Chat shortcut"); }))
        << output.data();
    ::kill(pid_t(next.processId()), SIGTERM);
    EXPECT_TRUE(runUntil([&] { return next.state() == QProcess::NotRunning; }));
}

static void confirmWindowOf(const QProcess& program) {
    // Only a visible window will do, as the Return that follows goes to whatever is on the screen
    // and has the keyboard.
    EXPECT_TRUE(runUntil([&] {
        auto pid = QString::number(program.processId());
        return QProcess::execute("xdotool",
                                 {"search", "--all", "--onlyvisible", "--pid", pid, "--name", "Orvane"})
               == 0;
    }));
    AtTheScreen::tool({"key", "Return"});
}

TEST_F(OrvaneAppTest, TakesThePlaceOfOneThatHangs) {
    Files::write(OrvanePaths::standard(buildIdentifier()).dataRoot + "/.onboarding_done", {});
    QProcess hanging, next;
    QByteArray output;
    // The first round starts a program and stops it; the second starts another beside it, which
    // asks in a window whether to take its place.
    for (auto* program : {&hanging, &next}) {
        program->setProcessChannelMode(QProcess::MergedChannels);
        program->start(ORVANE_PROGRAM, {});
        if (program == &next) confirmWindowOf(next);
        output.clear();
        ASSERT_TRUE(runUntil([&] { return (output += program->readAll()).contains("Chat shortcut"); }))
            << output.data();
        // A stopped process still exists and keeps what it holds, but it answers nothing. This is
        // done once it is up, so that the next one meets a running program.
        if (program == &hanging) ::kill(pid_t(hanging.processId()), SIGSTOP);
    }
    EXPECT_TRUE(runUntil([&] { return hanging.state() == QProcess::NotRunning; }));
    ::kill(pid_t(next.processId()), SIGTERM);
    EXPECT_TRUE(runUntil([&] { return next.state() == QProcess::NotRunning; }));
}

// What a start says in a window that cannot go on.
static QString refusal(const QProcessEnvironment& environment) {
    // The program has to show its window, take the Return and then end by itself. Both output
    // channels are merged, so the text is found whichever it was written to.
    QProcess program;
    program.setProcessChannelMode(QProcess::MergedChannels);
    program.setProcessEnvironment(environment);
    program.start(ORVANE_PROGRAM, {});
    confirmWindowOf(program);
    EXPECT_TRUE(runUntil([&] { return program.state() == QProcess::NotRunning; }));
    // One is for a start that cannot go on, unlike the 0 of a start that found the app running and
    // handed over to it.
    EXPECT_EQ(program.exitCode(), 1);
    return QString::fromUtf8(program.readAll());
}

// A desktop and a remote session can have a bus each, and the same home.
TEST_F(OrvaneAppTest, InAnotherSessionItSaysThatItRunsAlready) {
    // The test holds the lock on the data folder itself, and on this bus no running app answers.
    // The lock lasts until the end of the test.
    FolderLock running(OrvanePaths::standard(buildIdentifier()).dataRoot);
    auto said = refusal(QProcessEnvironment::systemEnvironment());
    EXPECT_TRUE(said.contains("runs in another session")) << qPrintable(said);
}

TEST_F(OrvaneAppTest, WhereTheDiskWithItsDataIsMissingItDoesNotBeginAnew) {
    // The link leads to a folder that does not exist, as one does whose disk is not there. Making
    // new data in that place would hide the old.
    QFile::link(folder.path("unplugged"), folder.path("share"));
    auto environment = QProcessEnvironment::systemEnvironment();
    environment.insert("XDG_DATA_HOME", folder.path("share"));
    auto said = refusal(environment);
    // The message names the path as the person has set it, not the one to which the link leads.
    EXPECT_TRUE(said.contains("cannot keep its data in " + folder.path("share"))) << qPrintable(said);
}

} // namespace
} // namespace orvane
