/*
 * Tries the Linux platform on a real X desktop that the suite starts once. Each test has its own
 * LinuxPlatform and works through its ports, called computer here, while xterm, Mousepad, small
 * scripts and tools such as xdotool and pactl play the person and the other apps. Effects come
 * later than the calls, so runUntil waits for them and stays checks that a state lasts. What
 * belongs to Wayland meets fakes on D-Bus or a socket pair. Windows, files and environment
 * variables can outlast a test, so several clean up or first wait for a quiet desktop.
 */
#include "platform/linux/LinuxPlatform.h"
#include "base/Files.h"
#include "desktop/FakeService.h"
#include "desktop/RealDesktop.h"
#include "desktop/Typist.h"
#include "platform/Accessibility.h"
#include "platform/AlertSounds.h"
#include "platform/Appearance.h"
#include "platform/Apps.h"
#include "platform/CalendarStore.h"
#include "platform/Clipboard.h"
#include "platform/Contacts.h"
#include "platform/HotKeys.h"
#include "platform/Input.h"
#include "platform/MemorySecrets.h"
#include "platform/Microphone.h"
#include "platform/Power.h"
#include "platform/ScreenPictures.h"
#include "platform/Sound.h"
#include "platform/SpeechOutput.h"
#include "platform/TextRecognition.h"
#include "platform/WiFi.h"
#include "platform/Windows.h"
#include "platform/linux/ButtonGuard.h"
#include "platform/linux/DesktopScale.h"
#include "platform/linux/EvolutionServer.h"
#include "platform/linux/HeldKeys.h"
#include "platform/linux/XServer.h"
#include "platform/linux/wayland/DesktopKeys.h"
#include "platform/linux/wayland/EmulatedInput.h"
#include "platform/linux/wayland/KWinWindows.h"
#include "platform/linux/wayland/KdeHotKeys.h"
#include "platform/linux/wayland/PortalHotKeys.h"
#include "platform/linux/wayland/RemoteControl.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDBusVariant>
#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QImage>
#include <QJSEngine>
#include <QLocalServer>

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstring>

#include <pthread.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>
#include <xcb/xcbext.h>
#include <xcb/xtest.h>

namespace orvane {

// One real desktop for all: its bus can only be joined once.
class LinuxPlatformTest : public testing::Test {
protected:
    static void SetUpTestSuite() { s_desktop = std::make_unique<RealDesktop>(); }
    static void TearDownTestSuite() { s_desktop.reset(); }

    // Writes a desktop entry into the desktop's home. The command stands last, so a caller can add
    // further keys after a line break: "sleep 60\nTerminal=true" gives the entry a Terminal line
    // too.
    static void install(const QString& name, const QByteArray& command) {
        Files::write(s_desktop->home() + "/.local/share/applications/" + name + ".desktop",
                     "[Desktop Entry]\nType=Application\nName=" + name.toUtf8() + "\nExec=" + command + "\n");
    }

    // The first in any of its windows.
    std::optional<ElementHandle> elementOf(const QProcess& program,
                                           const std::function<bool(const ElementTree::Element&)>& fits) {
        // Windows and trees are asked for anew at each call, so a test can poll this while the
        // program is still starting. A program without windows gives nothing, as does one where no
        // element fits.
        for (const auto& window : await(computer.accessibility.windows(int(program.processId())))) {
            auto tree = await(computer.accessibility.tree(window, {}, {}));
            auto found = std::ranges::find_if(tree.elements, fits);
            if (found != tree.elements.end()) return found->handle;
        }
        return {};
    }

    static std::unique_ptr<RealDesktop> s_desktop;
    // Members are built in this order and destroyed in reverse: linux_ is given the clock and the
    // secrets, and computer comes from linux_, so neither may move above what it uses.
    SystemClock clock;
    MemorySecrets secrets;
    LinuxPlatform linux_{clock, secrets};
    Platform computer = linux_.ports();
};
std::unique_ptr<RealDesktop> LinuxPlatformTest::s_desktop;

static bool anyTitleHas(const Platform& computer, const QString& text) {
    return std::ranges::any_of(computer.windows.all(),
                               [&](const Window& one) { return one.title.contains(text); });
}

// What a desktop tells its apps, as Xfce and GNOME do with everything twice as large.
static QByteArray desktopSettings(const std::map<QByteArray, qint32>& numbers) {
    // Takes the number's four bytes as they lie in memory. The leading zero below declares that
    // the lowest byte comes first, so this holds on machines that store numbers that way.
    auto bytes = [](qint32 number) { return QByteArray(reinterpret_cast<const char*>(&number), 4); };
    auto all = bytes(0) + bytes(1) + bytes(qint32(numbers.size()));
    for (const auto& [name, number] : numbers) {
        // The first word of an entry has the kind of value in its low half, zero for a number, and
        // the length of the name in its high half. The name is then filled up to a multiple of
        // four: "Xft/DPI" has 7 letters, and -7 & 3 adds one zero byte.
        all += bytes(qint32(name.size()) << 16) + name + QByteArray(-name.size() & 3, 0) + bytes(7);
        all += bytes(number);
    }
    return all;
}

TEST_F(LinuxPlatformTest, IsDrawnAsLargeAsTheOtherApps) {
    XServer server;
    auto* connection = server.connection();
    EXPECT_EQ(scaleUnknownToQt(server), 1);
    auto window = xcb_generate_id(connection);
    xcb_create_window(connection, 0, window, server.root(), 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, 0, 0,
                      nullptr);
    // Apps read the desktop's settings from the window that owns this selection, so the small
    // window, which is never shown, now stands for the desktop's settings service.
    xcb_set_selection_owner(connection, window, server.atom("_XSETTINGS_S0"), XCB_CURRENT_TIME);
    auto scaleWith = [&](const std::map<QByteArray, qint32>& numbers) {
        auto told = desktopSettings(numbers);
        auto property = server.atom("_XSETTINGS_SETTINGS");
        // The property is replaced as a whole, so no entry of an earlier case is left to change
        // the next one.
        xcb_change_property(connection, XCB_PROP_MODE_REPLACE, window, property, property, 8,
                            uint32_t(told.size()), told.constData());
        return scaleUnknownToQt(server);
    };
    // Font sizes are told in 1024ths of a dot per inch, so 98304 is 96, the usual size. Windows
    // are doubled here and the fonts do not show it, so the 2 has to come from scaleUnknownToQt.
    EXPECT_EQ(scaleWith({{"Gdk/WindowScalingFactor", 2}, {"Xft/DPI", 98304}}), 2);
    // 196608 is 192 dots per inch, twice the unscaled 96. The doubling is already in the font size
    // that Qt reads, and another 2 on top would make everything four times as large.
    EXPECT_EQ(scaleWith({{"Gdk/UnscaledDPI", 98304}, {"Gdk/WindowScalingFactor", 2}, {"Xft/DPI", 196608}}),
              1);
    // 147456 is 144 dots per inch, without a factor for windows: larger fonts alone add nothing
    // here.
    EXPECT_EQ(scaleWith({{"Xft/DPI", 147456}}), 1);
    qputenv("GDK_SCALE", "2");
    EXPECT_EQ(scaleWith({}), 2);
    qputenv("GDK_DPI_SCALE", "0.5");
    EXPECT_EQ(scaleWith({}), 1);
    // The variables belong to the whole process, and tests that run later would otherwise be
    // scaled by them.
    qunsetenv("GDK_SCALE");
    qunsetenv("GDK_DPI_SCALE");
}

// What nobody fetches lies there until Orvane ends, and is searched with every further answer.
TEST_F(LinuxPlatformTest, LeavesNoAnswerUnreadAboutAWindowThatIsGone) {
    XServer server;
    auto* connection = server.connection();
    // A request that does nothing still gets a number, so this one and the next enclose the
    // requests that describe() makes between them.
    auto first = xcb_no_operation(connection).sequence;
    // No window has the id 0, so what the server is asked about it can only fail, and the list
    // comes back empty.
    EXPECT_TRUE(server.describe({0}).empty());
    auto last = xcb_no_operation(connection).sequence;
    // The server answers in order. Once this question has its answer, those to the requests before
    // it have arrived too, and what is still unread can be found without waiting.
    server.pointer();
    for (auto request = first; request < last; ++request) {
        void* answer = nullptr;
        xcb_generic_error_t* error = nullptr;
        // Fills in an answer or an error if one was left behind. Both would then belong to the
        // caller, so they are freed, which does no harm where they are null.
        xcb_poll_for_reply(connection, request, &answer, &error);
        EXPECT_FALSE(answer || error) << request - first;
        std::free(answer);
        std::free(error);
    }
}

TEST_F(LinuxPlatformTest, OpensAnAppBehindTheOneInFrontAndClosesIt) {
    s_desktop->start("xterm", {"-title", "In front"});
    // Staying behind can only be tested if somebody is in front already, so the launch waits for
    // that.
    ASSERT_TRUE(runUntil([&] { return computer.apps.frontmost().has_value(); }));

    auto installed = computer.apps.installed();
    auto editor = std::ranges::find(installed, "org.xfce.mousepad", &InstalledApp::id);
    ASSERT_NE(editor, installed.end());
    EXPECT_EQ(editor->name, "Mousepad");
    await(computer.apps.launch(*editor));
    ASSERT_TRUE(runUntil([&] { return anyTitleHas(computer, "Mousepad"); }));

    auto running = computer.apps.running();
    // A running app carries the id of its desktop entry, which ties what was installed to the
    // process that was started.
    auto app = std::ranges::find(running, editor->id, &App::id);
    ASSERT_NE(app, running.end());
    EXPECT_EQ(app->kind, App::Kind::regular);
    EXPECT_TRUE(computer.apps.isRunning(*app));
    auto inFront = [&] {
        auto app = computer.apps.frontmost();
        return app ? app->name : QString();
    };
    // Mousepad may come forward for a moment as it opens, so this waits for XTerm to be in front
    // again instead of asking once.
    EXPECT_TRUE(runUntil([&] { return inFront() == "XTerm"; }));

    QString activated;
    auto watching = computer.apps.activated.connect([&](const App& now) { activated = now.name; });
    computer.apps.activate(*app);
    // Both are awaited together, since the signal and the answer of frontmost() need not change at
    // the same moment.
    EXPECT_TRUE(runUntil([&] { return activated == "Mousepad" && inFront() == "Mousepad"; }));

    computer.apps.requestQuit(*app);
    EXPECT_TRUE(runUntil([&] { return !computer.apps.isRunning(*app); }));
    EXPECT_FALSE(anyTitleHas(computer, "Mousepad"));
}

// As LibreOffice does: its window comes first, then the question. Whoever types on would answer it.
TEST_F(LinuxPlatformTest, AnAppThatAsksBeforeItClosesTakesTheKeyboardFromNobody) {
    // When asked to close, this program brings its window forward, returns True so that it stays
    // open, and 60 ms later shows a question that comes forward as well. The keyboard is thus
    // taken twice, the second time after a pause.
    auto script = R"(import gi, subprocess
gi.require_version('Gtk', '3.0')
from gi.repository import Gtk, GLib
def forward(window):
    subprocess.run(['xdotool', 'windowactivate', str(window.get_window().get_xid())])
def ask():
    question = Gtk.MessageDialog(transient_for=window, text='Save?', title='Question')
    question.show_all()
    GLib.idle_add(forward, question)
def close(window, event):
    forward(window)
    GLib.timeout_add(60, ask)
    return True
gi.require_version('GdkX11', '3.0')
from gi.repository import GdkX11
window = Gtk.Window(title='Sheet')
window.connect('delete-event', close)
window.show_all()
Gtk.main()
)";
    auto& program = s_desktop->start("env", {"/usr/bin/python3", "-c", script});
    ASSERT_TRUE(runUntil([&] { return anyTitleHas(computer, "Sheet"); }));
    auto running = computer.apps.running();
    auto app = *std::ranges::find(running, int(program.processId()), &App::pid);
    auto notes = s_desktop->start("xterm", {"-title", "Notes"}).processId();
    auto isInFront = [&] { return computer.apps.frontmost().value_or(App()).pid == notes; };
    ASSERT_TRUE(runUntil(isInFront));
    computer.apps.requestQuit(app);
    ASSERT_TRUE(runUntil([&] { return anyTitleHas(computer, "Question"); }));
    EXPECT_TRUE(runUntil(isInFront));
    // Half a second more, with events being handled meanwhile. If the question came forward once
    // more after Notes had the keyboard back, the check that follows would see it.
    QElapsedTimer rest;
    rest.start();
    EXPECT_TRUE(runUntil([&] { return rest.elapsed() > 500; }));
    EXPECT_TRUE(isInFront());
    // The window refuses to close when asked, so the program has to be killed before the next
    // tests.
    program.kill();
    program.waitForFinished();
}

TEST_F(LinuxPlatformTest, WhatComesForwardForAPressBehindThePersonLeavesThemThere) {
    XServer browser;
    auto window = [&](const QString& title) {
        auto all = computer.windows.all();
        auto found = std::ranges::find(all, title, &Window::title);
        return found == all.end() ? Window() : *found;
    };
    // The topmost one may not have the keyboard yet.
    auto isInFront = [&](const QString& title) {
        // A title that is not there gives a Window without an id. Without the first half of the
        // condition, its zero would match an active window of zero, when no window is active.
        auto id = window(title).id;
        return id && browser.activeWindow() == id;
    };
    for (auto title : {"Page", "Menu", "Notes"}) {
        s_desktop->start("xterm", {"-title", title});
        ASSERT_TRUE(runUntil([&] { return isInFront(title); })) << title;
    }
    // Input shortly before a window comes forward makes it count as called by the person. What
    // earlier tests pressed must be long enough ago, or Page would be let through below.
    ASSERT_TRUE(runUntil([&] { return browser.idle() > 1200ms; }));

    auto come = [&] { browser.request("_NET_ACTIVE_WINDOW", xcb_window_t(window("Page").id)); };
    // Notes is in front both before and after, so its place alone proves nothing. Two changes show
    // that Page did come forward and was sent back.
    int changes = 0;
    XEvents events;
    auto watching = events.whenChanged("_NET_ACTIVE_WINDOW", [&] { ++changes; });
    // The work was in Menu and ends at once, while the window that comes forward is Page. So the
    // rule has to outlast the work and to cover an app other than the one named.
    computer.apps.keepBehind({.pid = window("Menu").pid}).end();
    come();
    // There and back.
    EXPECT_TRUE(runUntil([&] { return changes >= 2 && isInFront("Notes"); }));

    // Presses and releases Control, which types no letter, and gives true so that it can be
    // repeated within the condition of runUntil.
    auto isTyping = [&] {
        for (bool isDown : {true, false})
            Typist::press(browser, isDown, XKeys::keycode(browser, Qt::Key_Control));
        return true;
    };
    isTyping();
    come();
    // Now keys are being pressed when Page asks for the front, so it counts as called and stays
    // there.
    EXPECT_TRUE(runUntil([&] { return isTyping() && isInFront("Page"); }));
}

