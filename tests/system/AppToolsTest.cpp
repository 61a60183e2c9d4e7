/*
 * Tests how apps are opened and closed by the names people give them, on a simulated desktop with
 * its own clock. Each test puts apps on the desktop, calls a tool and compares its whole answer,
 * then looks at what became of the apps. Both tools share the desktop and the request's scope,
 * where the app that Orvane works in is kept from one call to the next. Closing has two steps:
 * preparing turns the request into the names of running apps, and running the tool acts on those
 * names.
 */
#include "system/AppTools.h"

#include "ToolBench.h"

namespace orvane {

class AppToolsTest : public ToolBench {
protected:
    QString open(const QString& name) { return call(openApp, {{"name", name}}); }
    QString close(const QString& name) { return call(closeApp, {{"name", name}}); }
    QString workingApp() { return scope->part<WorkingApp>().app.value_or(App()).name; }

    // Must stand before closeApp, which is built with it: members are made in the order in which
    // they are declared.
    FocusMemory focus{desktop.apps};
    Tool openApp = AppTools::openApplication(computer, desktop.clock);
    Tool closeApp = AppTools::closeApplication(computer, desktop.clock, focus);
};

// A running app is found whatever the case of the letters, with ".app" at the end, by its id, or
// by one word of its name. An app of the desktop kind does not count as already open, even while
// it runs.
TEST_F(AppToolsTest, UsesTheRunningApp) {
    desktop.apps.open({.name = "Google Chrome", .id = "com.google.Chrome"});
    desktop.apps.open({.name = "Dock", .kind = App::Kind::desktop});
    auto done =
        "Refused: DONE — Google Chrome was already open; Orvane now works in Google Chrome. This is not an "
        "error. Go on with look_at_screen to see it.";
    for (auto name : {"google chrome", "Google Chrome.app", "COM.GOOGLE.CHROME", "Chrome"}) {
        EXPECT_EQ(open(name), done) << name;
    }
    EXPECT_EQ(workingApp(), "Google Chrome");
    // Only starts by the tool would count here; the test's own opening above does not.
    EXPECT_EQ(desktop.apps["Google Chrome"].timesStarted, 0);
    EXPECT_EQ(open("Dock"), "Opened Dock") << "no running app that people open";
}

// Names match without their accents, so "may tinh" finds "Máy tính". The tool answers only once
// the window is there, 2 simulated seconds later, and it must remember the process that lives on
// after the launcher. Mail stays in front all the time.
TEST_F(AppToolsTest, StartsAppsBehindTheOneInFrontAndWaitsForTheirWindow) {
    desktop.apps.open({.name = "Mail"});
    auto& calculator = desktop.apps.install({.name = "Máy tính", .windowAfter = 2s, .handsOver = true});
    EXPECT_EQ(open("may tinh"), "Opened Máy tính");
    EXPECT_EQ(calculator.windows.size(), 1u);
    EXPECT_EQ(scope->part<WorkingApp>().app->pid, calculator.pid) << "the launcher handed over";
    EXPECT_EQ(desktop.apps.frontmost()->name, "Mail");

    EXPECT_EQ(open("tinh"),
              "Refused: DONE — Máy tính was already open; Orvane now works in Máy tính. This is not an "
              "error. Go on with look_at_screen to see it.");
    // With the app ended but still installed, the same single word now has to start it.
    desktop.apps.end(calculator);
    EXPECT_EQ(open("tinh"), "Opened Máy tính") << "no other app has this word";
    desktop.apps.end(calculator);
    // From here on "may" fits two installed apps, so the tool refuses and lists what there is.
    // "tinh" would still fit only one.
    desktop.apps.install({.name = "Máy in"});
    EXPECT_EQ(open("may"), "Refused: No application called \"may\". Installed: Mail, Máy tính, Máy in.")
        << "it may be either, and nobody is asked about it";
    EXPECT_TRUE(open("Notes.txt").contains("in the file manager"));
    calculator.startError = "it is damaged";
    EXPECT_EQ(open("Máy tính"), "Failed: Could not open Máy tính: it is damaged");
}

// LibreOffice is one process for all its programs.
TEST_F(AppToolsTest, FindsAProgramInTheWindowsOfAnother) {
    desktop.apps.install({.name = "Office Sheets"});
    // Only Office Letters runs. The app that is asked for can be recognized just by the end of
    // this window's title.
    auto& office = desktop.apps.open({.name = "Office Letters", .firstWindow = "Costs - Office Sheets"});
    desktop.apps.openWindow(office, "To Lan - Office Letters");
    EXPECT_TRUE(open("Office Sheets").contains("Office Sheets was already open"));
    EXPECT_EQ(desktop.apps["Office Sheets"].timesStarted, 0);
    EXPECT_EQ(computer.windows.all().front().title, "Costs - Office Sheets");
}

// In both halves the process ends after a second without a window. What tells them apart is
// whether another app has appeared in the meantime.
TEST_F(AppToolsTest, TellsALauncherFromACrash) {
    auto& office = desktop.apps.install({.name = "Office", .firstWindow = std::nullopt});
    auto handsOver = desktop.clock.after(1s, [&] {
        desktop.apps.end(office);
        desktop.apps.open({.name = "soffice.bin"});
    });
    EXPECT_EQ(open("Office"), "Opened Office");
    EXPECT_EQ(workingApp(), "soffice.bin");

    // The soffice.bin from the first half still runs, yet it must not pass for the successor: only
    // an app that is new since this start counts.
    auto crashes = desktop.clock.after(1s, [&] { desktop.apps.end(office); });
    EXPECT_EQ(open("Office"), "Failed: Could not open Office: it ended at once");
}

// One name can belong to several apps. Among apps that merely list it as another name, the running
// one wins; an app that is really called so comes before both, even if it does not run. So the
// second "text editor" no longer means Mousepad, and Mousepad is not closed by mistake.
TEST_F(AppToolsTest, KnowsAppsByAllTheirNames) {
    desktop.apps.install({.name = "Old Editor", .otherNames = {"Text Editor"}});
    desktop.apps.install({.name = "Calculator", .otherNames = {"Máy tính"}});
    auto& editor = desktop.apps.open({.name = "Mousepad", .otherNames = {"Text Editor", "Trình soạn thảo"}});
    EXPECT_EQ(open("máy tính"), "Opened Calculator");
    EXPECT_TRUE(open("text editor").contains("Mousepad was already open")) << "the one that runs";
    desktop.apps.install({.name = "Text Editor"});
    EXPECT_EQ(close("text editor"), "Refused: No matching app is running.")
        << "the one that is called so does not run";
    EXPECT_EQ(close("trình soạn thảo"), "Closed: Mousepad.");
    EXPECT_FALSE(editor.isRunning());
}

// An app can run without any window. The tool then gets it to show one and waits for it, and the
// answer is no refusal, because something was done.
TEST_F(AppToolsTest, GivesARunningAppAWindow) {
    auto& notes = desktop.apps.open({.name = "Notes", .windowAfter = 1s});
    notes.windows.clear();
    EXPECT_EQ(open("Notes"), "Notes is already open: using it, no new copy opened.");
    EXPECT_EQ(notes.windows.size(), 1u);
    EXPECT_EQ(workingApp(), "Notes");
}

// Each case starts from the same running apps. Notes is opened last and so is the current one;
// Safari and Firefox are the browsers because they open https.
TEST_F(AppToolsTest, KnowsWhichAppsAreMeant) {
    auto openAll = [&] {
        for (auto name : {"Safari", "Firefox"}) desktop.apps.open({.name = name, .opens = {"https"}});
        desktop.apps.open({.name = "Finder", .kind = App::Kind::desktop});
        for (int window = 0; window < 2; ++window) desktop.apps.open({.name = "Terminal"});
        desktop.apps.open({.name = "Notes"});
    };
    struct Case {
        const char* request;
        const char* answer;
    };
    // Commas and semicolons both separate names, and a name given twice is closed once. "Trình
    // duyệt hiện tại" means the app in front, here Notes, though that is no browser. "browsers,
    // current" closes all three, but after the name Notes the word for browsers adds nothing.
    const Case cases[] = {
        {"Safari, notes", "Closed: Safari, Notes."},
        {"safari;;SAFARI", "Closed: Safari."},
        {"Terminal", "Closed: Terminal."},
        {"Current", "Closed: Notes."},
        {"Trình duyệt hiện tại", "Closed: Notes."},
        {"browsers", "Closed: Safari, Firefox."},
        {"các trình duyệt", "Closed: Safari, Firefox."},
        {"browsers, current", "Closed: Safari, Firefox, Notes."},
        {"Notes, các trình duyệt", "Closed: Notes."},
        {"Finder", "Refused: No matching app is running."},
        {"Orvane", "Refused: No matching app is running."},
        {"  ", "Refused: Give the name of the app to close."},
    };
    for (const auto& one : cases) {
        // Ends what the last case left running, or the next one would find apps twice.
        for (auto& app : desktop.apps.running()) desktop.apps.terminate(app);
        openAll();
        EXPECT_EQ(close(one.request), one.answer) << one.request;
        auto left = desktop.apps.running();
        // Two processes are called Terminal, so either both are left or none. One left would mean
        // that only half of the app was closed.
        EXPECT_NE(std::ranges::count(left, "Terminal", &App::name), 1)
            << "each window is a process of its own";
    }
    EXPECT_EQ(run(closeApp), "Failed: name is required");
}

// An app that does not quit is reported as still open and is not forced to end. Slow needs 2
// simulated seconds, so the tool has to wait before it judges, and the answer names the closed
// apps apart from the others.
TEST_F(AppToolsTest, NeverEndsAnAppThatAsksToSave) {
    auto& asking = desktop.apps.open({.name = "Writer", .onQuit = SimulatedApp::OnQuit::asksToSave});
    EXPECT_EQ(close("Writer"), "Failed: Could not close Writer (it may have an unsaved prompt open).");
    EXPECT_TRUE(asking.isRunning());
    EXPECT_EQ(workingApp(), "Writer") << "the next look shows what it asks";

    desktop.apps.open({.name = "Slow", .quitsAfter = 2s});
    desktop.apps.open({.name = "Player", .onQuit = SimulatedApp::OnQuit::runsOn});
    // Where its windows cannot be seen, nobody knows what it still holds.
    desktop.apps.open({.name = "Unseen", .onQuit = SimulatedApp::OnQuit::ignores}).windows.clear();
    EXPECT_EQ(close("Writer, Slow, Player, Unseen"), "Closed: Slow, Player. Still open: Writer, Unseen.");
}

// "current" is resolved while preparing. Mail comes to the front between the two steps, and
// running must still close Notes, which is what the summary said.
TEST_F(AppToolsTest, ClosesOnlyWhatThePersonWasShown) {
    desktop.apps.open({.name = "Notes"});
    auto prepared = await(closeApp.prepare(JsonObject{{"name", "current"}}, scope));
    EXPECT_EQ(prepared.arguments["summary"].stringValue(), "Quit Notes");
    EXPECT_EQ(prepared.arguments["targets"].stringValue(), "Notes");
    auto& mail = desktop.apps.open({.name = "Mail"});
    EXPECT_EQ(run(closeApp, prepared.arguments), "Closed: Notes.");
    EXPECT_TRUE(mail.isRunning());
    // The same arguments once more find Notes gone, and must not fall back to the app that is now
    // in front.
    EXPECT_EQ(run(closeApp, prepared.arguments), "Failed: No matching app is running.");
}

} // namespace orvane
