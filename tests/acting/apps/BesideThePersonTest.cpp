// Somebody types in one app, with the pauses that people make, while Orvane works in the others: every key of theirs arrives
// where they typed it.
#include "acting/apps/RealAppsTest.h"
#include "base/Files.h"
#include "platform/linux/XKeys.h"

#include <QStandardPaths>

#include <thread>

#include <xcb/xinput.h>
#include <xcb/xtest.h>

namespace orvane {

// Types on the server's own keyboard, and not as programs do that press keys for somebody.
class Typist {
public:
    Typist() : m_thread([this](std::stop_token stop) { work(stop); }) {}
    // All that was typed.
    QString end() {
        m_thread.request_stop();
        m_thread.join();
        return m_typed;
    }

private:
    void work(std::stop_token stop) {
        const QString text = "the quick brown fox jumps over the lazy dog ";
        for (int i = 0; !stop.stop_requested(); ++i) {
            QChar letter = text[i % text.size()];
            press(XKeys::keycode(m_server,
                                 letter == ' ' ? Qt::Key_Space : Qt::Key(letter.toUpper().unicode())));
            m_typed += letter;
            // They think after each second word or so, now longer, now shorter than Orvane waits.
            bool thinks = letter == ' ' && i % 3 == 0;
            std::this_thread::sleep_for(thinks ? 3000ms + i * 37 % 11 * 100ms : 60ms);
        }
    }
    void press(xcb_keycode_t key) {
        auto* connection = m_server.connection();
        const auto* input = xcb_get_extension_data(connection, &xcb_input_id);
        for (int event : {XCB_INPUT_DEVICE_KEY_PRESS, XCB_INPUT_DEVICE_KEY_RELEASE})
            xcb_test_fake_input(connection, uint8_t(input->first_event + event), key, XCB_CURRENT_TIME,
                                XCB_NONE, 0, 0, ownKeyboard);
        xcb_flush(connection);
    }

    // After the two masters, and the pointer and the keyboard of programs.
    static constexpr uint8_t ownKeyboard = 7;
    XServer m_server;
    QString m_typed;
    std::jthread m_thread;
};

class BesideThePersonTest : public RealAppsTest {
protected:
    BesideThePersonTest() {
        start("xterm", {"-title", "Notes", "-e", "sh", "-c",
                        "stty -icanon -echo; exec cat > " + folder.path("notes")});
        EXPECT_TRUE(runUntil([&] { return inFront() == "XTerm"; }));
    }
    QString inFront() {
        auto app = computer.apps.frontmost();
        return app ? app->name : QString();
    }
    void workIn(const QString& name) {
        scope = RequestScope::background(clock);
        scope->context.begin("Write it down");
        // It comes to the front with its first window.
        ASSERT_TRUE(runUntil([&] { return inFront() == name; }, 60s)) << qPrintable(inFront());
        scope->part<WorkingApp>().app = computer.apps.frontmost();
        notes();
    }
    // The person goes back to what they do.
    void notes() {
        for (const auto& app : computer.apps.running()) {
            if (app.name == "XTerm") computer.apps.activate(app);
        }
        ASSERT_TRUE(runUntil([&] { return inFront() == "XTerm"; }));
    }
    QString click(const QString& label) {
        const auto* element = find(label);
        return element ? call("click", {{"element", element->index}}).output : "There is no " + label;
    }
    void worksWith(const QString& app, const QString& menu, const QString& entry) {
        workIn(app);
        Typist person;
        EXPECT_TRUE(runUntil([&] { return call("look_at_screen").output.contains(menu) && find(menu); }));
        EXPECT_TRUE(click(menu).contains(entry));
        EXPECT_TRUE(click(entry).startsWith("Clicked"));
        call("look_at_screen");
        const auto* page = find({}, Role::textArea);
        ASSERT_TRUE(page);
        EXPECT_TRUE(
            call("fill", {{"element", page->index}, {"text", "Buy milk"}}).output.startsWith("Filled"));
        EXPECT_TRUE(call("press_key", {{"key", "page_down"}}).succeeded());
        EXPECT_TRUE(call("scroll", {{"direction", "down"}}).succeeded());
        EXPECT_EQ(inFront(), "XTerm");
        auto typed = person.end();
        EXPECT_TRUE(runUntil([&] { return Files::read(folder.path("notes")) == typed.toUtf8(); }, 5s))
            << qPrintable(typed) << "\n"
            << Files::read(folder.path("notes")).value_or("").constData();
    }
};

TEST_F(BesideThePersonTest, Gtk3) {
    start("mousepad", {});
    worksWith("Mousepad", "File", "New Window");
}

TEST_F(BesideThePersonTest, Gtk4) {
    if (QStandardPaths::findExecutable("gnome-text-editor").isEmpty()) GTEST_SKIP() << "It is not installed.";
    start("gnome-text-editor", {});
    worksWith("Text Editor", "Menu", "New Window");
}

} // namespace orvane