// An app that Orvane has just worked in may come forward by itself, or be called by the person.
TEST_F(LinuxPlatformTest, WhoCallsAnAppByAPanelHasItInFront) {
    // The two windows lie apart: the pointer at 50, 50 rests over Own, while the click at 400, 590
    // hits neither of them.
    s_desktop->start("xterm", {"-title", "Called", "-geometry", "20x5+600+400"});
    ASSERT_TRUE(runUntil([&] { return anyTitleHas(computer, "Called"); }));
    s_desktop->start("xterm", {"-title", "Own", "-geometry", "20x5+10+10"});
    auto inFront = [&] {
        auto all = computer.windows.all();
        return all.empty() ? QString() : all.front().title;
    };
    ASSERT_TRUE(runUntil([&] { return inFront() == "Own"; }));
    auto all = computer.windows.all();
    auto called = std::ranges::find(all, "Called", &Window::title);
    auto running = computer.apps.running();
    auto app = *std::ranges::find(running, called->pid, &App::pid);
    // The loop below does not look at the result, as a window that is sent back quickly may never
    // be seen in front between two looks.
    auto bring = [&] {
        s_desktop->run("xdotool", {"windowactivate", QString::number(called->id)});
        return runUntil([&] { return inFront() == "Called"; }, 2s);
    };
    enum class Way { byItself, byPanel, byKeys };
    for (auto way : {Way::byItself, Way::byPanel, Way::byKeys}) {
        // Each pass begins alike, with the pointer over Own and Own in front, so that only what
        // its own way adds can make the difference.
        s_desktop->run("xdotool", {"mousemove", "50", "50"});
        computer.windows.activate(std::ranges::find(all, "Own", &Window::title)->id);
        ASSERT_TRUE(runUntil([&] { return inFront() == "Own"; }));
        // Ended at once, since the rule under test goes on after the work itself.
        computer.apps.keepBehind(app).end();
        if (way == Way::byPanel) s_desktop->run("xdotool", {"mousemove", "400", "590", "click", "1"});
        if (way == Way::byKeys) s_desktop->run("xdotool", {"keydown", "alt", "key", "F13", "keyup", "alt"});
        bring();
        // The same request ends differently by what came before it. After a mere move of the
        // pointer Called does not keep the front for 300 ms; after a click elsewhere, or Alt with
        // F13, it does.
        EXPECT_EQ(stays([&] { return inFront() == "Called"; }, 300ms), way != Way::byItself) << int(way);
    }
}

// Whatever Orvane works in behind them.
TEST_F(LinuxPlatformTest, ThePersonGetsTheWindowThatTheyCalled) {
    auto open = [&](const QString& title, const QString& place) {
        // The window is found by its process, since a terminal of another test may have the same
        // title.
        auto pid = int(s_desktop->start("xterm", {"-title", title, "-geometry", place}).processId());
        Window opened;
        EXPECT_TRUE(runUntil([&] {
            auto all = computer.windows.all();
            auto found = std::ranges::find(all, pid, &Window::pid);
            if (found != all.end()) opened = *found;
            return found != all.end();
        }));
        return opened;
    };
    // Worked and Own lie at the same place, Own on top, so the pointer at 50, 50 is over the
    // person's window and the worked one is covered by it.
    auto worked = open("Worked", "20x5+10+10"), browser = open("Browser", "20x5+600+400"),
         own = open("Own", "20x5+10+10");
    XServer server;
    auto isInFront = [&](quint64 window) { return server.activeWindow() == window; };
    // Brings about the state from which each case starts: Own in front, the pointer moved but not
    // clicked, and work in Worked that has just ended.
    auto works = [&] {
        computer.windows.activate(own.id);
        EXPECT_TRUE(runUntil([&] { return isInFront(own.id); }));
        s_desktop->run("xdotool", {"mousemove", "50", "50"});
        computer.apps.keepBehind({.pid = worked.pid}).end();
    };
    auto does = [&](const QString& what) { s_desktop->run("xdotool", what.split(' ')); };
    auto rests = [] { stays([] { return true; }, 1200ms); };
    // xdotool does what, then the window comes asks for the front, and it may keep it only where
    // isCalled is set. The reference points to the windows opened above, which outlive the list.
    struct Case {
        QString what;
        const Window& comes;
        bool isSlow, isCalled;
    };
    // Moving the pointer calls nothing, so Own returns. Super, a name and Return start an app by
    // the keyboard, so Worked may come. The click falls on Own, as on a link, and Browser still
    // counts as called when it comes 1.2 seconds later.
    for (const auto& one : {Case{"mousemove 55 55", worked, false, false},
                            {"key Super_L n o t e s Return", worked, false, true},
                            {"mousemove 55 55 click 1", browser, true, true}}) {
        works();
        does(one.what);
        if (one.isSlow) rests();
        // With --sync xdotool waits until the window is active. Without it, the check for Own
        // could pass before anything had come forward.
        does("windowactivate --sync " + QString::number(one.comes.id));
        auto expected = one.isCalled ? one.comes.id : own.id;
        EXPECT_TRUE(runUntil([&] { return isInFront(expected); }, 2s)) << one.what.toStdString();
        EXPECT_TRUE(stays([&] { return isInFront(expected); }, 200ms)) << one.what.toStdString();
    }

    // Its launcher runs first, and the person waits.
    works();
    does("mousemove 700 700 click 1");
    stays([] { return true; }, 200ms);
    // exec keeps the process id, so the window that appears after 1.2 seconds belongs to the
    // process started here, and isWanted can compare the two.
    auto& program = s_desktop->start("sh", {"-c", "sleep 1.2; exec xterm -title Wanted"});
    EXPECT_TRUE(runUntil([&] { return anyTitleHas(computer, "Wanted"); }));
    auto isWanted = [&] { return computer.apps.frontmost().value_or(App()).pid == program.processId(); };
    EXPECT_TRUE(runUntil(isWanted));
    EXPECT_TRUE(stays(isWanted, 200ms));

    works();
    // A window that the person has put away is not to be fetched back, even though Worked comes
    // forward uncalled. It has to stay minimised for half a second.
    does("windowminimize " + QString::number(own.id));
    does("windowactivate --sync " + QString::number(worked.id));
    auto isPutAway = [&] { return server.describe({xcb_window_t(own.id)}).front().minimised; };
    EXPECT_TRUE(stays(isPutAway, 500ms));
}

TEST_F(LinuxPlatformTest, WhoWritesToOrvaneGoesOnThere) {
    auto pid = s_desktop->start("xterm", {"-title", "Worked"}).processId();
    // Gives 0 until the window is there, so it serves first as a condition for runUntil and later
    // as the id.
    auto worked = [&] {
        auto all = computer.windows.all();
        auto found = std::ranges::find(all, int(pid), &Window::pid);
        return found == all.end() ? 0 : found->id;
    };
    ASSERT_TRUE(runUntil(worked));
    auto own = s_desktop->start("xterm", {"-title", "Own"}).processId();
    ASSERT_TRUE(runUntil([&] { return computer.apps.frontmost().value_or(App()).pid == own; }));
    XServer chat;
    computer.apps.keepBehind({.pid = int(pid)}).end();
    auto* connection = chat.connection();
    // The window is made by the test's own process, as Orvane's chat would be, so the platform has
    // to take it for one of its own.
    auto window = xcb_generate_id(connection);
    xcb_create_window(connection, 0, window, chat.root(), 0, 0, 300, 100, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, 0,
                      0, nullptr);
    xcb_map_window(connection, window);
    xcb_flush(connection);
    auto hasKeyboard = [&] { return chat.activeWindow() == window; };
    ASSERT_TRUE(runUntil(hasKeyboard));
    settle();
    auto comesForward = [&] {
        s_desktop->run("xdotool", {"windowactivate", "--sync", QString::number(worked())});
    };
    // The person is in Orvane's window when Worked comes, and has to get the keyboard back there,
    // not in Own, the app they used before.
    comesForward();
    EXPECT_TRUE(runUntil(hasKeyboard, 2s));
    EXPECT_TRUE(stays(hasKeyboard, 200ms));

    // And then in their own app.
    xcb_destroy_window(connection, window);
    xcb_flush(connection);
    auto isOwn = [&] { return computer.apps.frontmost().value_or(App()).pid == own; };
    ASSERT_TRUE(runUntil(isOwn));
    settle();
    comesForward();
    EXPECT_TRUE(runUntil(isOwn, 2s));
    EXPECT_TRUE(stays(isOwn, 200ms));
}

TEST_F(LinuxPlatformTest, WhoTypesWithoutAPauseLosesNoKeyToAnAppThatOpens) {
    TemporaryFolder folder;
    auto notes = folder.path("notes");
    // The terminal passes on each key as it is typed, without waiting for the end of a line and
    // without showing it, and cat writes it to the file. The file appears when the shell starts
    // cat, so its existence tells that keys can be recorded.
    s_desktop->start("xterm",
                     {"-title", "Notes", "-e", "sh", "-c", "stty -icanon -echo; exec cat > " + notes});
    // More than a question: where Notes is open but not on top, each call also brings it forward.
    // Polling it therefore wins the front back from an app that took it.
    auto hasKeyboard = [&] {
        auto all = computer.windows.all();
        auto window = std::ranges::find(all, "Notes", &Window::title);
        if (window != all.end() && window != all.begin()) computer.windows.activate(window->id);
        return !all.empty() && window == all.begin() && computer.apps.frontmost() && QFileInfo::exists(notes);
    };
    // Other apps may still be coming and going.
    ASSERT_TRUE(runUntil([&] { return hasKeyboard() && stays(hasKeyboard, 200ms); }));

    // Types beside the test from here until end(), with 4 ms between keys. The capitals need
    // Shift, so a lost press or release of that shows as well as a lost letter.
    Typist person("the Quick BROWN fox jumps OVER the lazy dog ", [](QChar, int) { return 4ms; });
    auto installed = computer.apps.installed();
    for (auto [id, title] : {std::pair("org.xfce.mousepad", "Mousepad"), {"debian-uxterm", "uxterm"}}) {
        auto wanted = std::ranges::find(installed, id, &InstalledApp::id);
        ASSERT_NE(wanted, installed.end());
        await(computer.apps.launch(*wanted));
        EXPECT_TRUE(runUntil([&] { return anyTitleHas(computer, title); }));
        // Until it has done whatever it does at its start.
        EXPECT_TRUE(stays([&] { return anyTitleHas(computer, title); }, 500ms));
    }
    // end() gives back what was typed, and the file has to equal it in full. One letter missing,
    // doubled or out of order is enough to fail.
    auto typed = person.end().toUtf8();
    EXPECT_TRUE(runUntil([&] { return Files::read(notes) == typed; }, 5s))
        << typed.constData() << "\n"
        << Files::read(notes).value_or("").constData();
    // Both apps are asked to close, as windows that stay open would compete for the keyboard in
    // the tests that follow.
    for (const auto& app : computer.apps.running()) {
        if (app.id == "org.xfce.mousepad" || app.id.startsWith("debian")) computer.apps.requestQuit(app);
    }
}

TEST_F(LinuxPlatformTest, NobodyHearsThatAMenuIsLookedFor) {
    auto pid = s_desktop->start("xterm", {"-title", "Typing"}).processId();
    // Apps of earlier tests may still be closing.
    auto hasKeyboard = [&] { return computer.apps.frontmost().value_or(App()).pid == pid; };
    ASSERT_TRUE(runUntil([&] { return hasKeyboard() && stays(hasKeyboard, 200ms); }));
    XServer other;
    auto* connection = other.connection();
    // Changes are listened for at the window that has the keyboard now, and this answer names it.
    XReply<xcb_get_input_focus_reply_t> focus(
        xcb_get_input_focus_reply(connection, xcb_get_input_focus(connection), nullptr));
    // As toolkits hear of it.
    XReply<xcb_input_xi_query_version_reply_t> version(
        xcb_input_xi_query_version_reply(connection, xcb_input_xi_query_version(connection, 2, 2), nullptr));
    // The mask of events has to follow directly after the head in memory, and the 1 in the head
    // says that it is one word long. Only the head is passed on, and xcb reads on from there.
    struct {
        xcb_input_event_mask_t head{XCB_INPUT_DEVICE_ALL_MASTER, 1};
        uint32_t events = XCB_INPUT_XI_EVENT_MASK_FOCUS_OUT;
    } wanted;
    xcb_input_xi_select_events(connection, focus->focus, 1, &wanted.head);
    // Waits for an answer, so the server has taken note of the wish for events before the first
    // look for a menu. Otherwise an early change could go unheard and the test would pass for no
    // reason.
    other.pointer();
    for (int i = 0; i < 5; ++i) EXPECT_FALSE(computer.input.menuHasKeyboard());
    // Another round trip: focus events sent during the five looks have arrived by now, and the
    // loop finds them without waiting.
    other.pointer();
    while (XReply<xcb_generic_event_t> event{xcb_poll_for_event(connection)}) {
        const auto& change = reinterpret_cast<const xcb_input_focus_out_event_t&>(*event);
        // A look that seized the keyboard would move the focus in the mode of a grab, and the
        // window in front would hear of it. Finding no event at all passes too.
        EXPECT_EQ(change.mode, XCB_INPUT_NOTIFY_MODE_NORMAL);
    }
}

// Opens and closes a menu again and again. As in GTK, it has the keyboard for a moment before and after it can be seen.
static void openMenus(std::stop_token stop, std::chrono::microseconds unseen,
                      const std::function<void(bool isOpen)>& wait) {
    // The menu has a connection of its own, since it runs in a thread beside the test. Each round
    // takes the keyboard, waits unseen, shows the window, hides it, waits again and only then lets
    // go. So there are moments when the keyboard is held and no menu can be seen.
    XServer other;
    auto* connection = other.connection();
    // The window manager leaves such a window alone, as it does menus: it gives it no frame and
    // does not make it the active one.
    constexpr uint32_t unmanaged = 1;
    auto window = xcb_generate_id(connection);
    xcb_create_window(connection, 0, window, other.root(), 0, 0, 9, 9, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, 0,
                      XCB_CW_OVERRIDE_REDIRECT, &unmanaged);
    while (!stop.stop_requested()) {
        // Fetching the answer makes sure that the server has dealt with the grab before the window
        // is mapped. Whether it was granted is not looked at.
        XReply<xcb_grab_keyboard_reply_t> taken(
            xcb_grab_keyboard_reply(connection,
                                    xcb_grab_keyboard(connection, false, other.root(), XCB_CURRENT_TIME,
                                                      XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC),
                                    nullptr));
        std::this_thread::sleep_for(unseen);
        xcb_map_window(connection, window);
        xcb_flush(connection);
        // wait sets the pace and lets a caller count: true stands for the time the menu is open,
        // false for the pause until the next.
        wait(true);
        xcb_unmap_window(connection, window);
        xcb_flush(connection);
        std::this_thread::sleep_for(unseen);
        xcb_ungrab_keyboard(connection, XCB_CURRENT_TIME);
        xcb_flush(connection);
        wait(false);
    }
}

