/*
 * Drives a screen session on a simulated desktop and checks which window a look picks, how long it
 * waits and what it says when there is nothing to read. A test first shapes windows, permissions
 * and timers, then looks; the timers go off while the look is awaited, so the desktop changes in
 * the middle of it. Parts of the request's scope, such as its working app and the host it expects,
 * steer which window counts. The last tests end a task after typing and check what is left in the
 * message field.
 */
#include "foundation/Announcements.h"
#include "request/Understanding.h"
#include "screen/ScreenBench.h"

namespace orvane {

class ScreenSessionTest : public ScreenBench {};

// The states are stacked to show which reason wins. The screen is still locked when the permission
// is denied, so the missing permission goes before the lock. The closed app goes on being reported
// until leaveClosedApp lets go of it; only then is there no app at all.
TEST_F(ScreenSessionTest, SaysWhyThereIsNothingToSee) {
    desktop.apps.isLocked = true;
    EXPECT_TRUE(seen().contains("screen is locked"));
    desktop.permissions.statuses[SystemPermission::accessibility] = Permissions::Status::denied;
    EXPECT_EQ(seen(), "Orvane needs Accessibility permission to see other apps.");
    desktop.permissions.statuses.clear();
    desktop.apps.isLocked = false;
    app.windows.clear();
    EXPECT_EQ(seen(), "That app has no window open.");
    desktop.apps.end(app);
    EXPECT_TRUE(seen().startsWith("Chat has closed."));
    screen.leaveClosedApp(scope);
    EXPECT_EQ(seen(), "No app is open to look at.");
}

TEST_F(ScreenSessionTest, WaitsForAWindowThatIsJustOpening) {
    app.windows.clear();
    // The look starts with no window at all and must still be waiting two seconds later, rather
    // than report that none is open.
    auto opened = desktop.clock.after(2s, [&] { desktop.apps.openWindow(app, "New"); });
    EXPECT_EQ(look()->windowTitle, "New");
}

// LibreOffice's goes on running, without a window.
TEST_F(ScreenSessionTest, FollowsALauncherToTheAppThatItStarts) {
    desktop.apps.open({.name = "Start", .id = "writer", .firstWindow = std::nullopt});
    // Kept in a variable because ranges::find gives no usable iterator into a temporary container.
    auto all = desktop.apps.running();
    scope->part<WorkingApp>().app = *std::ranges::find(all, "Start", &App::name);
    // The two apps share the id "writer" and differ in name, so the id is what ties them together.
    // The look has to wait the eight seconds and also put the new app into the scope as the
    // working app, or later steps would go on with the launcher.
    auto opened = desktop.clock.after(
        8s, [&] { desktop.apps.open({.name = "Writer", .id = "writer", .firstWindow = "Letter"}); });
    EXPECT_EQ(look()->windowTitle, "Letter");
    EXPECT_EQ(scope->part<WorkingApp>().app->name, "Writer");
}

// Another has the id of the closed app, much as Writer has that of its launcher. Here a look has
// already read Chat's own window, so the session must report the closing and not move on to the
// namesake.
TEST_F(ScreenSessionTest, LeavesTheOtherWindowsOfAnAppAloneThatHasClosed) {
    scope->part<WorkingApp>().app = desktop.apps.running().front();
    look();
    desktop.apps.end(app);
    desktop.apps.open({.name = "Another", .id = app.id});
    EXPECT_TRUE(seen().startsWith("Chat has closed."));
}

TEST_F(ScreenSessionTest, AWindowThatClosesMeanwhileIsNotTheOneSeen) {
    desktop.apps.openWindow(app, "Question");
    // With 100 ms for an answer, the closing at 150 ms falls between two answers of the same look.
    // Question is the newer window and would be the one seen if it had stayed.
    app.answersAfter = 100ms;
    auto closed = desktop.clock.after(150ms, [&] { app.windows.pop_back(); });
    EXPECT_EQ(look()->windowTitle, "Lan");
}

TEST_F(ScreenSessionTest, AnAppThatStopsAnsweringWhileItIsReadShowsNothing) {
    app.answersAfter = 100ms;
    // One millisecond before the first answer is due at 100 ms, the app becomes as good as hung.
    // What the look may have gathered by then must not be passed off as the window.
    auto hanging = desktop.clock.after(99ms, [&] { app.answersAfter = 1h; });
    EXPECT_TRUE(seen().startsWith("Chat does not tell what stands in its window"));
}

TEST_F(ScreenSessionTest, AHungAppCostsItsTimeOutAndAStopEndsTheWait) {
    app.answersAfter = 1h;
    // Measured on the simulated clock: an answer that takes an hour may cost the look less than
    // eight seconds.
    auto before = desktop.clock.steady();
    EXPECT_TRUE(seen().startsWith("Chat does not tell what stands in its window"));
    EXPECT_LT(desktop.clock.steady() - before, 8s);

    std::stop_source stop;
    auto looking = screen.look(scope.with(stop.get_token()));
    // Lets the look get under way, so that the stop meets a wait that has begun and not a look
    // that never started.
    settle();
    stop.request_stop();
    EXPECT_THROW(await(std::move(looking), desktop.clock), Cancelled);
}

TEST_F(ScreenSessionTest, KeepsToTheBrowserWindowOfTheRequest) {
    auto& browser = desktop.apps.open({.name = "Web", .opens = {"https"}});
    auto page = [](const QString& address) {
        return std::list<SimulatedElement>{{.role = Role::toolbar, .children = {{.role = Role::textField}}},
                                           {.role = Role::webArea,
                                            .children = {{.role = Role::heading, .title = address}},
                                            .address = QUrl(address)}};
    };
    browser.window().elements = page("https://www.example.com/a");
    desktop.apps.openWindow(browser, "Other").elements = page("https://news.org");
    scope->part<ScreenTask>().host = "example.com";
    EXPECT_EQ(look()->siteOf(int(look()->elements.size()) - 1), "www.example.com");
    EXPECT_EQ(look()->siteOf(1), "") << "the browser's own tools";
    scope->part<ScreenTask>().host = "mail.test";
    EXPECT_TRUE(seen().startsWith("The page opened (mail.test) is not the one showing"));

    // A browser tells of its page later than of its window.
    scope->part<ScreenTask>().host.reset();
    auto loaded = browser.window().elements;
    // The web area is the last element, so only the toolbar is left for 1.5 seconds. A look that
    // awaits web content must not be content with that.
    browser.window().elements.pop_back();
    auto loading = desktop.clock.after(1500ms, [&] { browser.window().elements = loaded; });
    EXPECT_TRUE(look(ScreenSession::WebContent::awaited)->hasWebContent());
}

// From a page of search results, say. The person's own tabs are none of the request's business.
TEST_F(ScreenSessionTest, FollowsALinkToAnotherSiteAndNoTabOfThePersons) {
    auto& browser = desktop.apps.open({.name = "Web", .opens = {"https"}});
    // Changes the address and the chosen tab in one go, as the session has to judge them together:
    // a new address in the same tab is a link followed, one in another tab is not.
    auto show = [&](const QString& address, size_t chosen) {
        auto& elements = browser.window().elements;
        elements.front().address = QUrl(address);
        size_t i = 0;
        for (auto& tab : elements.back().children) tab.selected = i++ == chosen;
    };
    browser.window().elements = {
        {.role = Role::webArea, .children = {{.role = Role::heading, .title = "Results"}}},
        {.role = Role::tabGroup,
         .children = {{.role = Role::tab, .title = "A"}, {.role = Role::tab, .title = "B"}}}};
    show("https://search.example/?q=garden", 0);
    scope->part<ScreenTask>().host = "search.example";
    // Sees the results in tab A first, so that the next address in that tab can be taken for a
    // link that was followed.
    look();
    show("https://garden.test", 0);
    EXPECT_EQ(look()->siteOf(2), "garden.test");
    // Tab B was chosen without any press by the request, so its page is refused. The message names
    // garden.test and no longer search.example, which shows that the link before had moved the
    // expected host along.
    show("https://bank.test", 1);
    EXPECT_TRUE(seen().startsWith("The page opened (garden.test) is not the one showing"));
    show("https://garden.test", 0);
    look();

    // From here on a new tab may be the result of the request's own press. Whether it is depends
    // on the person's last input: idle for 0 s, one second after the press, means that they did
    // something since, so the tab may be theirs. Idle for an hour means that they did not, and
    // shed.test is accepted.
    await(screen.notePress(scope), desktop.clock);
    browser.window().elements.back().children.push_back({.role = Role::tab, .title = "C"});
    show("https://shed.test", 2);
    desktop.input.idle = 0s;
    desktop.clock.advance(1s);
    EXPECT_TRUE(seen().contains("is not the one showing")) << "they may have opened it";
    desktop.input.idle = 1h;
    EXPECT_EQ(look()->siteOf(2), "shed.test");
}

// It tells of its frame first, then of an empty page.
TEST_F(ScreenSessionTest, WaitsForThePageOfAnAppThatIsOneWhateverStandsAboveIt) {
    auto bar = SimulatedElement{.role = Role::group, .children = {{.role = Role::button, .title = "Close"}}};
    auto page = SimulatedElement{.role = Role::webArea, .title = "Board"};
    app.window().elements = {bar};
    auto starting = desktop.clock.after(700ms, [&] { app.window().elements.push_back(page); });
    // Must come after the 700 ms timer, since "Board" can be looked up only once the page has been
    // added. The look has to outlast both stages: a frame without a page, then a page without
    // content.
    auto loading = desktop.clock.after(
        1500ms, [&] { app["Board"].children = {{.role = Role::button, .title = "New card"}}; });
    EXPECT_TRUE(look(ScreenSession::WebContent::awaited)->rendered(2000).contains("New card"));
}

// Thunderbird's does after half a minute behind a large window.
TEST_F(ScreenSessionTest, ACoveredWindowThatTellsNothingIsReadInFront) {
    app.window().elements = {{.role = Role::group, .title = "Mail", .frame = app.window().bounds}};
    scope->part<WorkingApp>().app = desktop.apps.running().front();
    auto& sheets = desktop.apps.open({.name = "Sheets"});
    // Mail gets its content only when its app comes to the front, so seeing "Reply" proves that
    // the session brought it there. Sheets must be in front again afterwards.
    auto drawing = desktop.apps.activated.connect([&](const App& now) {
        if (now.name == app.name) app["Mail"].children = {{.role = Role::button, .title = "Reply"}};
    });
    EXPECT_TRUE(look(ScreenSession::WebContent::awaited)->rendered(2000).contains("Reply"));
    EXPECT_EQ(desktop.apps.inFront(), &sheets);
}

TEST_F(ScreenSessionTest, GivesAMinimisedWindowBackAsItWas) {
    app.window().minimised = true;
    auto& other = desktop.apps.open({.name = "Notes"});
    // The look may open the minimised window but must leave Notes in front. Giving it back belongs
    // to endTask, and rest() lets that come to its end before the last check.
    screen.beginTask(focus.target(), scope);
    scope->part<WorkingApp>().app = desktop.apps.running().front();
    look();
    EXPECT_FALSE(app.window().minimised);
    EXPECT_EQ(desktop.apps.inFront(), &other);
    screen.endTask(scope);
    rest();
    EXPECT_TRUE(app.window().minimised);
}

TEST_F(ScreenSessionTest, OrvanesOwnWindowLetsGoOfTheKeyboard) {
    desktop.apps.bringToFront(nullptr);
    // Plays the part of Orvane's window: the app comes to the front when the announcement is made.
    // Nothing is in front before, so activateTarget has to announce before it can succeed.
    auto releasing = notifications.observe(Announcement::orvaneReleaseKeyboard,
                                           [&](auto&) { desktop.apps.bringToFront(&app); });
    await(screen.activateTarget(scope), desktop.clock);
    EXPECT_EQ(desktop.apps.inFront(), &app);
}

// Some desktops lend the keys to others, once the person agrees, and take them back while they rest.
TEST_F(ScreenSessionTest, KeysAreThereBeforeTheyArePressed) {
    using Status = Permissions::Status;
    constexpr auto keys = SystemPermission::inputMonitoring;
    int notices = 0;
    auto watching = notifications.observe(Announcement::orvaneNeedsPermission, [&](auto&) { ++notices; });
    auto& permissions = desktop.permissions;
    // A request is left undecided, so the first step leads to a notice as well.
    permissions.answer = Status::notDetermined;
    // The numbers are running totals, not counts per step. The first step asks and gives notice;
    // the second and third add nothing. Once granted, the permission is requested again at each
    // activation, giving 2 and then 3, because the desktop may have taken the keys back, but no
    // further notice is given.
    struct {
        Status status;
        size_t requests;
        int notices;
    } steps[] = {{Status::notDetermined, 1, 1},
                 {Status::notDetermined, 1, 1}, // The person is asked once.
                 {Status::denied, 1, 1},
                 {Status::granted, 2, 1},
                 {Status::granted, 3, 1}};
    for (const auto& step : steps) {
        permissions.statuses[keys] = step.status;
        await(screen.activateTarget(scope), desktop.clock);
        EXPECT_EQ(permissions.requested.size(), step.requests);
        EXPECT_EQ(notices, step.notices);
    }
}

// ---- Messages that were typed and never sent

class UnsentTextTest : public ScreenBench {
protected:
    // The request is understood as one that sends a message. Only then is text left in the field
    // something to clear away.
    UnsentTextTest() {
        app.window().elements = {{.role = Role::group,
                                  .children = {{.role = Role::textArea, .title = "Message"},
                                               {.role = Role::button, .title = "Send"}}}};
        scope->part<Understanding>() = {.wasRead = true, .send = true};
    }
    // Puts the text straight into the simulated field and only tells the session of it. No keys
    // are pressed on the way, so any that turn up in desktop.input come from taking the text back.
    void type(const QString& text) {
        auto field = node("Message");
        app["Message"].value = text;
        screen.noteTyped(field, text, scope);
    }
    // Ends the task and gives what is left in the field. The wait must come before reading,
    // because the text is put back after endTask has been called.
    std::optional<QString> afterwards() {
        screen.endTask(scope);
        // Who quits Orvane waits for no more than this.
        EXPECT_TRUE(await(screen.arbitrator.waitUntilPutBack(2s), desktop.clock));
        return app["Message"].value;
    }
};

// "hello Lan " differs from the typed "Hello  Lan" in its capital and its spaces. Apps may tidy a
// text like that, so it must still be recognised as the request's own.
TEST_F(UnsentTextTest, IsTakenBack) {
    type("Hello  Lan");
    app["Message"].value = "hello Lan ";
    EXPECT_EQ(afterwards(), "");
    EXPECT_TRUE(desktop.input.keys.empty()) << "no key was needed";
}

TEST_F(UnsentTextTest, IsErasedWithKeysWhereTheAppIgnoresTheRest) {
    // Writing the value has no effect in this field, so the session must notice that the text is
    // still there and turn to keys.
    app["Message"].writing = SimulatedElement::Writing::ignored;
    type("Hello");
    EXPECT_EQ(afterwards(), "");

    // Notes is opened after the typing, so Chat is behind when the task ends. It has to come
    // forward for the keys, and Notes has to be in front again at the end.
    app.takesInputBehind = false;
    type("Hello");
    desktop.apps.open({.name = "Notes"});
    EXPECT_EQ(afterwards(), "") << "also in an app that hears of keys only in front";
    EXPECT_EQ(desktop.apps.frontmost()->name, "Notes");
}

// Three reasons to keep a text, each tried alone. "Hello, how are you?" begins with what was typed
// but goes beyond it. The draft is unchanged, but send is false. For the letter send is true
// again, so that only the Subject field makes the difference.
TEST_F(UnsentTextTest, StaysWhereItIsThePersonsOwn) {
    type("Hello");
    app["Message"].value = "Hello, how are you?";
    EXPECT_EQ(afterwards(), "Hello, how are you?") << "they went on writing";

    scope->part<Understanding>().send = false;
    type("A draft");
    EXPECT_EQ(afterwards(), "A draft") << "they asked for a text, not for a message to go out";

    scope->part<Understanding>().send = true;
    app.window().elements.front().children.push_front({.role = Role::textField, .title = "Subject"});
    type("Dear team");
    EXPECT_EQ(afterwards(), "Dear team") << "a letter is worth keeping";
}

// The field refuses to be written and will not take the focus. Keys would land wherever the focus
// is, so leaving the text is the lesser harm.
TEST_F(UnsentTextTest, NoKeyIsPressedOnceTheFocusIsElsewhere) {
    app["Message"].writing = SimulatedElement::Writing::refused;
    app["Message"].takesFocus = false;
    type("Hello");
    EXPECT_EQ(afterwards(), "Hello");
    EXPECT_TRUE(desktop.input.keys.empty());
}

} // namespace orvane
