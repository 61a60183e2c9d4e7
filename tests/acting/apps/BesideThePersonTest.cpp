// Somebody types in one app, with the pauses that people make, while Orvane works in the others: every key of theirs arrives
// where they typed it.
#include "acting/apps/RealAppsTest.h"
#include "base/Files.h"
#include "desktop/Typist.h"

#include <QStandardPaths>

namespace orvane {

// They think after each second word or so, now longer, now shorter than Orvane waits.
static Typist::Pause pause(QChar letter, int count) {
    bool thinks = letter == ' ' && count % 3 == 0;
    return thinks ? Typist::Pause(3000 + count * 37 % 11 * 100) : 60ms;
}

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
        Typist person("the quick brown fox jumps over the lazy dog ", pause);
        // GNOME 48 calls it the main menu.
        auto name = [&] { return find(menu) ? menu : "Main " + menu; };
        EXPECT_TRUE(runUntil([&] { return call("look_at_screen").succeeded() && find(name()); }));
        // A slow app may show its menu only in the person's next pause.
        QString told;
        for (int pause = 0; pause < 5 && !told.contains(entry); ++pause) {
            call("look_at_screen");
            told = click(name());
        }
        EXPECT_TRUE(told.contains(entry)) << qPrintable(told);
        auto clicked = click(entry);
        EXPECT_TRUE(clicked.startsWith("Clicked")) << qPrintable(clicked);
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