// One that closes by itself leaves the key to whatever is in front.
TEST_F(LinuxPlatformTest, TheKeyThatClosesAMenuReachesNothingElse) {
    TemporaryFolder folder;
    auto notes = folder.path("notes");
    // The word begun shows that the file is ready, and whatever is typed later stands after it.
    s_desktop->start("xterm", {"-title", "Below a menu", "-e", "sh", "-c",
                               "stty -icanon -echo; echo begun > " + notes + "; exec cat >> " + notes});
    // Apps of earlier tests may still be closing, and leave the keyboard to somebody else.
    auto hasKeyboard = [&] {
        auto all = computer.windows.all();
        auto window = std::ranges::find(all, "Below a menu", &Window::title);
        if (window != all.end() && window != all.begin()) computer.windows.activate(window->id);
        return !all.empty() && window == all.begin() && Files::read(notes) == "begun\n";
    };
    ASSERT_TRUE(runUntil([&] { return hasKeyboard() && stays(hasKeyboard, 300ms); }));
    // With no unseen time and 200 microseconds for each state, the menu changes so often that the
    // calls of closeMenu meet it in different states, also just as it closes by itself.
    std::jthread menu(openMenus, 0us,
                      [](bool) { std::this_thread::sleep_for(std::chrono::microseconds(200)); });
    int closed = 0;
    // Only calls that report a closed menu are counted; the others are simply tried again. The
    // limit of 30,000 tries ends the loop if menus are never closed.
    for (int tries = 0; closed < 300 && tries < 30'000; ++tries)
        closed += computer.input.closeMenu(::getpid());
    ASSERT_EQ(closed, 300);
    // The menu belongs to this process. Asked about the parent instead, closeMenu has to leave it
    // alone, though a menu is open again and again meanwhile.
    for (int i = 0; i < 300; ++i) EXPECT_FALSE(computer.input.closeMenu(::getppid())) << "it is not theirs";
    // Alt held down stands for a person who is switching windows. A key sent at that moment would
    // become part of their shortcut.
    s_desktop->run("xdotool", {"keydown", "alt"});
    for (int i = 0; i < 300; ++i)
        EXPECT_FALSE(computer.input.closeMenu(::getpid())) << "the person goes to another window";
    s_desktop->run("xdotool", {"keyup", "alt"});
    // Assigning an empty thread asks the old one to stop and waits for its end, so from here on no
    // menu is opened.
    menu = {};
    EXPECT_FALSE(computer.input.closeMenu(::getpid()));
    // A key that leaked from the closings above would stand in the file between begun and this
    // letter, so "begun\na" answers for them all at once.
    EXPECT_TRUE(computer.input.press(Qt::Key_A));
    EXPECT_TRUE(runUntil([&] { return Files::read(notes) == "begun\na"; }, 5s))
        << Files::read(notes).value_or("").constData();
}

TEST_F(LinuxPlatformTest, WhoGoesToAnotherWindowWhileTheirKeysAreHeldTypesThere) {
    TemporaryFolder folder;
    for (auto title : {"Other", "Own"}) {
        // Each terminal writes to a file named after its title, so the files tell which window got
        // the keys.
        s_desktop->start("xterm", {"-title", title, "-e", "sh", "-c",
                                   "stty -icanon -echo; exec cat > " + folder.path(title)});
        ASSERT_TRUE(runUntil([&] {
            auto all = computer.windows.all();
            return !all.empty() && all.front().title == title && QFileInfo::exists(folder.path(title));
        }));
    }
    XServer server;
    // Plays the strokes in the given order, true for down and false for up, with 20 ms after each,
    // as a hand would.
    auto press = [&](std::vector<std::pair<bool, Qt::Key>> strokes) {
        for (auto [isDown, key] : strokes) {
            Typist::press(server, isDown, XKeys::keycode(server, key));
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        }
    };
    // Alt with Tab goes to the window used before, so with Own in front the first pass leads to
    // Other and the second back to Own. The first runs under held keys, the second under
    // keepBehind.
    for (auto wanted : {"Other", "Own"}) {
        {
            bool isBehind = wanted == std::string_view("Own");
            // Lives for the inner block only. The hold is over before the front is checked, and
            // the switch has to survive its end.
            Subscription keys;
            if (isBehind) {
                keys = computer.apps.keepBehind({.pid = 1});
            } else {
                keys = await(computer.input.holdPersonsKeys());
            }
            press({{true, Qt::Key_Alt}, {true, Qt::Key_Tab}});
            if (isBehind) settle();
            press({{false, Qt::Key_Tab}, {false, Qt::Key_Alt}});
        }
        EXPECT_TRUE(runUntil([&] { return computer.windows.all().front().title == wanted; }, 3s)) << wanted;
        // The letters come after the switch and have to reach the new window, both of them and in
        // order. With Alt still stuck they would not arrive as plain letters.
        press({{true, Qt::Key_A}, {false, Qt::Key_A}, {true, Qt::Key_B}, {false, Qt::Key_B}});
        EXPECT_TRUE(runUntil([&] { return Files::read(folder.path(wanted)) == "ab"; }, 5s))
            << wanted << Files::read(folder.path(wanted)).value_or("").constData();
    }
}

// However late it opens, and however often.
TEST_F(LinuxPlatformTest, AMenuBehindThePersonGetsNoneOfTheirKeys) {
    TemporaryFolder folder;
    auto notes = folder.path("notes");
    auto pid = s_desktop
                   ->start("xterm", {"-title", "Beside a menu", "-e", "sh", "-c",
                                     "stty -icanon -echo; exec cat > " + notes})
                   .processId();
    auto hasKeyboard = [&] {
        return computer.apps.frontmost().value_or(App()).pid == pid && QFileInfo::exists(notes);
    };
    ASSERT_TRUE(runUntil([&] { return hasKeyboard() && stays(hasKeyboard, 200ms); }));
    // HeldKeys is used directly here, without the port, so that the guard can be told which window
    // is the person's and which processes are at work.
    HeldKeys keys;
    auto held = keys.hold();
    await(keys.areHeld());
    // theirs is the window that has the keyboard now. isWorks claims this very process, since
    // openMenus runs in it and its menus are to pass for those of the app being worked in.
    keys.guard(HeldKeys::Guard{.theirs = XServer().activeWindow(),
                               .isWorks = [](int process) { return process == ::getpid(); }});
    // The hold ends but the guard has been set. What is tested is the time after that, when a menu
    // of the app at work can still seize the keyboard.
    held.end();
    std::atomic<int> opened = 0;
    std::jthread menu(openMenus, 5ms, [&](bool isOpen) {
        // The menu stays open for 0 to 29 ms and pauses for 0 to 6 ms, while keys come every 4 ms,
        // so it opens and closes at shifting moments within the typing. This thread counts and the
        // test's thread reads, hence the atomic.
        std::this_thread::sleep_for(std::chrono::milliseconds(isOpen ? opened % 30 : opened++ % 7));
    });
    Typist person("the Quick BROWN fox jumps OVER the lazy dog ", [](QChar, int) { return 4ms; });
    EXPECT_TRUE(runUntil([&] { return opened > 150; }));
    menu = {};
    auto typed = person.end().toUtf8();
    // Keys that were kept back may come late, so there are 20 seconds for them, but in the end the
    // text has to be complete and in order.
    EXPECT_TRUE(runUntil([&] { return Files::read(notes) == typed; }, 20s))
        << typed.constData() << "\n"
        << Files::read(notes).value_or("").constData();
}

// However long the person's keys have waited by then.
TEST_F(LinuxPlatformTest, AnAppThatComesForwardAfterTheWorkGetsNoneOfTheirKeys) {
    TemporaryFolder folder;
    for (auto title : {"Worked", "Own"}) {
        s_desktop->start("xterm", {"-title", title, "-e", "sh", "-c",
                                   "stty -icanon -echo; exec cat > " + folder.path(title)});
        auto isReady = [&] {
            auto all = computer.windows.all();
            return !all.empty() && all.front().title == title && QFileInfo::exists(folder.path(title));
        };
        // Apps of earlier tests may still be closing.
        ASSERT_TRUE(runUntil([&] { return isReady() && stays(isReady, 300ms); }));
    }
    auto all = computer.windows.all();
    auto worked = *std::ranges::find(all, "Worked", &Window::title);
    XServer server;
    // Both the hold and keepBehind are still in force when Worked comes forward below; only the
    // hold is ended by hand.
    auto keys = await(computer.input.holdPersonsKeys());
    auto behind = computer.apps.keepBehind({.pid = worked.pid});
    for (bool isDown : {true, false}) Typist::press(server, isDown, XKeys::keycode(server, Qt::Key_A));
    // Lets 3.2 seconds pass with events being handled, so the letter has already been waiting for
    // a long time when the hold ends.
    stays([] { return true; }, 3200ms);
    server.request("_NET_ACTIVE_WINDOW", xcb_window_t(worked.id));
    // No event loop runs meanwhile, as when Orvane is busy.
    QDeadlineTimer end(5000);
    while (server.focus() != worked.id && !end.hasExpired()) std::this_thread::yield();
    // Worked has the keyboard at this moment and the letter is not delivered yet. Own has to be
    // back in front before the letter goes out, or it would be typed into the wrong window.
    keys.end();
    std::this_thread::sleep_for(100ms);
    EXPECT_TRUE(runUntil([&] { return Files::read(folder.path("Own")) == "a"; }, 5s))
        << Files::read(folder.path("Own")).value_or("?").toStdString();
    // Empty, not missing: cat made the file at its start, so this says that not a single key got
    // into Worked.
    EXPECT_EQ(Files::read(folder.path("Worked")), "");
}

// Alone it opens menus, and the next letters choose in them.
TEST_F(LinuxPlatformTest, AltIsNeverPressedAloneWhereThePersonsKeysAreHeld) {
    XServer app;
    auto* connection = app.connection();
    auto window = xcb_generate_id(connection);
    constexpr uint32_t keys = XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE;
    // This window listens for keys itself, so the exact order of presses and releases can be read,
    // which the text in a terminal would not show.
    xcb_create_window(connection, 0, window, app.root(), 0, 0, 300, 100, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, 0,
                      XCB_CW_EVENT_MASK, &keys);
    xcb_map_window(connection, window);
    xcb_flush(connection);
    ASSERT_TRUE(runUntil([&] { return app.activeWindow() == window; }));
    settle();

    XServer server;
    auto alt = XKeys::keycode(server, Qt::Key_Alt);
    // Alt goes down before the hold and comes up during it. The app has seen the press, so it has
    // to get a release as well, though the keyboard was taken from it in between.
    Typist::press(server, true, alt);
    EXPECT_TRUE(await(computer.input.holdPersonsKeys()));
    Typist::press(server, false, alt);
    std::vector<std::pair<bool, xcb_keycode_t>> strokes;
    // Empties the queue into strokes and is true while the last stroke is the release of Alt.
    // Called again and again by stays, it also collects what comes after that.
    auto isUp = [&] {
        while (XReply<xcb_generic_event_t> event{xcb_poll_for_event(connection)}) {
            // The highest bit only marks an event that another program has sent, and is no part of
            // its kind.
            auto kind = event->response_type & 0x7F;
            const auto& stroke = reinterpret_cast<const xcb_key_press_event_t&>(*event);
            if (kind == XCB_KEY_PRESS || kind == XCB_KEY_RELEASE)
                strokes.push_back({kind == XCB_KEY_PRESS, stroke.detail});
        }
        return !strokes.empty() && strokes.back() == std::pair(false, alt);
    };
    EXPECT_TRUE(runUntil([&] { return stays(isUp, 300ms); }, 5s));
    // A press of Alt directly followed by its release is what opens a menu. Another stroke in
    // between prevents that, so each pair of neighbours is looked at.
    for (size_t i = 1; i < strokes.size(); ++i)
        EXPECT_FALSE(strokes[i - 1] == std::pair(true, alt) && strokes[i] == std::pair(false, alt));
    xcb_destroy_window(connection, window);
    xcb_flush(connection);
}

// No event loop runs after that, as when Orvane hangs.
TEST_F(LinuxPlatformTest, GivesTheKeyboardBackWhateverKeepsItself) {
    XServer other;
    // Tries to take the keyboard as somebody else would, and asks to let it go again straight
    // away, so that the question itself does not keep it.
    auto isFree = [&] {
        auto* connection = other.connection();
        constexpr uint32_t events = XCB_INPUT_XI_EVENT_MASK_KEY_PRESS;
        XReply<xcb_input_xi_grab_device_reply_t> taken(xcb_input_xi_grab_device_reply(
            connection,
            xcb_input_xi_grab_device(connection, other.root(), XCB_CURRENT_TIME, XCB_NONE,
                                     Typist::ownKeyboard, XCB_INPUT_GRAB_MODE_22_ASYNC,
                                     XCB_INPUT_GRAB_MODE_22_ASYNC, false, 1, &events),
            nullptr));
        xcb_input_xi_ungrab_device(connection, XCB_CURRENT_TIME, Typist::ownKeyboard);
        return taken && taken->status == XCB_GRAB_STATUS_SUCCESS;
    };
    // The limit is set to half a second, so that the test need not wait for the usual one.
    HeldKeys keys(500ms);
    auto held = keys.hold();
    await(keys.areHeld());
    EXPECT_FALSE(isFree());
    // The wait below handles no events, so the keyboard has to be let go by something that does
    // not depend on this thread. Ten seconds bound the wait.
    QDeadlineTimer end(10'000);
    while (!isFree() && !end.hasExpired()) std::this_thread::yield();
    EXPECT_TRUE(isFree());
}

TEST_F(LinuxPlatformTest, AnotherKeyboardLayoutCostsNoTime) {
    // One short hold sets HeldKeys to work. For the rest of the test it has nothing to do, but it
    // is still there when the layout changes.
    HeldKeys keys;
    { auto held = keys.hold(); }
    XServer server;
    constexpr xcb_keycode_t unused = 250;
    constexpr xcb_keysym_t none = 0;
    // The server tells its clients of a changed mapping. This change gives the unused key no
    // symbol, so typing in other tests is not affected.
    xcb_change_keyboard_mapping(server.connection(), 1, unused, 1, &none);
    xcb_flush(server.connection());
    std::this_thread::sleep_for(100ms);
    // std::clock counts the processor time of the whole process, not the time that passes.
    // Sleeping for 400 ms costs nearly none, so 0.1 seconds used would mean a thread that runs
    // without rest.
    auto used = std::clock();
    std::this_thread::sleep_for(400ms);
    EXPECT_LT(std::clock() - used, CLOCKS_PER_SEC / 10);
}

TEST_F(LinuxPlatformTest, LeavesCapitalsLockedThatThePersonIsJustLocking) {
    XServer server;
    auto isLocked = [&] {
        XReply<xcb_query_pointer_reply_t> state(xcb_query_pointer_reply(
            server.connection(), xcb_query_pointer(server.connection(), server.root()), nullptr));
        return state && state->mask & XCB_MOD_MASK_LOCK;
    };
    constexpr xcb_keysym_t capsLock = 0xFFE5;
    auto key = XKeys::keycode(server, capsLock);
    // The first pass locks and the second unlocks. Both times the hold begins between press and
    // release, and the lock has to end up as the person was about to set it.
    for (bool locks : {true, false}) {
        Typist::press(server, true, key);
        {
            HeldKeys keys;
            auto held = keys.hold();
            await(keys.areHeld());
            Typist::press(server, false, key);
        }
        // HeldKeys is gone by now, so this is the state that remains after the keyboard was given
        // back.
        EXPECT_EQ(isLocked(), locks);
    }
}

// Nobody looks into a window, clicks or types there that is not on these lists.
TEST_F(LinuxPlatformTest, AnotherProcessOfOrvaneIsNoApp) {
    // The name of the program file makes this xterm pass for a process of Orvane; its window is
    // otherwise an ordinary one.
    auto program = s_desktop->home() + "/orvane";
    ASSERT_TRUE(QFile::copy("/usr/bin/xterm", program));
    auto pid = s_desktop->start(program, {"-title", "Orvane settings"}).processId();
    XServer server;
    // Asks the server directly, since the ports are expected not to tell of this window at all.
    auto isInFront = [&] {
        auto windows = server.describe({server.activeWindow()});
        return !windows.empty() && windows.front().pid == pid;
    };
    ASSERT_TRUE(runUntil(isInFront));
    EXPECT_FALSE(anyTitleHas(computer, "Orvane settings"));
    // Nothing is given, although a window is in front, rather than an app that lies behind it.
    EXPECT_FALSE(computer.apps.frontmost());
    EXPECT_EQ(std::ranges::count(computer.apps.running(), int(pid), &App::pid), 0);
}

TEST_F(LinuxPlatformTest, KnowsAppsThatHaveNoWindowsOfTheirOwn) {
    install("Waiter", "sleep 60\nTerminal=true");
    install("Script", "python3 script.py");
    // An App with the process id 0 stands for one that is not running.
    auto running = [&](const QString& name) {
        auto all = computer.apps.running();
        auto found = std::ranges::find(all, name, &App::name);
        return found == all.end() ? App() : *found;
    };
    auto installed = computer.apps.installed();
    await(computer.apps.launch(*std::ranges::find(installed, "Waiter", &InstalledApp::id)));
    ASSERT_TRUE(runUntil([&] { return running("Waiter").pid != 0; })) << "in a terminal";

    // Old apps do not say to which process their windows belong.
    XServer server;
    // Takes the property from all windows that are open now, so the way from a window to its
    // process has to be found by other means. Waiter must still be known, and must still close
    // when asked.
    for (const auto& window : server.windows())
        xcb_delete_property(server.connection(), window.id, server.atom("_NET_WM_PID"));
    xcb_flush(server.connection());
    auto waiter = running("Waiter");
    ASSERT_NE(waiter.pid, 0);
    computer.apps.requestQuit(waiter);
    EXPECT_TRUE(runUntil([&] { return !computer.apps.isRunning(waiter); }));

    // Script also runs by python3, but with other arguments. If the name of the program alone
    // decided, this process would pass for Script.
    s_desktop->start("python3", {"-c", "input()"});
    EXPECT_EQ(running("Script").pid, 0) << "python runs for others too";
}

// In a Wayland session LibreOffice calls itself "soffice", whichever of its apps it is.
TEST_F(LinuxPlatformTest, KnowsAnAppByTheTitleOfItsWindowWhereNothingElseTells) {
    // The process is python and calls itself soffice. Only the end of the title names an installed
    // app, so the id of Mousepad can come from nowhere else.
    auto script = R"(import gi
gi.require_version('Gtk', '3.0')
from gi.repository import Gtk, GLib
GLib.set_prgname('soffice')
Gtk.Window(title='Letter — Mousepad').show_all()
Gtk.main()
)";
    auto& program = s_desktop->start("env", {"/usr/bin/python3", "-c", script});
    EXPECT_TRUE(runUntil([&] {
        auto running = computer.apps.running();
        auto app = std::ranges::find(running, int(program.processId()), &App::pid);
        return app != running.end() && app->id == "org.xfce.mousepad";
    }));
    program.kill();
    program.waitForFinished();
}

TEST_F(LinuxPlatformTest, StartsAppsWithoutCopyingItselfAndLeavesNothingOfThem) {
    // The handler runs before each fork() of this process and cannot be taken back, so the counter
    // is static and outlives the test. A program started in another way than by fork() leaves it
    // at zero.
    static int forks = 0;
    ::pthread_atfork([] { ++forks; }, nullptr, nullptr);
    auto installed = computer.apps.installed();
    auto terminal = std::ranges::find(installed, "debian-xterm", &InstalledApp::id);
    ASSERT_NE(terminal, installed.end());
    auto app = await(computer.apps.launch(*terminal));
    EXPECT_EQ(forks, 0) << "with a model in memory the windows would freeze";
    ASSERT_TRUE(computer.apps.isRunning(app));
    computer.apps.terminate(app);
    // A process that has ended keeps its folder in /proc until its parent asks how it ended, so
    // the folder goes only once that was done.
    auto folder = "/proc/" + QString::number(app.pid);
    EXPECT_TRUE(runUntil([&] { return !QFileInfo::exists(folder); })) << "its end is asked for";
}

TEST_F(LinuxPlatformTest, OpensLinksWithTheBrowserThatThePersonChose) {
    auto home = s_desktop->home();
    install("Another", "true %u\nMimeType=x-scheme-handler/https;");
    // It leaves a folder that is called like the page.
    install("Chosen", "mkdir -p %u\nMimeType=x-scheme-handler/https;");
    // Both entries accept https, so this list is what decides between them. Another would leave no
    // trace, as it only runs true.
    Files::write(home + "/.config/mimeapps.list",
                 "[Default Applications]\nx-scheme-handler/https=Chosen.desktop\n");
    await(computer.apps.open(QUrl("https://example.com/a")));
    EXPECT_TRUE(runUntil([&] { return QFileInfo::exists(home + "/https:/example.com/a"); }));
    // No app here takes gopher links, and that has to be an error rather than silence.
    EXPECT_THROW(await(computer.apps.open(QUrl("gopher://example.com"))), Error);
}

TEST_F(LinuxPlatformTest, ReadsTheClipboardOfOtherAppsWhateverItsLength) {
    // Asks before anything was copied, so a test that fills the clipboard must not run ahead of
    // this one on the shared desktop.
    EXPECT_EQ(await(computer.clipboard.text()), "");
    // Longer than the server takes at once.
    auto text = QString("Tiếng Việt, ").repeated(200'000);
    // Twelve characters, 200,000 times, make 2.4 million. xclip reads them from a file, as they
    // would be too long for an argument.
    Files::write(s_desktop->home() + "/text", text.toUtf8());
    s_desktop->run("xclip", {"-selection", "clipboard", "-in", s_desktop->home() + "/text"});
    // xclip takes over the clipboard a little after its start, so until then the old content can
    // still come back.
    EXPECT_TRUE(runUntil([&] { return await(computer.clipboard.text()) == text; }));
}

TEST_F(LinuxPlatformTest, SetsVolumeAndMute) {
    EXPECT_TRUE(await(computer.sound.setLevel(0.3)));
    EXPECT_TRUE(await(computer.sound.setMuted(true)));
    // The level is compared with a little room, as the sound service keeps volumes in steps of its
    // own and not as fractions.
    auto state = await(computer.sound.state());
    ASSERT_TRUE(state);
    EXPECT_NEAR(state->level, 0.3, 0.01);
    EXPECT_TRUE(state->muted);
    // Asked once more through pactl, so a port that only remembered what it was told would not
    // pass.
    EXPECT_TRUE(s_desktop->run("pactl", {"get-sink-volume", "speaker"}).contains("30%"));
}

// A microphone that hears what is played into the output "mouth".
TEST_F(LinuxPlatformTest, HearsAndSpeaks) {
    // Gives the description of the error, or an empty text if the microphone did start.
    auto failure = [&](Microphone::Options options) {
        try {
            await(computer.microphone.start(options, [](auto&) {}));
        } catch (const Error& error) {
            return error.description;
        }
        return QString();
    };
    // Has to come before the modules below are loaded, while the desktop has no microphone yet.
    EXPECT_EQ(failure({}), "There is no microphone.");
    int changes = 0;
    auto watching = computer.microphone.configurationChanged.connect([&] { ++changes; });
    // What is played into mouth comes out of its monitor, and the second module offers that as the
    // source ear. So the test can speak into the microphone with paplay.
    s_desktop->run("pactl", {"load-module", "module-null-sink", "sink_name=mouth"});
    s_desktop->run("pactl",
                   {"load-module", "module-remap-source", "master=mouth.monitor", "source_name=ear"});
    s_desktop->run("pactl", {"set-default-source", "ear"});
    // Orvane's own voice goes to the speaker and not to mouth, or the microphone would pick it up
    // directly.
    s_desktop->run("pactl", {"set-default-sink", "speaker"});
    EXPECT_TRUE(runUntil([&] { return changes > 0; })) << "one was plugged in";

    auto voices = await(computer.speechOutput.voices());
    auto speaks = [&](const QString& language) {
        return std::ranges::count(voices, language, &SpeechOutput::Voice::language) > 0;
    };
    EXPECT_TRUE(speaks("en-US") && speaks("vi"));

    auto isHeard = [&] { return s_desktop->run("pactl", {"list", "short", "sink-inputs"}).size() > 0; };
    // As an Orvane that was killed leaves it.
    s_desktop->run("pactl", {"load-module", "module-null-source", "source_name=orvane_microphone"});
    for (bool processing : {false, true}) {
        // Samples can arrive on another thread while the test reads these two, so both are atomic.
        std::atomic<float> loudest = 0;
        std::atomic<int> heard = 0;
        await(computer.microphone.start({.voiceProcessing = processing}, [&](const Samples& samples) {
            for (float sample : samples) loudest = std::max(loudest.load(), std::abs(sample));
            heard += int(samples.size());
        }));
        // Half a second of samples is awaited first. Otherwise the loudness below would be small
        // simply because nothing had been heard yet.
        EXPECT_TRUE(runUntil([&] { return heard > samplesPerSecond / 2; }));
        EXPECT_LT(loudest, 0.01f);
        if (!processing) {
            // The module of this name was loaded by hand above, and starting the microphone has to
            // clear it away.
            EXPECT_FALSE(s_desktop->run("pactl", {"list", "short", "modules"}).contains("orvane_microphone"));
            // The first pass leaves its microphone running, so the second start also has to
            // replace one that is already open.
            continue;
        }
        // Somebody in the room.
        s_desktop->start("sh", {"-c", "espeak-ng --stdout 'Hello, who is there?' | paplay --device=mouth"});
        EXPECT_TRUE(runUntil([&] { return loudest > 0.1f; }));
        computer.microphone.stop();
        EXPECT_TRUE(runUntil([&] { return !isHeard(); }));
    }

    QElapsedTimer time;
    time.start();
    await(computer.speechOutput.say({.text = "Good morning to you.", .voice = "en-US"}, {}));
    // The sentence takes more than 0.8 seconds to say. An earlier return would mean that it was
    // only handed over and not yet heard.
    EXPECT_GT(time.elapsed(), 800) << "it returns when it was heard";
    std::stop_source stop;
    auto speaking =
        computer.speechOutput.say({.text = QString("word ").repeated(100), .voice = "vi"}, stop.get_token());
    EXPECT_TRUE(runUntil(isHeard));
    // The stop comes while words are being played, so it has to end a stream that is under way:
    // the call throws Cancelled and the stream disappears.
    stop.request_stop();
    EXPECT_THROW(await(std::move(speaking)), Cancelled);
    EXPECT_TRUE(runUntil([&] { return !isHeard(); }));

    // The echo canceller is at work only while there is something to cancel.
    await(computer.microphone.start({.voiceProcessing = true}, [](auto&) {}));
    // Looks for the state only within the line of this source, as other sources in the list may be
    // running too.
    auto isRunning = [&] {
        auto sources = s_desktop->run("pactl", {"list", "short", "sources"});
        auto line = sources.mid(sources.indexOf("\torvane_microphone"));
        return line.left(line.indexOf('\n')).contains("RUNNING");
    };
    // The microphone is open, but nothing is being said, so the source rests. It runs once the
    // answer is spoken and rests again after that.
    EXPECT_FALSE(isRunning());
    auto answer = computer.speechOutput.say({.text = "Good morning to you.", .voice = "en-US"}, {});
    EXPECT_TRUE(runUntil(isRunning));
    await(std::move(answer));
    EXPECT_TRUE(runUntil([&] { return !isRunning(); }));
    computer.microphone.stop();
}

// After log-in, and while the sound service is updated, there is none for a while.
TEST_F(LinuxPlatformTest, HearsAsSoonAsThereIsASoundService) {
    auto place = s_desktop->home() + "/late-sound";
    // No socket exists at this place yet, so starting fails at first. The port still has to notice
    // when a service appears there.
    qputenv("PULSE_SERVER", "unix:" + place.toUtf8());
    int changes = 0;
    auto watching = computer.microphone.configurationChanged.connect([&] { ++changes; });
    EXPECT_THROW(await(computer.microphone.start({}, [](auto&) {})), Error);
    // On a bus there is room for one only.
    auto& service =
        s_desktop->start("env", {"DBUS_SESSION_BUS_ADDRESS=unix:path=/nowhere", "pulseaudio", "-n",
                                 "--daemonize=no", "--use-pid-file=no", "--exit-idle-time=-1",
                                 "--load=module-native-protocol-unix socket=" + place,
                                 "--load=module-null-source source_name=ear"});
    // A service that comes with its one source counts as a single change, not as several in a row.
    EXPECT_TRUE(runUntil([&] { return changes == 1; }));
    std::atomic<int> heard = 0;
    await(computer.microphone.start({.voiceProcessing = true},
                                    [&](const Samples& samples) { heard += int(samples.size()); }));
    EXPECT_TRUE(runUntil([&] { return heard > 0; })) << "also where there is nothing to speak with";
    // Read again just before the kill, since starting the microphone may have brought changes of
    // its own.
    int before = changes;
    service.kill();
    EXPECT_TRUE(runUntil([&] { return changes > before; })) << "it has gone";
    computer.microphone.stop();
    // Later tests have to find the desktop's own sound service again.
    qunsetenv("PULSE_SERVER");
}

TEST_F(LinuxPlatformTest, RingsUntilItIsStopped) {
    auto streams = [&] { return s_desktop->run("pactl", {"list", "short", "sink-inputs"}); };
    auto ringing = computer.alertSounds.loop("alarm-clock-elapsed");
    EXPECT_TRUE(runUntil([&] { return !streams().isEmpty(); }));
    ringing.end();
    EXPECT_TRUE(runUntil([&] { return streams().isEmpty(); }));
    // A name without a sound must not throw. The result is kept until the end of the test, beside
    // the real alarms.
    auto unknown = computer.alertSounds.loop("no such sound");

    // An alarm is heard however often the sound service goes and comes.
    auto place = s_desktop->home() + "/alarm-sound";
    // Nothing listens at this address yet, so the next alarm begins without any service.
    qputenv("PULSE_SERVER", "unix:" + place.toUtf8());
    ringing = computer.alertSounds.loop("alarm-clock-elapsed");
    // The alarm is not started again within the loop. The one call above has to be heard in each
    // service that appears, also after the first was killed while it played.
    for (int service = 0; service < 2; ++service) {
        auto& sound =
            s_desktop->start("env", {"DBUS_SESSION_BUS_ADDRESS=unix:path=/nowhere", "pulseaudio", "-n",
                                     "--daemonize=no", "--use-pid-file=no", "--exit-idle-time=-1",
                                     "--load=module-native-protocol-unix socket=" + place,
                                     "--load=module-null-sink sink_name=speaker"});
        EXPECT_TRUE(runUntil([&] { return !streams().isEmpty(); }));
        sound.kill();
        sound.waitForFinished();
    }
    ringing.end();

    // One that hangs keeps nobody waiting.
    QLocalServer hanging;
    // One can connect to this socket, but nobody ever answers on it, as with a service that hangs.
    ASSERT_TRUE(hanging.listen(s_desktop->home() + "/hanging-sound"));
    qputenv("PULSE_SERVER", "unix:" + hanging.fullServerName().toUtf8());
    QElapsedTimer time;
    time.start();
    ringing = computer.alertSounds.loop("alarm-clock-elapsed");
    computer.alertSounds.play("message");
    ringing.end();
    // Starting the alarm, playing a sound and ending the alarm have to return within a second
    // altogether, whatever still waits in the background.
    EXPECT_LT(time.elapsed(), 1000);

    // Many at once do not get in each other's way, where there is no service at all.
    qputenv("PULSE_SERVER", "unix:/nowhere");
    // Assigning the next alarm ends the one before, after a pause of 0 to 3 ms. So beginnings,
    // failures to connect and endings overlap in changing ways.
    for (int sound = 0; sound < 200; ++sound) {
        ringing = computer.alertSounds.loop("alarm-clock-elapsed");
        computer.alertSounds.play("message");
        QThread::msleep(sound % 4);
    }
    ringing.end();
    qunsetenv("PULSE_SERVER");
}

TEST_F(LinuxPlatformTest, KeepsRemindersAndEventsWithThoseOfOtherApps) {
    // As an app left it, before the service began.
    Files::write(
        s_desktop->home() + "/.local/share/evolution/calendar/system/calendar.ics",
        "BEGIN:VCALENDAR\r\nVERSION:2.0\r\nBEGIN:VEVENT\r\nUID:weekly\r\nDTSTART:20261019T090000Z\r\n"
        "DTEND:20261019T100000Z\r\nSUMMARY:Standup\r\nRRULE:FREQ=WEEKLY;COUNT=3\r\nEND:VEVENT\r\nEND:"
        "VCALENDAR\r\n");
    auto& calendar = computer.calendar;
    QDateTime from(QDate(2026, 10, 1), {}, Qt::UTC), to(QDate(2026, 12, 1), {}, Qt::UTC);
    auto events = await(calendar.events(from, to));
    // COUNT=3 gives 19 October, 26 October and 2 November, which all lie within the asked time.
    ASSERT_EQ(events.size(), 3u);
    EXPECT_EQ(events[0].calendarName, "Personal");
    auto second = events[1];
    second.title = "Retro";
    // Only this occurrence may change: the first one is checked below to have kept its title, and
    // the id of the third is used after this.
    await(calendar.save(second));
    await(calendar.removeEvent(events[2].id));
    EXPECT_EQ(await(calendar.event(second.id))->title, "Retro");
    EXPECT_EQ(await(calendar.event(events[0].id))->title, "Standup");
    // One was changed and one removed, which leaves two: a changed occurrence takes the place of
    // its original and is not added to it.
    EXPECT_EQ(await(calendar.events(from, to)).size(), 2u);
    EXPECT_FALSE(await(calendar.event("nothing")));

    EventRecord dinner{.title = "Dinner", .start = to, .end = to.addSecs(3600), .location = "Home"};
    auto id = await(calendar.add(dinner));
    ASSERT_TRUE(id);
    EXPECT_EQ(await(calendar.event(*id))->end, dinner.end);

    // Comma, semicolon and line break have meanings of their own in the calendar format, so these
    // notes come back whole only if they are escaped on the way in and read back on the way out.
    ReminderRecord reminder{.title = "Gửi báo cáo", .due = from, .notes = "a, b; c\nd"};
    // Equal records are two entries with ids of their own, so one can be completed by itself and
    // both are listed.
    auto first = await(calendar.add(reminder)), other = await(calendar.add(reminder));
    await(calendar.setCompleted(*first, true));
    auto reminders = await(calendar.reminders());
    ASSERT_EQ(reminders.size(), 2u);
    EXPECT_TRUE(std::ranges::find(reminders, *first, &ReminderRecord::id)->isCompleted);
    EXPECT_EQ(reminders[0].notes, reminder.notes);
    // Compared as seconds, since the time may come back in another zone than UTC and still be the
    // same moment.
    EXPECT_EQ(reminders[0].due->toSecsSinceEpoch(), from.toSecsSinceEpoch());
    await(calendar.removeReminders({*first, *other}));
    EXPECT_TRUE(await(calendar.reminders()).empty());
}

TEST_F(LinuxPlatformTest, FindsPeopleInTheAddressBook) {
    using Kind = EvolutionServer::Kind;
    auto book = await(EvolutionServer::standardSource(Kind::addressBook));
    ASSERT_TRUE(book);
    QStringList card{
        "BEGIN:VCARD\r\nVERSION:3.0\r\nUID:one\r\nFN:Nguyễn Lan\r\nEMAIL:lan@example.com\r\nEND:VCARD"};
    // The contact goes straight to the service of the address book, as from another app, since the
    // port is only used to read here.
    await(EvolutionServer::ask(Kind::addressBook, *book, "CreateContacts", {card, 0u}));
    // Typed without marks and without capitals, the name still has to be found.
    auto found = await(computer.contacts.matching("nguyen"));
    ASSERT_EQ(found.size(), 1u);
    EXPECT_EQ(found[0], (ContactCard{"Nguyễn Lan", "", {}, {"lan@example.com"}}));
    // Quotes and brackets are signs of the language in which the service is asked. Passed on as
    // they are they would break the question, so they have to count as plain characters, which
    // here fit nobody.
    EXPECT_TRUE(await(computer.contacts.matching("\") (")).empty());

    EXPECT_FALSE(await(computer.contacts.me()));
    s_desktop->run("gsettings",
                   {"set", "org.gnome.evolution-data-server.addressbook", "self-contact-uid", "one"});
    EXPECT_TRUE(runUntil([&] { return await(computer.contacts.me()) == found[0]; }));
}

TEST(DesktopKeysTest, AreTheSameHoweverTheDesktopWritesThem) {
    for (auto [gnome, name] : {std::pair("<Alt>space", "ALT+space"),
                               {"<Primary><Alt>m", "CTRL+ALT+m"},
                               {"<Control><Alt>M", "CTRL+ALT+m"},
                               {"<Shift><Super>space", "SHIFT+LOGO+space"},
                               {"XF86AudioMicMute", "XF86AudioMicMute"},
                               {"", ""}})
        EXPECT_EQ(DesktopKeys::fromGnome(gnome), name);
    // name() starts from Qt's key and fromGnome() from the desktop's text, and both lead to one
    // spelling: modifiers in capitals, letters small. So <Control><Alt>M, <Primary><Alt>m and Qt's
    // own combination can be compared as texts.
    EXPECT_EQ(DesktopKeys::name(Qt::CTRL | Qt::ALT | Qt::Key_M), "CTRL+ALT+m");
    EXPECT_EQ(DesktopKeys::name(Qt::ALT | Qt::Key_Space), "ALT+space");
}

TEST_F(LinuxPlatformTest, TakesKeysThatAreFree) {
    int presses = 0, releases = 0;
    auto key = computer.hotKeys.grab(Qt::ALT | Qt::Key_Space, "", [&] { ++presses; });
    EXPECT_FALSE(key) << "the window manager has this one";
    key = computer.hotKeys.grab(
        Qt::ALT | Qt::SHIFT | Qt::Key_P, "", [&] { ++presses; }, [&] { ++releases; });
    ASSERT_TRUE(key);
    // While the first grab lives, a second for the same keys gets nothing, even within the same
    // program.
    EXPECT_FALSE(computer.hotKeys.grab(Qt::ALT | Qt::SHIFT | Qt::Key_P, "", [] {}));
    auto before = clock.steady();
    s_desktop->run("xdotool", {"key", "alt+shift+p"});
    EXPECT_TRUE(runUntil([&] { return presses == 1 && releases == 1; }));
    // The time was taken before the keys were sent. If they count as the person's, the last input
    // cannot be older than that.
    EXPECT_LE(computer.input.sinceLastInput(), clock.steady() - before);
    // Held until the server begins to repeat it, it was still pressed once.
    s_desktop->run("xdotool", {"keydown", "alt+shift+p"});
    // The server repeats a held key as releases and presses in turn. Neither may be passed on, so
    // the count of releases stays at 1 until the key really comes up.
    EXPECT_TRUE(stays([&] { return releases == 1; }, 1s));
    s_desktop->run("xdotool", {"keyup", "alt+shift+p"});
    EXPECT_TRUE(runUntil([&] { return releases == 2; }));
    EXPECT_EQ(presses, 2);
    key.end();
    // The end of the first grab has freed the keys, so they can be taken again.
    EXPECT_TRUE(computer.hotKeys.grab(Qt::ALT | Qt::SHIFT | Qt::Key_P, "", [] {}));
}

TEST_F(LinuxPlatformTest, ReadsAndWorksAnotherAppsWindowBehindTheOneInFront) {
    auto& elements = computer.accessibility;
    // Switched on before the editor starts, so that it can offer its elements from the beginning.
    elements.switchOn();
    auto& editor = s_desktop->start("mousepad", {"--disable-server"});
    int pid = int(editor.processId());
    std::vector<ElementHandle> windows;
    // Fills windows within the condition, so the first answer that is not empty is the one used
    // below.
    ASSERT_TRUE(runUntil([&] { return !(windows = await(elements.windows(pid))).empty(); }));
    auto inFront = [&] {
        auto app = computer.apps.frontmost();
        return app ? app->name : QString();
    };
    // Its window can come later than what it tells of it.
    ASSERT_TRUE(runUntil([&] { return inFront() == "Mousepad"; }));
    // An empty label fits any element of the role. Where nothing fits, an empty element comes
    // back, so a missing entry shows as an empty title.
    auto named = [&](Role role, const QString& label) {
        auto tree = await(elements.tree(windows.front(), {}, {}));
        auto found = std::ranges::find_if(tree.elements, [&](const ElementTree::Element& one) {
            return one.role == role && (label.isEmpty() || one.label() == label);
        });
        return found == tree.elements.end() ? ElementTree::Element() : *found;
    };
    auto page = named(Role::textArea, "").handle;
    s_desktop->run("xdotool", {"type", "eggs"});
    s_desktop->run("xdotool", {"key", "ctrl+a"});
    EXPECT_TRUE(runUntil([&] { return await(elements.read(page))->selectedText == "eggs"; }));
    // Pressing a text puts the cursor there, as a click would, and that clears the selection. The
    // check before this one makes sure that there was a selection to clear.
    EXPECT_TRUE(await(elements.press(page, {})));
    EXPECT_EQ(await(elements.read(page))->selectedText, "") << "as after a click";

    s_desktop->start("xterm", {"-title", "In front"});
    ASSERT_TRUE(runUntil([&] { return inFront() == "XTerm"; }));

    EXPECT_TRUE(named(Role::menuItem, "Cut").title.isEmpty()) << "its menu is closed";
    EXPECT_FALSE(named(Role::menuItem, "Edit").title.isEmpty());
    // The editor lies behind XTerm from here on, so the keyboard cannot be the way in. setText
    // replaces the whole text and insertText adds to it, which is why both pieces are looked for
    // afterwards.
    EXPECT_TRUE(await(elements.setText(page, "Tiếng Việt", {})));
    EXPECT_TRUE(await(elements.insertText(page, "1\n", {})));
    auto text = await(elements.read(page))->value.value_or("");
    EXPECT_TRUE(text.contains("Tiếng Việt") && text.contains("1\n")) << qPrintable(text);
    EXPECT_FALSE(await(elements.focus(page, {}))) << "it comes forward for that, and the person types on";
    EXPECT_EQ(inFront(), "XTerm");

    // What is covered is drawn for its picture all the same, and can be read there.
    auto all = computer.windows.all();
    auto window = *std::ranges::find(all, pid, &Window::pid);
    // Two pixels for each point, so the picture is twice as wide and high as the window, which
    // also gives the text recognition larger letters.
    auto pixels = (window.bounds.size() * 2).toSize();
    auto picture = await(computer.screenPictures.window(window.id, window.bounds, pixels));
    EXPECT_EQ(QImage::fromData(picture).size(), pixels);
    auto lines = await(computer.textRecognition.recognise(picture, {}));
    EXPECT_TRUE(
        std::ranges::any_of(lines, [](const RecognisedText& one) { return one.text.contains("Việt"); }));

    ::kill(pid, SIGSTOP);
    // A stopped process keeps its windows and its place on the bus, but answers nothing. Both
    // questions have to give up waiting and come back empty, in less than 20 seconds together.
    QElapsedTimer hung;
    hung.start();
    EXPECT_FALSE(await(elements.read(page)));
    EXPECT_TRUE(await(elements.tree(windows.front(), {}, {})).elements.empty());
    EXPECT_LT(hung.elapsed(), 20'000) << "an app that hangs costs its time-out, and no more";
    ::kill(pid, SIGCONT);

    editor.kill();
    editor.waitForFinished();
    // The handle outlives its app. Asked about a program that is gone, the port gives nothing and
    // does not throw.
    EXPECT_FALSE(await(elements.read(page)));
}

// An element as apps tell of it, with all that can be done to it.
struct FakeTab : FakeService {
    // Joins the bus it is given, which in the test is that of the accessibility services and not
    // the session's.
    explicit FakeTab(const QString& bus) : FakeService("org.test.Tab", bus) {}
    QStringList actions, done;

    bool handleMessage(const QDBusMessage& message, const QDBusConnection& connection) override {
        // Role and state as the accessibility protocol numbers them: a page tab that is enabled
        // and can be seen. The state goes out as two words of 32 bits, of which the second stays
        // empty.
        constexpr uint pageTab = 37, enabled = 1 << 8, shown = 1 << 24 | 1 << 25 | 1 << 30;
        // For DoAction and GetName the first argument is the index of an action. For other calls
        // the value found here means nothing, and it is not used.
        auto action = actions.value(message.arguments().value(0).toInt());
        if (message.member() == "DoAction") done += action;
        auto property = message.arguments().value(1).toString();
        // Get names the property in its second argument. Whatever is asked for is first given an
        // empty text, so that there is something to answer with; NActions then gets its real
        // number.
        if (message.member() == "Get") properties[property] = "";
        if (property == "NActions") properties[property] = int(actions.size());
        reply = message.member() == "GetRole" ? QVariantList{pageTab}
                : message.member() == "GetState"
                    ? QVariantList{QVariant::fromValue(QList<uint>{enabled | shown, 0})}
                : message.member() == "GetName" ? QVariantList{action}
                                                : QVariantList{true};
        return FakeService::handleMessage(message, connection);
    }
};

TEST_F(LinuxPlatformTest, PressesByTheActionThatDoesWhatAClickDoes) {
    // The accessibility services have a bus of their own, and its address is asked for on the
    // session bus.
    auto ask = QDBusMessage::createMethodCall("org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus", "GetAddress");
    FakeTab tab(QDBusConnection::sessionBus().call(ask).arguments().value(0).toString());
    struct Case {
        QStringList actions;
        // Nothing for what only takes the pointer.
        QStringList done;
    };
    // Press and click are used, though each stands second in its list. In the other three cases
    // nothing is done and press() gives false, even where activate or Toggle is offered.
    const Case cases[] = {{{"SetFocus", "Press"}, {"Press"}},
                          {{"clipboard.copy", "click"}, {"click"}},
                          {{"listitem.scroll-to", "listitem.select"}, {}},
                          {{"expand or contract", "edit", "activate"}, {}},
                          {{"Toggle", "SetFocus"}, {}}};
    for (const auto& [actions, done] : cases) {
        tab.actions = actions;
        tab.done.clear();
        EXPECT_EQ(await(computer.accessibility.press({"org.test.Tab", "/tab"}, {})), !done.isEmpty());
        EXPECT_EQ(tab.done, done);
    }
}

// What is only written into such a field counts once the person leaves it, and a closed list marks none of its entries.
TEST_F(LinuxPlatformTest, SetsNumbersThatCountAtOnceAndKnowsWhatIsChosen) {
    // The label changes only when the number field reports a new value, so it shows from outside
    // whether a number counts. set_active(1) chooses Right, as entries are numbered from 0.
    auto script = R"(import gi
gi.require_version('Gtk', '3.0')
from gi.repository import Gtk
window = Gtk.Window(title='Numbers')
box, label = Gtk.Box(), Gtk.Label(label='none')
width, sides = Gtk.SpinButton.new_with_range(0, 1000, 1), Gtk.ComboBoxText()
width.connect('value-changed', lambda one: label.set_label('It is ' + str(one.get_value_as_int())))
for side in ('Left', 'Right'): sides.append_text(side)
sides.set_active(1)
for one in (width, sides, label): box.add(one)
window.add(box)
window.show_all()
Gtk.main()
)";
    auto& program = s_desktop->start("env", {"/usr/bin/python3", "-c", script});
    auto& elements = computer.accessibility;
    auto find = [&](auto fits) { return elementOf(program, fits); };
    auto isField = [](const ElementTree::Element& one) { return one.role == Role::textField; };
    ASSERT_TRUE(runUntil([&] { return find(isField).has_value(); }));
    // Nobody leaves the field or presses Return after this, and still the label has to say 800.
    EXPECT_TRUE(await(elements.setText(*find(isField), "800", {})));
    EXPECT_TRUE(runUntil([&] {
        return find([](const ElementTree::Element& one) { return one.label() == "It is 800"; }).has_value();
    }));
    auto list = find([](const ElementTree::Element& one) { return one.role == Role::popUpButton; });
    ASSERT_TRUE(list);
    // The list stays closed while it is asked for its choices, and yet one of them has to be
    // marked as chosen.
    auto choices = await(elements.choices(*list));
    auto chosen = std::ranges::find(choices, true, &Accessibility::Choice::isChosen);
    ASSERT_NE(chosen, choices.end());
    EXPECT_EQ(chosen->name, "Right");
    program.kill();
    program.waitForFinished();
}

// Else an editor closes without a question, and what was written is lost.
TEST_F(LinuxPlatformTest, WhatIsWrittenIntoADocumentCountsAsUnsaved) {
    // The buffer is declared unmodified after its first text, so the label turns to unsaved only
    // through what is written later.
    auto script = R"(import gi
gi.require_version('Gtk', '4.0')
from gi.repository import Gtk
def show(app):
    window = Gtk.ApplicationWindow(application=app, title='Draft')
    text, label = Gtk.TextView(), Gtk.Label(label='as it was')
    text.get_buffer().set_text('Old')
    text.get_buffer().set_modified(False)
    text.get_buffer().connect('modified-changed',
                              lambda one: label.set_label('unsaved' if one.get_modified() else 'saved'))
    box = Gtk.Box()
    for one in (text, label): box.append(one)
    window.set_child(box)
    window.present()
app = Gtk.Application()
app.connect('activate', show)
app.run()
)";
    // This renderer draws without the graphics card, so the window does not depend on what the
    // machine offers.
    auto& program = s_desktop->start("env", {"GSK_RENDERER=cairo", "/usr/bin/python3", "-c", script});
    auto& elements = computer.accessibility;
    auto find = [&](auto fits) { return elementOf(program, fits); };
    auto isText = [](const ElementTree::Element& one) { return one.role == Role::textArea; };
    ASSERT_TRUE(runUntil([&] { return find(isText).has_value(); }));
    auto text = *find(isText);
    // The right text alone is not enough. The label has to change as well, which happens only if
    // the document itself knows that it was modified.
    EXPECT_TRUE(await(elements.setText(text, "Tiếng Việt", {})));
    EXPECT_EQ(await(elements.read(text))->value, "Tiếng Việt");
    EXPECT_TRUE(runUntil([&] {
        return find([](const ElementTree::Element& one) { return one.label() == "unsaved"; }).has_value();
    }));
    program.kill();
    program.waitForFinished();
}

// Such an app does not know where its window is, nor its menus.
TEST_F(LinuxPlatformTest, FindsThePlacesInAnAppThatDoesNotKnowThem) {
    // The margins keep the buttons away from the corner of the window, so a place that leaves out
    // an offset misses them. Each click adds an exclamation mark to the label, which counts the
    // clicks that arrived.
    auto script = R"(import gi
gi.require_version('Gtk', '4.0')
from gi.repository import Gtk
def show(app):
    window = Gtk.ApplicationWindow(application=app, title='Four', default_width=400, default_height=300)
    window.set_titlebar(Gtk.HeaderBar())
    box = Gtk.Box(orientation=Gtk.Orientation.VERTICAL, margin_top=40, margin_start=90)
    def button(label):
        one = Gtk.Button(label=label)
        one.connect('clicked', lambda one: one.set_label(one.get_label() + '!'))
        return one
    popover = Gtk.Popover(autohide=False)
    popover.set_child(button('Inside'))
    menu = Gtk.MenuButton(label='Menu', popover=popover)
    for one in (button('Press'), menu): box.append(one)
    window.set_child(box)
    window.present()
app = Gtk.Application()
app.connect('activate', show)
app.run()
)";
    auto& program = s_desktop->start("env", {"GSK_RENDERER=cairo", "/usr/bin/python3", "-c", script});
    int pid = int(program.processId());
    auto& elements = computer.accessibility;
    // Gives a place only if the element read alone has the same frame as in the tree of its
    // window. If the two differ, or the element is not there yet, it gives nothing and the caller
    // can ask again.
    auto placeOf = [&](const QString& title) -> std::optional<QRectF> {
        for (const auto& window : await(elements.windows(pid))) {
            auto tree = await(elements.tree(window, {}, {}));
            for (const auto& one : tree.elements) {
                // Newer versions call the button of a menu another one.
                if (!ElementRoles::acts(one.role) || !one.title.startsWith(title)) continue;
                // Alone as well as with its window.
                auto alone = await(elements.read(one.handle));
                return alone && alone->frame == one.frame ? one.frame : std::nullopt;
            }
        }
        return {};
    };
    auto click = [&](QPointF at) {
        return computer.input.button(true, at) && computer.input.button(false, at);
    };
    ASSERT_TRUE(runUntil([&] { return placeOf("Press").has_value(); }));
    // Just within its corners. Newer versions do not count the border of their window, and round corners take no clicks.
    const QPointF within(9, 9);
    // One click near the upper left corner and one near the lower right: a frame that is shifted
    // or has the wrong size would miss with one of them.
    EXPECT_TRUE(click(placeOf("Press")->topLeft() + within));
    ASSERT_TRUE(runUntil([&] { return placeOf("Press!").has_value(); }));
    EXPECT_TRUE(click(placeOf("Press!")->bottomRight() - within));
    EXPECT_TRUE(runUntil([&] { return placeOf("Press!!").has_value(); }));
    auto menu = placeOf("Menu");
    ASSERT_TRUE(menu && click(menu->center()));
    // The app tells of its menu before that is on the screen.
    EXPECT_TRUE(runUntil([&] {
        // Clicks again at each look, as the first clicks may come too early. The script turns
        // autohide off, so a click beside the menu does not close it.
        if (auto place = placeOf("Inside")) click(place->center());
        return placeOf("Inside!").has_value();
    }));
    program.kill();
    program.waitForFinished();
}

TEST_F(LinuxPlatformTest, TypesAsAPersonAndKnowsThemApart) {
    // Gives the person a last input, against which the time is compared below.
    s_desktop->run("xdotool", {"key", "Escape"});
    auto& editor = s_desktop->start("mousepad", {"--disable-server"});
    int pid = int(editor.processId());
    ASSERT_TRUE(runUntil([&] {
        auto app = computer.apps.frontmost();
        return app && app->pid == pid && !await(computer.accessibility.windows(pid)).empty();
    }));
    auto person = computer.input.sinceLastInput();
    // Vietnamese letters and a euro sign have no keys of their own on an English layout, and the
    // line break has to arrive as one too.
    EXPECT_TRUE(await(computer.input.type("Đặng Thị Ường, 5 €\n", {}, {})));
    // If the typed keys counted as the person's, the time since the last input would have begun
    // anew and be shorter than before.
    EXPECT_GT(computer.input.sinceLastInput(), person) << "that was not the person";
    // Reads whatever element of the editor has the keyboard. When none has it or it cannot be
    // read, the text is empty, so the checks go on polling.
    auto text = [&] {
        auto focused = await(computer.accessibility.focused(pid));
        auto facts = focused ? await(computer.accessibility.read(*focused)) : std::nullopt;
        return facts ? facts->value.value_or("") : QString();
    };
    EXPECT_TRUE(runUntil([&] { return text() == "Đặng Thị Ường, 5 €\n"; })) << qPrintable(text());

    int changes = computer.clipboard.changeCount();
    Files::write(s_desktop->home() + "/text", "pasted");
    s_desktop->run("xclip", {"-selection", "clipboard", "-in", s_desktop->home() + "/text"});
    EXPECT_TRUE(runUntil([&] { return computer.clipboard.changeCount() > changes; }));
    EXPECT_EQ(await(computer.clipboard.forms()), (ClipboardForms{{"text/plain", "pasted"}}));
    // 70 << 20 is 73,400,320 bytes, more than the port is willing to take, and then it has to give
    // nothing rather than the first part.
    QFile::resize(s_desktop->home() + "/text", 70 << 20);
    changes = computer.clipboard.changeCount();
    s_desktop->run("xclip", {"-selection", "clipboard", "-in", s_desktop->home() + "/text"});
    EXPECT_TRUE(runUntil([&] { return computer.clipboard.changeCount() > changes; }));
    EXPECT_FALSE(await(computer.clipboard.forms())) << "half of it passes for all";
    Files::write(s_desktop->home() + "/text", "pasted");
    s_desktop->run("xclip", {"-selection", "clipboard", "-in", s_desktop->home() + "/text"});
    // Selects all that was typed and pastes over it, so the editor holds only the pasted word if
    // both shortcuts arrived.
    EXPECT_TRUE(computer.input.press(Qt::CTRL | Qt::Key_A));
    EXPECT_TRUE(computer.input.press(Qt::CTRL | Qt::Key_V));
    EXPECT_TRUE(runUntil([&] { return text() == "pasted"; })) << qPrintable(text());
    // Theirs is known from ours unless both come at the same moment.
    EXPECT_TRUE(runUntil([&] {
        // Taken before the key is sent, so a last input that is no older than this moment can only
        // be that key.
        auto before = clock.steady();
        s_desktop->run("xdotool", {"key", "Escape"});
        auto since = computer.input.sinceLastInput();
        return since <= clock.steady() - before;
    })) << "the person";
    editor.kill();
}

TEST_F(LinuxPlatformTest, TakesAPictureOfTheScreen) {
    auto picture = QImage::fromData(await(computer.screenPictures.wholeScreen()));
    EXPECT_EQ(picture.size(), QSize(1280, 800));
}

TEST_F(LinuxPlatformTest, LeavesOurOwnWindowsOutOfThePictureOfARegion) {
    s_desktop->start("xterm", {"-title", "Beneath", "-bg", "blue", "-geometry", "80x24+50+50"});
    ASSERT_TRUE(runUntil([&] { return anyTitleHas(computer, "Beneath"); }));
    XServer server;
    auto* connection = server.connection();
    auto window = xcb_generate_id(connection);
    uint32_t red = 0xff0000;
    // Made by the test's own process, so the platform has to take it for a window of Orvane. Asked
    // for at 150, 150 with 200 by 100, it lies within the region below and over the blue terminal.
    xcb_create_window(connection, XCB_COPY_FROM_PARENT, window, server.root(), 150, 150, 200, 100, 0,
                      XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, XCB_CW_BACK_PIXEL, &red);
    xcb_map_window(connection, window);
    xcb_flush(connection);

    // Counts the pixels of exactly this colour. More than 1000 are needed, so a few of them in a
    // frame or a letter do not pass for the window.
    auto has = [](const QByteArray& png, QRgb colour) {
        auto image = QImage::fromData(png).convertToFormat(QImage::Format_RGB32);
        int count = 0;
        for (int y = 0; y < image.height(); ++y) {
            for (int x = 0; x < image.width(); ++x) count += image.pixel(x, y) == colour;
        }
        return count > 1000;
    };
    // The picture of the whole screen does show the red window, and waiting for that makes sure it
    // was there to be left out.
    ASSERT_TRUE(runUntil([&] { return has(await(computer.screenPictures.wholeScreen()), 0xffff0000); }));
    // 300 by 200 points are wanted as 600 by 400 pixels, so the picture has to come back at twice
    // the size of the region.
    auto region = await(computer.screenPictures.region({100, 100, 300, 200}, {600, 400}));
    EXPECT_EQ(QImage::fromData(region).size(), QSize(600, 400));
    EXPECT_FALSE(has(region, 0xffff0000));
    EXPECT_TRUE(has(region, 0xff0000ff)) << "what lies beneath is there";
    xcb_destroy_window(connection, window);
    xcb_flush(connection);
}

TEST_F(LinuxPlatformTest, NothingThatIsPressedReachesAWindowThatIsSpared) {
    TemporaryFolder folder;
    auto notes = folder.path("notes");
    s_desktop->start("xterm", {"-title", "Spared", "-e", "sh", "-c",
                               "stty -icanon -echo; echo begun > " + notes + "; exec cat >> " + notes});
    std::vector<Window> all;
    ASSERT_TRUE(runUntil([&] {
        all = computer.windows.all();
        return !all.empty() && all.front().title == "Spared" && Files::read(notes) == "begun\n";
    }));
    auto& input = computer.input;
    auto inIt = all.front().bounds.center();
    {
        // In force until the end of the block. A key would go to this window because it has the
        // keyboard, a click or a turn of the wheel because the window lies at that point, and each
        // of them is refused with false.
        auto spared = input.spare({all.front().id});
        EXPECT_FALSE(input.press(Qt::Key_A));
        EXPECT_FALSE(await(input.type("bc", {}, {})));
        EXPECT_FALSE(input.button(true, inIt));
        EXPECT_FALSE(input.scroll(-8, inIt));
    }
    // After the block the same window takes keys and clicks again. Since the d stands directly
    // after begun, the letters refused before did not arrive late either.
    EXPECT_TRUE(input.press(Qt::Key_D));
    EXPECT_TRUE(input.button(true, inIt) && input.button(false, inIt));
    EXPECT_TRUE(runUntil([&] { return Files::read(notes) == "begun\nd"; }, 5s))
        << Files::read(notes).value_or("").constData();
}

TEST_F(LinuxPlatformTest, LeavesThePointerWhereThePersonHasIt) {
    auto& input = computer.input;
    XServer other;
    // Waits up to two seconds for the pointer and gives a bool, so it can follow an action within
    // one condition.
    auto isAt = [&](int x, int y) { return runUntil([&] { return other.pointer() == QPoint(x, y); }, 2s); };
    auto click = [&] { return input.button(true, {300, 200}) && input.button(false, {300, 200}); };
    input.movePointer({40, 50});
    EXPECT_TRUE(isAt(40, 50));
    EXPECT_TRUE(input.scroll(-8, QPointF(300, 200)) && isAt(40, 50));
    {
        // Under a hold several clicks can follow one another. The pointer is checked only after
        // the block, when the hold has ended and it has to be back at its old place.
        auto keys = await(input.holdPersonsKeys());
        EXPECT_TRUE(click() && click());
    }
    EXPECT_TRUE(isAt(40, 50));
    {
        auto keys = await(input.holdPersonsKeys());
        EXPECT_TRUE(click());
        // The person moves the pointer during the hold. From then on clicks and scrolling are
        // refused, and the end of the hold must not carry the pointer back to where it was before.
        s_desktop->run("xdotool", {"mousemove", "60", "70"});
        ASSERT_TRUE(isAt(60, 70));
        EXPECT_FALSE(click() || input.scroll(-8, QPointF(300, 200))) << "they are about to click there";
    }
    EXPECT_TRUE(isAt(60, 70));
    // Without a hold the pointer stays where it clicked.
    EXPECT_TRUE(click() && isAt(300, 200)) << "what opens under it stays open";
}

TEST_F(LinuxPlatformTest, LetsGoOfTheButtonWhenOrvaneIsKilled) {
    XServer server;
    auto isDown = [&] {
        auto* connection = server.connection();
        XReply<xcb_query_pointer_reply_t> reply(
            xcb_query_pointer_reply(connection, xcb_query_pointer(connection, server.root()), nullptr));
        return reply && reply->mask & XCB_BUTTON_MASK_1;
    };
    // The child writes into this pipe once it has sent its press, so the parent does not look too
    // early.
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    auto process = fork();
    if (process == 0) {
        // Opened in the child, after the fork: two processes that shared one connection would mix
        // up each other's requests and answers.
        XServer own;
        ButtonGuard guard;
        xcb_test_fake_input(own.connection(), XCB_BUTTON_PRESS, 1, XCB_CURRENT_TIME, own.root(), 0, 0, 0);
        xcb_flush(own.connection());
        [[maybe_unused]] auto written = write(ready[1], "!", 1);
        pause();
    }
    char sign;
    ASSERT_EQ(read(ready[0], &sign, 1), 1);
    EXPECT_TRUE(runUntil(isDown));
    // SIGKILL leaves the child no chance to run a destructor or a handler, so the button has to be
    // let go by something that outlives it.
    kill(process, SIGKILL);
    waitpid(process, nullptr, 0);
    EXPECT_TRUE(runUntil([&] { return !isDown(); }));
    close(ready[0]);
    close(ready[1]);
}

TEST_F(LinuxPlatformTest, PressesMediaKeysForThePlayerThatPlays) {
    EXPECT_FALSE(await(computer.input.press(MediaKey::next))) << "nobody is there";
    FakeService paused("org.mpris.MediaPlayer2.a"), playing("org.mpris.MediaPlayer2.b");
    paused.properties["PlaybackStatus"] = "Paused";
    playing.properties["PlaybackStatus"] = "Playing";
    EXPECT_TRUE(await(computer.input.press(MediaKey::next)));
    // With nobody playing, the key for play and pause goes to the player that is paused and not to
    // the one that has stopped.
    playing.properties["PlaybackStatus"] = "Stopped";
    EXPECT_TRUE(await(computer.input.press(MediaKey::playPause)));
    EXPECT_EQ(playing.called, QStringList{"Next"});
    EXPECT_EQ(paused.called, QStringList{"PlayPause"});

    // One that does not answer is not meant, whichever comes first.
    for (auto [silent, idle] : {std::pair(&paused, &playing), {&playing, &paused}}) {
        // Each of the two hangs once, so the result cannot depend on which name is asked first.
        // The other one is merely stopped and still has to get the key.
        silent->hangs = true;
        idle->hangs = false;
        idle->properties["PlaybackStatus"] = "Stopped";
        EXPECT_TRUE(await(computer.input.press(MediaKey::next)));
    }
}

// What a Wayland desktop does for apps. Each request is answered a little later, as the person would.
class FakePortal : public FakeService {
public:
    FakePortal() : FakeService("org.freedesktop.portal.Desktop") {}

    // Sent as the results of each request, whatever the method, so a test puts in here what it
    // needs.
    QVariantMap answer;
    bool agrees = true;
    // Whoever closes the question has neither agreed nor refused.
    bool isClosed = false;
    // The last options of each method.
    std::map<QString, QVariantMap> options;
    // The keys that an app wants.
    QVariant bound;

    static constexpr auto path = "/org/freedesktop/portal/desktop";

protected:
    // Notes what was asked, then answers with a signal from the request's own path, as the portal
    // does, not in the reply to the call. Calls without a handle_token, such as those that press a
    // key, get no such signal.
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override {
        FakeService::handleMessage(message, bus);
        if (message.arguments().isEmpty()) return true;
        if (message.member() == "BindShortcuts") bound = message.arguments().value(1);
        auto given = qdbus_cast<QVariantMap>(message.arguments().last());
        options[message.member()] = given;
        auto token = given.value("handle_token").toString();
        if (token.isEmpty()) return true;
        // The path of a request contains the caller's name on the bus in another form: ":1.42"
        // loses its colon and becomes "1_42". The caller waits for the signal at this path, so it
        // has to match exactly.
        auto sender = message.service().sliced(1).replace('.', '_');
        auto response = QDBusMessage::createSignal(QString(path) + "/request/" + sender + "/" + token,
                                                   "org.freedesktop.portal.Request", "Response");
        auto results = answer;
        results["session_handle"] = QString(path) + "/session/" + message.member();
        bool closes = isClosed && message.member() == "Start";
        // 0 stands for agreed, 1 for refused and 2 for ended in another way. Closing applies to
        // Start alone, so the steps before the question still succeed.
        response << uint(closes ? 2 : agrees ? 0 : 1) << results;
        send(response);
        return true;
    }
};

TEST_F(LinuxPlatformTest, AWaylandDesktopAsksOnceBeforeOrvanePressesKeys) {
    FakePortal desktop;
    desktop.answer = {{"devices", 3u}, {"restore_token", "first"}};
    TemporaryFolder folder;
    Portal portal;
    {
        // The first RemoteControl ends with this block, so those made further down know only what
        // it has left in the folder.
        RemoteControl remote(portal, clock, folder.path());
        EXPECT_FALSE(remote.isAllowed());
        EXPECT_FALSE(remote.isOpen());
        desktop.agrees = false;
        EXPECT_FALSE(await(remote.start()));
        EXPECT_FALSE(remote.isAllowed());
        desktop.agrees = true;
        // Who agrees, and overlooks the switch for the keys, is asked once more.
        desktop.called.clear();
        // The person agrees but gives no device. Start is then called a second time, and when that
        // brings no keys either, the result is false.
        desktop.answer["devices"] = 0u;
        EXPECT_FALSE(await(remote.start()));
        EXPECT_EQ(desktop.called.count("Start"), 2);
        desktop.answer["devices"] = 3u;
        // Two who want it ask once.
        desktop.called.clear();
        // The second call comes while the first still waits for its answer, so it has to join that
        // one and not ask for itself.
        auto first = remote.start(), second = remote.start();
        EXPECT_TRUE(await(std::move(first)));
        EXPECT_TRUE(await(std::move(second)));
        EXPECT_EQ(desktop.called.count("Start"), 1);
        remote.key(15, true);
        EXPECT_TRUE(runUntil([&] { return desktop.last.member() == "NotifyKeyboardKeycode"; }));
        EXPECT_EQ(desktop.last.arguments().value(2).toInt(), 15);
    }
    // At the next start nobody is asked: each word serves once.
    for (auto [known, next] : {std::pair("first", "second"), {"second", "third"}}) {
        // The first pass has to show the word "first", saved by the block above, and is given
        // "second", which the next pass has to show. A word that was kept after its use would fail
        // there.
        RemoteControl remote(portal, clock, folder.path());
        EXPECT_TRUE(remote.isAllowed());
        desktop.answer["restore_token"] = next;
        EXPECT_TRUE(await(remote.start()));
        EXPECT_EQ(desktop.options["SelectDevices"]["restore_token"].toString(), known);
    }
}

TEST_F(LinuxPlatformTest, WhoClosesTheDesktopsQuestionIsNotAskedTheSameAgain) {
    FakePortal desktop;
    desktop.isClosed = true;
    desktop.properties["version"] = 2u;
    TemporaryFolder folder;
    Portal portal;
    RemoteControl remote(portal, clock, folder.path());
    // GNOME asks for keys alone. Elsewhere the screens may be what the desktop cannot share.
    for (auto [kind, questions] : {std::pair("GNOME", 1), {"KDE", 2}}) {
        // The same RemoteControl serves both passes, so the kind of desktop has to be read at each
        // start and not just once.
        qputenv("XDG_CURRENT_DESKTOP", kind);
        desktop.called.clear();
        EXPECT_FALSE(await(remote.start()));
        EXPECT_EQ(desktop.called.count("Start"), questions) << kind;
    }
    qunsetenv("XDG_CURRENT_DESKTOP");
}

// Makes the session look like a desktop called Test whose portals offer global shortcuts: the file
// declares them and the variable selects the desktop. The destructor takes back only the variable;
// the file stays, but it is meant for that desktop alone.
struct DesktopWithShortcuts {
    explicit DesktopWithShortcuts(const QString& home) {
        Files::write(home + "/.local/share/xdg-desktop-portal/portals/test.portal",
                     "[portal]\nInterfaces=org.freedesktop.impl.portal.GlobalShortcuts\nUseIn=test\n");
        qputenv("XDG_CURRENT_DESKTOP", "Test");
    }
    ~DesktopWithShortcuts() { qunsetenv("XDG_CURRENT_DESKTOP"); }
};

// They start when somebody asks for them, and sometimes crash.
TEST_F(LinuxPlatformTest, KeysAreThereAgainWhenTheDesktopsPortalsComeBack) {
    DesktopWithShortcuts kind(s_desktop->home());
    TemporaryFolder folder;
    Portal portal;
    PortalHotKeys keys(portal);
    RemoteControl remote(portal, clock, folder.path());
    // Grabbed once, before there is any portal, and not again in the loop. Each BindShortcuts seen
    // below is therefore the work of PortalHotKeys itself.
    auto chat = keys.grab(Qt::ALT | Qt::Key_Space, "Open chat", [] {}, {});
    EXPECT_FALSE(await(remote.start())) << "there are none";
    for (auto word : {"first", "second"}) {
        // Each pass makes a new portal on the bus and takes it away at its end, which to the
        // others looks like a start and a crash.
        FakePortal desktop;
        desktop.answer = {{"devices", 3u}, {"restore_token", word}};
        EXPECT_TRUE(runUntil([&] { return desktop.called.contains("BindShortcuts"); })) << word;
        EXPECT_TRUE(await(remote.start()));
        EXPECT_TRUE(desktop.called.contains("Start")) << "an old session takes no keys";
        // Cleared so that the next BindShortcuts can only be one that was made after this, when
        // the helper has come and gone, and not the one from the beginning of the pass.
        desktop.called.clear();
        // What crashes may also be the program behind them.
        { FakeService helper("org.freedesktop.impl.portal.desktop.test"); }
        EXPECT_TRUE(runUntil([&] { return desktop.called.contains("BindShortcuts"); })) << word;
    }
    EXPECT_TRUE(remote.isAllowed()) << "nobody has said no";
}

TEST_F(LinuxPlatformTest, AWaylandDesktopBringsKeysOnceTheyAreUpUnlessTheyAreHeld) {
    DesktopWithShortcuts kind(s_desktop->home());
    FakePortal desktop;
    Portal portal;
    PortalHotKeys keys(portal);
    QString heard;
    auto chat = keys.grab(Qt::ALT | Qt::Key_Space, "Open chat", [&] { heard += "chat "; }, {});
    // Talk also has an action for the release, and that changes when its first one is called: talk
    // begins as the key goes down, while chat, which has none, waits until the key is up.
    auto talk = keys.grab(
        Qt::ALT | Qt::Key_M, "Talk", [&] { heard += "talk "; }, [&] { heard += "over "; });
    EXPECT_FALSE(keys.grab(Qt::ALT | Qt::Key_M, "Talk", [] {}, {})) << "it is taken";
    ASSERT_TRUE(runUntil([&] { return desktop.called.contains("BindShortcuts"); }));
    // Asked once for all, by what they are for.
    QStringList purposes;
    // It has to be const: on an argument that is not, beginStructure() would begin to write
    // instead of to read.
    const auto all = desktop.bound.value<QDBusArgument>();
    all.beginArray();
    while (!all.atEnd()) {
        QString name;
        QVariantMap facts;
        all.beginStructure();
        all >> name >> facts;
        all.endStructure();
        purposes += facts["description"].toString();
    }
    all.endArray();
    // Both wishes come in one call. Their order is not that of the grabs, where chat was first.
    EXPECT_EQ(purposes.join(", "), "Talk, Open chat");

    auto tell = [&](const char* what, const char* key) {
        auto signal =
            QDBusMessage::createSignal(FakePortal::path, "org.freedesktop.portal.GlobalShortcuts", what);
        signal << QVariant::fromValue(QDBusObjectPath("/session")) << key << quint64(0) << QVariantMap();
        desktop.send(signal);
    };
    // A key that is held is told of again and again.
    struct {
        const char *what, *key;
        QString heard;
    } steps[] = {{"Activated", "ALT+space", ""},        {"Activated", "ALT+space", ""},
                 {"Deactivated", "ALT+space", "chat "}, {"Activated", "ALT+m", "chat talk "},
                 {"Activated", "ALT+m", "chat talk "},  {"Deactivated", "ALT+m", "chat talk over "}};
    for (const auto& step : steps) {
        tell(step.what, step.key);
        auto isHeard = [&] { return heard == step.heard; };
        // Where a step changes nothing, heard fits from the start, so the 50 ms after it are what
        // shows that a repeated press is not passed on.
        EXPECT_TRUE(runUntil(isHeard) && stays(isHeard, 50ms)) << step.key << heard.toStdString();
    }
}

// Its portal would open the system settings for them.
TEST_F(LinuxPlatformTest, KdeBringsKeysWithoutAQuestion) {
    FakeService kde("org.kde.kglobalaccel");
    KdeHotKeys keys;
    int heard = 0;
    auto chat = keys.grab(Qt::CTRL | Qt::ALT | Qt::Key_Space, "Open chat", [&] { ++heard; }, {});
    // Two calls are expected for the one key, and the last of them is the one whose arguments are
    // looked at.
    ASSERT_TRUE(runUntil([&] { return kde.called.count("setShortcut") == 2; }));
    auto action = kde.last.arguments().value(0).toStringList();
    EXPECT_EQ(action.last(), "Open chat");
    EXPECT_EQ(qdbus_cast<QList<int>>(kde.last.arguments().value(1)),
              QList<int>{(Qt::CTRL | Qt::ALT | Qt::Key_Space).toCombined()});
    // heard is checked before each signal, so the second round shows that the press alone has not
    // called the action. Only the release brings it.
    for (auto* what : {"globalShortcutPressed", "globalShortcutReleased"}) {
        EXPECT_EQ(heard, 0);
        // Each component has an object of its own, whose path is its name with the dots turned
        // into underscores.
        auto signal = QDBusMessage::createSignal("/component/" + action.first().replace('.', '_'),
                                                 "org.kde.kglobalaccel.Component", what);
        signal << action.value(0) << action.value(1) << qlonglong(0);
        kde.send(signal);
    }
    EXPECT_TRUE(runUntil([&] { return heard == 1; }));
}

// KDE's window manager runs a script of ours, and calls much by other names in its fifth version.
TEST_F(LinuxPlatformTest, KdeTellsOfItsWindowsInEveryVersion) {
    // The script is handed over as the path of a file. The fake reads that file when loadScript is
    // called and keeps the text, which the test then runs without a window manager.
    struct WindowManager : FakeService {
        WindowManager() : FakeService("org.kde.KWin") {}
        QString script;
        bool handleMessage(const QDBusMessage& message, const QDBusConnection& connection) override {
            if (message.member() == "loadScript")
                script = Files::read(message.arguments().value(0).toString()).value_or("");
            return FakeService::handleMessage(message, connection);
        }
    } manager;
    KWinWindows windows;
    ASSERT_TRUE(runUntil([&] { return !manager.script.isEmpty(); }));
    // The server has two pixels where KDE has one.
    QString common =
        "const virtualScreenSize = { width: " + QString::number(XServer().size().width() / 2) + R"( };
        let told; const callDBus = (...all) => { told = all.pop() }, change = { connect() {} };
        const place = (x, y, width, height) => ({ x, y, width, height });
        const below = { internalId: "a", pid: 5, caption: "Letter", normalWindow: true, stackingOrder: 1 };
        const above = { internalId: "b", pid: 6, caption: "Notes", normalWindow: true, stackingOrder: 2 };)";
    for (QString version : {R"(
        Object.assign(below, { frameGeometry: place(10, 10, 300, 230), bufferGeometry: place(10, 40, 300, 200), desktop: 2 });
        Object.assign(above, { frameGeometry: place(50, 50, 100, 100), bufferGeometry: place(30, 30, 140, 140), desktop: 1 });
        const workspace = { virtualScreenSize, virtualScreenSizeChanged: change, clientList: () => [above, below], activeClient: above, currentDesktop: 1, clientAdded: change,
                            clientRemoved: change, clientActivated: change, currentDesktopChanged: change };)",
                            R"(
        Object.assign(below, { clientGeometry: place(10, 40, 300, 200), desktops: ["two"] });
        Object.assign(above, { clientGeometry: place(50, 50, 100, 100), desktops: ["one"] });
        const workspace = { virtualScreenSize, virtualScreenSizeChanged: change, stackingOrder: [below, above], activeWindow: above, currentDesktop: "one", windowAdded: change,
                            windowRemoved: change, windowActivated: change, currentDesktopChanged: change };)"}) {
        QJSEngine engine;
        auto told = engine.evaluate(common + version + manager.script + "; told");
        ASSERT_FALSE(told.isError()) << qPrintable(told.toString());
        windows.tell(told.toString());
        auto all = windows.all();
        ASSERT_EQ(all.size(), 2u);
        // The topmost window comes first, though the second version lists its windows from the
        // bottom up.
        EXPECT_EQ(all[0].title, "Notes");
        EXPECT_EQ(all[0].id, windows.active());
        // In the first version the inner of the two rectangles counts. For Notes that is the frame
        // at 50, 50, as its buffer reaches beyond it; for Letter it is the buffer at 10, 40, which
        // lies within the frame. Twice these numbers give the pixels.
        EXPECT_EQ(all[0].pixels, QRect(100, 100, 200, 200));
        EXPECT_EQ(all[1].pixels, QRect(20, 80, 600, 400));
        EXPECT_TRUE(all[0].onScreen && !all[1].onScreen) << "it is on another desktop";
    }
}

// The desktop's end of a socket that takes keys: it names its objects, and hears what they are asked.
class FakeInputServer {
public:
    // ends[0] is handed to EmulatedInput by the test, so the destructor closes only ends[1].
    FakeInputServer() { EXPECT_EQ(::socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0); }
    ~FakeInputServer() { ::close(ends[1]); }

    template <class... Arguments>
    void tell(quint64 object, quint32 event, const Arguments&... arguments) {
        // A message has the object in 8 bytes, the length in 4 and the event in 4, then the
        // arguments. The length counts the head too: with one number of 4 bytes it is 16 + 4 = 20.
        // The cut after 10 bytes falls into the middle of the length.
        QByteArray message;
        auto add = [&](const auto& one) {
            message.append(reinterpret_cast<const char*>(&one), qsizetype(sizeof one));
        };
        add(object), add(quint32(16 + (0 + ... + sizeof(Arguments)))), add(event);
        (add(arguments), ...);
        // In two pieces, as sockets may bring it.
        for (auto& piece : {message.first(10), message.sliced(10)})
            EXPECT_EQ(::send(ends[1], piece.constData(), size_t(piece.size()), 0), piece.size());
    }
    // What was asked since, each as "object.request(first, second)".
    QStringList asked() {
        QByteArray bytes(65536, 0);
        // Does not wait. With nothing to read recv gives -1, which is raised to 0, and the list
        // comes back empty.
        bytes.resize(std::max<ssize_t>(0, ::recv(ends[1], bytes.data(), size_t(bytes.size()), MSG_DONTWAIT)));
        QStringList all;
        for (qsizetype at = 0; at < bytes.size();) {
            // The six words are the lower and upper half of the object, the length, the request
            // and the first two arguments. Where the bytes end earlier, the missing words stay 0.
            quint32 head[6]{};
            std::memcpy(head, bytes.constData() + at,
                        std::min<size_t>(sizeof head, size_t(bytes.size() - at)));
            all += QString("%1.%2(%3, %4)").arg(head[0]).arg(head[3]).arg(head[4]).arg(head[5]);
            at += head[2];
        }
        return all;
    }

    int ends[2];
};

// Their length before them, and filled up.
template <size_t Size>
struct Name {
    // Size counts the closing zero, which belongs to the text. "ei_button" has a Size of 10 and is
    // filled up with zeros to 12.
    quint32 length = Size;
    std::array<char, (Size + 3) / 4 * 4> text{};
    Name(const char (&name)[Size]) { std::ranges::copy(name, text.begin()); }
};

TEST_F(LinuxPlatformTest, PressesKeysOverTheDesktopsSocket) {
    // Numbers by which the fake calls its objects. In what asked() gives back they stand before
    // the dot.
    constexpr quint64 greeting = 0, connection = 1, seat = 2, device = 3, keyboard = 4, pointer = 5,
                      button = 6;
    constexpr quint32 one = 1;
    FakeInputServer desktop;
    EmulatedInput input(Descriptor(desktop.ends[0]));
    // The talk goes step by step: the greeting, the connection, a seat with its abilities, then a
    // device with its region and its keyboard, pointer and button. Each step names the object to
    // which later ones are addressed, so their order matters.
    desktop.tell(greeting, 0, one);
    desktop.tell(greeting, 2, one, connection, one);
    desktop.tell(connection, 1, seat, one);
    desktop.tell(seat, 2, quint64(8), Name("ei_touchscreen"));
    desktop.tell(seat, 2, quint64(1), Name("ei_keyboard"));
    desktop.tell(seat, 2, quint64(4), Name("ei_pointer_absolute"));
    desktop.tell(seat, 3);
    desktop.tell(seat, 4, device, one);
    desktop.tell(device, 4, 1440u, 0u, 1280u, 800u, 1.0f);
    desktop.tell(device, 5, keyboard, Name("ei_keyboard"), one);
    desktop.tell(device, 5, pointer, Name("ei_pointer_absolute"), one);
    desktop.tell(device, 5, button, Name("ei_button"), one);
    desktop.tell(device, 6);
    // The device is fully described but not yet given over for use. That comes with event 7, and
    // its number 70 then returns in what Orvane sends.
    EXPECT_TRUE(stays([&] { return !input.isReady(); }, 20ms)) << "the desktop has not given them yet";
    desktop.tell(device, 7, 70u);
    ASSERT_TRUE(runUntil([&] { return input.isReady(); }));
    EXPECT_EQ(input.screens(), std::vector{QRectF(1440, 0, 1280, 800)});
    auto asked = desktop.asked();
    // The seat offered touch as 8, the keyboard as 1 and the pointer as 4. Asked for are 1 + 4 =
    // 5, without touch, and the 0 is the upper half of the 64-bit number.
    EXPECT_TRUE(asked.contains("2.1(5, 0)")) << "what Orvane has a use for" << asked.join(" ").toStdString();
    EXPECT_EQ(asked.last(), "3.1(70, 1)") << "it begins";

    input.key(30, true);
    input.key(30, false);
    asked = desktop.asked();
    // Each stroke makes two messages, the key itself and one that closes the group. The latter
    // carries the 70 and then a time, so only its beginning can be compared.
    ASSERT_EQ(asked.size(), 4);
    EXPECT_EQ(asked[0], "4.1(30, 1)");
    EXPECT_TRUE(asked[1].startsWith("3.3(70, "));
    EXPECT_EQ(asked[2], "4.1(30, 0)");
    // Who does not answer is thrown out.
    desktop.tell(connection, 3, quint64(77), one);
    EXPECT_TRUE(runUntil([&] { return desktop.asked() == QStringList{"77.0(0, 0)"}; }));
    // Takes the device away again. A key pressed after that is dropped, so nothing at all is sent.
    desktop.tell(device, 8, 71u);
    EXPECT_TRUE(runUntil([&] { return !input.isReady(); }));
    input.key(30, true);
    EXPECT_TRUE(desktop.asked().isEmpty());
}

TEST_F(LinuxPlatformTest, KeepsTheComputerAwakeForAsLongAsAsked) {
    FakeService portal("org.freedesktop.portal.Desktop");
    // One that is still being started does what it was asked later.
    portal.hangs = true;
    auto awake = computer.power.keepAwake("Orvane is working on a request");
    EXPECT_TRUE(runUntil([&] { return portal.called.contains("Inhibit"); }));
    // The caller chooses the token and sends it along, so the request can be named although the
    // portal has never answered.
    auto request = qdbus_cast<QVariantMap>(portal.last.arguments().value(2)).value("handle_token").toString();
    settle();
    awake.end();
    EXPECT_TRUE(runUntil([&] { return portal.called.contains("Close"); }));
    // Close has to go to the request that ends in this token. Otherwise a portal that starts
    // slowly would keep the computer awake after the work.
    EXPECT_EQ(portal.last.path().section('/', -1), request);
}

TEST_F(LinuxPlatformTest, FollowsTheDesktopsWishForStillness) {
    auto& appearance = computer.appearance;
    EXPECT_FALSE(appearance.reducesMotion.get());
    // It comes later than Orvane after a log-in.
    FakeService portal("org.freedesktop.portal.Desktop");
    // The desktop tells whether animations are on, the opposite of reducesMotion, so false here
    // gives true. The value lies in two variants, one inside the other, while the signal below has
    // only one.
    portal.reply = {QVariant::fromValue(QDBusVariant(QVariant::fromValue(QDBusVariant(false))))};
    EXPECT_TRUE(runUntil([&] { return appearance.reducesMotion.get(); }));

    auto change = QDBusMessage::createSignal("/org/freedesktop/portal/desktop",
                                             "org.freedesktop.portal.Settings", "SettingChanged");
    change << "org.gnome.desktop.interface"
           << "enable-animations" << QVariant::fromValue(QDBusVariant(true));
    portal.send(change);
    EXPECT_TRUE(runUntil([&] { return !appearance.reducesMotion.get(); }));
}

TEST_F(LinuxPlatformTest, ItsWindowsAreAsLightAsThoseOfOtherApps) {
    FakeService portal("org.freedesktop.portal.Desktop");
    // The steps build on each other. 1 is dark, and 0 states no wish and gives light. Then the
    // name of the theme decides, as the scheme is still 0, and at last 2, for light, wins over
    // that theme.
    struct {
        QString group, key;
        QVariant value;
        bool isDark;
    } steps[] = {{"org.freedesktop.appearance", "color-scheme", 1u, true},
                 {"org.freedesktop.appearance", "color-scheme", 0u, false}, // GNOME's light look
                 {"org.gnome.desktop.interface", "gtk-theme", "Adwaita-dark", true},
                 {"org.freedesktop.appearance", "color-scheme", 2u, false}};
    for (const auto& step : steps) {
        auto change = QDBusMessage::createSignal("/org/freedesktop/portal/desktop",
                                                 "org.freedesktop.portal.Settings", "SettingChanged");
        change << step.group << step.key << QVariant::fromValue(QDBusVariant(step.value));
        portal.send(change);
        EXPECT_TRUE(runUntil([&] { return computer.appearance.isDark.get() == step.isDark; }))
            << step.key.toStdString() << " " << step.value.toString().toStdString();
    }
}

TEST_F(LinuxPlatformTest, SwitchesWiFiWhereThereIsSome) {
    EXPECT_FALSE(await(computer.wifi.setOn(false))) << "no service";
    FakeService manager("org.freedesktop.NetworkManager");
    manager.properties["WirelessEnabled"] = true;
    manager.properties["Devices"] = QVariant::fromValue(QList<QDBusObjectPath>());
    EXPECT_FALSE(await(computer.wifi.setOn(false))) << "no device";
    manager.properties["Devices"] = QVariant::fromValue(QList<QDBusObjectPath>{QDBusObjectPath("/device/1")});
    // The same fake answers for the device as well. Type 2 is a Wi-Fi device, and only once there
    // is one does the switching succeed.
    manager.properties["DeviceType"] = 2u;
    EXPECT_TRUE(await(computer.wifi.setOn(false)));
    // The change has to arrive at the service itself; the true from setOn alone would not show
    // that.
    EXPECT_EQ(manager.properties["WirelessEnabled"], false);
}

} // namespace orvane
